/*
 * Checks that rewriting a note's text leaves standing what a colleague has changed, doubles no
 * line and keeps references pointing at the right numbers. Before each test a fresh view receives
 * FIRST, and page, the colleague's copy, is brought level with the shared document. Tests edit
 * page, rewrite the view through write, which syncs before and after, and compare the resulting
 * lines and citation numbers. Nothing passes between the two copies by itself, so a test that
 * edits or undoes without write must call meet before the other side knows.
 */
import { beforeEach, expect, it } from 'vitest'
import * as Y from 'yjs'
import { NOTE_FRAGMENT, noteContentToText, readNoteContent } from '#packages/editor/schema/index.ts'
import { addMeeting, noteOfMeeting } from '../meetings/new-meeting.ts'
import { Records } from '../storage/records.ts'
import { openViewDocument, writeViewContent } from './view-content.ts'

const FIRST = '## Points\n\n- one [1]\n- two [2]\n\n## Steps\n\n- three [3]\n\n## Said\n\n- four [4]'
/**
 * Against FIRST this adds lines and renames 'Said', so the same words carry other numbers: 'two'
 * goes from 2 to 3, 'three' from 3 to 5 and 'four' from 4 to 7.
 */
const SECOND =
  '## Points\n\n- one [1]\n- new [2]\n- two [3]\n\n## Asked\n\n- why [4]\n\n## Steps\n\n- three [5]\n- then [6]\n\n## Also said\n\n- four [7]'

let records: Records
let viewId: string
/** A colleague's copy of the document. */
let page: Y.Doc
/**
 * Undoes the colleague's own edits only. Changes that arrive with the origin 'room' are not
 * tracked.
 */
let undo: Y.UndoManager

beforeEach(async () => {
  records = await Records.open()
  const meeting = addMeeting(records, 'mara', { title: 'Call' })
  viewId = records.of('note_view').find(({ note_id }) => note_id === noteOfMeeting(records, meeting.id)!.id)!.id
  page = new Y.Doc()
  writeViewContent(records, viewId, FIRST)
  meet()
  // Made after the first sync, so the initial text is not on the undo stack. With a captureTimeout
  // of 0, each transaction is an undo step of its own instead of being merged with the one before.
  undo = new Y.UndoManager(page.getXmlFragment(NOTE_FRAGMENT), { captureTimeout: 0 })
})

/**
 * Syncs both ways. The page's state goes in through takeIn, which also settles lines that an undo
 * has brought back, and only then does the page receive the outcome. Sending whole states is
 * harmless, because Yjs skips what a document already has.
 */
function meet(): void {
  const document = openViewDocument(records, viewId)
  document.takeIn(Y.encodeStateAsUpdate(page), 'page')
  Y.applyUpdate(page, Y.encodeStateAsUpdate(document.doc), 'room')
}

/**
 * The first sync lets the rewrite see the colleague's edits. The second brings its result to the
 * page, from which the text is read.
 */
function write(markdown: string): string {
  meet()
  writeViewContent(records, viewId, markdown)
  meet()
  return text()
}

/**
 * Any run of blank space that ends in a line break becomes one ', ', so empty lines and spaces at
 * a line's end do not show in the expected texts.
 */
const text = () => noteContentToText(readNoteContent(page)).replaceAll(/\s*\n/g, ', ').trim()

/** What the references cite. */
function numbers(): number[] {
  const note = page.getXmlFragment(NOTE_FRAGMENT)
  const references = note.createTreeWalker((part) => part instanceof Y.XmlElement && part.nodeName === 'citationRef')
  // Sorted, because the tests ask which numbers exist and how often, not where they stand. A
  // number cited twice stays in twice.
  return [...(references as Iterable<Y.XmlElement>)]
    .map((reference) => Number(reference.getAttribute('citationNumber')))
    .toSorted((a, b) => a - b)
}

/** The text, its paragraph or heading, and the item in which that may be. */
function find(words: string): [Y.XmlText, Y.XmlElement, Y.XmlElement] {
  // Takes the first text in document order that begins with the words. Formatting counts as tags
  // in that string, so a search must stop before a bold part. For a heading the third result is
  // the fragment itself, not an item.
  const texts = page.getXmlFragment(NOTE_FRAGMENT).createTreeWalker((part) => part instanceof Y.XmlText && String(part).startsWith(words))
  const [found] = texts as Iterable<Y.XmlText>
  return [found!, found!.parent as Y.XmlElement, found!.parent!.parent as Y.XmlElement]
}

/**
 * The clone gives the new line the same kind of block as its neighbour. It also copies the id, the
 * words and the reference, so all three are replaced or deleted. That happens after the insertion,
 * since a Yjs type can be read only once it is part of a document, and in one transaction, so that
 * one undo removes the line.
 */
function addBehind(line: Y.XmlElement, words: string): void {
  const added = line.clone()
  page.transact(() => {
    ;(line.parent as Y.XmlFragment).insertAfter(line, [added])
    const block = added.nodeName === 'listItem' ? (added.get(0) as Y.XmlElement) : added
    block.setAttribute('id', crypto.randomUUID())
    block.delete(0, block.length)
    block.insert(0, [new Y.XmlText(words)])
  })
}

function remove(line: Y.XmlElement): void {
  const parent = line.parent as Y.XmlFragment
  parent.delete(parent.toArray().indexOf(line))
}

/**
 * Yjs cannot move an element, so a copy is inserted and the original deleted. The copy keeps the
 * id, as a line does that is dragged. One transaction makes it a single undo step.
 */
function moveBehind(line: Y.XmlElement, moved: Y.XmlElement): void {
  page.transact(() => {
    ;(line.parent as Y.XmlFragment).insertAfter(line, [moved.clone()])
    remove(moved)
  })
}

const SECOND_TEXT = 'Points, one, new, two, Asked, why, Steps, three, then, Also said, four'
/**
 * 'two' stays below 'Steps', where the colleague has put it, and is not written again below
 * 'Points'. 'then' follows 'three' directly and so comes before it.
 */
const MOVED_TEXT = 'Points, one, new, Asked, why, Steps, three, then, two, Also said, four'

it.each<[string, () => void, string]>([
  ['nothing', () => {}, SECOND_TEXT],
  ['a new item', () => addBehind(find('one')[2], 'MINE'), SECOND_TEXT.replace('one', 'one, MINE')],
  ['a new last item', () => addBehind(find('three')[2], 'MINE'), SECOND_TEXT.replace('three', 'three, MINE')],
  ['a line below a heading', () => addBehind(find('Steps')[1], 'MINE'), SECOND_TEXT.replace('Steps', 'Steps, MINE')],
  ['a line below a heading that goes', () => addBehind(find('Said')[1], 'MINE'), SECOND_TEXT.replace('Also said', 'MINE, Also said')],
  ['more words in a line', () => find('three')[0].insert(5, ' MORE'), SECOND_TEXT.replace('three', 'three MORE')],
  ['other words in a heading', () => find('Steps')[0].insert(0, 'MY '), SECOND_TEXT.replace('Steps', 'MY Steps')],
  ['a line below another heading', () => moveBehind(find('three')[2], find('two')[2]), MOVED_TEXT]
])('writes around what a colleague has made, who can undo just that: %s', (_, edit, result) => {
  edit()
  const edited = text()
  // Writing the same text again must change nothing about the edit.
  expect(write(FIRST)).toBe(edited)
  expect(write(SECOND)).toBe(result)
  // A repeated rewrite must not add a second copy of anything.
  expect(write(SECOND)).toBe(result)
  while (undo.canUndo()) undo.undo()
  meet()
  // With the edits undone, the note must be exactly what SECOND says, with its new numbers,
  // although the undone edits were made when FIRST and its numbers stood there.
  expect([text(), numbers()]).toEqual([SECOND_TEXT, [1, 2, 3, 4, 5, 6, 7]])
})

it('writes each line below its heading, and keeps the heading of what a colleague has changed', () => {
  find('two')[0].insert(3, ' MORE')
  const mine = new Y.XmlElement('heading')
  mine.insert(0, [new Y.XmlText('MINE')])
  page.getXmlFragment(NOTE_FRAGMENT).push([mine])
  // 'two MORE' stands for the 'two' that the text now has below 'Said', so that one is not
  // written. 'Points' outlives the second rewrite, which no longer names it, because the changed
  // line still needs its heading.
  expect(write('## Points\n\n- three [1]\n\n## Said\n\n- one [2]\n- two [3]')).toBe('Points, two MORE, three, Said, one, MINE')
  expect(write('## Said\n\n- five [1]')).toBe('Points, two MORE, Said, five, MINE')
})

/** Puts these words in the place of others. */
function correct(words: string, corrected: string): void {
  const [text] = find(words)
  page.transact(() => {
    text.delete(0, words.length)
    text.insert(0, corrected)
  })
}

// Each row holds the name, what the later summaries say in place of 'list', the colleague's
// correction of 'list', and the line expected after each summary. Once a summary agrees with the
// correction, the line belongs to the summary again: in the row with 'else', 'list today' gives
// way to 'else'.
it.each<[string, texts: string[], corrected: string, ...results: string[]]>([
  ['as in the summary', ['list today'], 'list today', 'list today'],
  ['as in the summary, but for a space at its end', ['list today'], 'list today ', 'list today '],
  ['later than in the summary', ['list', 'list today'], 'list today', 'list today', 'list today'],
  ['as in the summary, and once more', ['list today', 'list at noon'], 'list today', 'list today', 'list at noon'],
  ['as in the summary, and then deleted', ['list today', 'else'], 'list today', 'list today', 'else'],
  ['otherwise than in the summary, until they agree', ['list now', 'list today'], 'list today', 'list today, list now', 'list today'],
  ['to what another line says', ['list\n- list today'], 'list today', 'list today']
])('has a line once that was corrected in the notes %s', (_, texts, corrected, ...results) => {
  // A line break within the notes makes two items, which the last row uses to have both the old
  // and the corrected words in one summary.
  const summary = (notes: string) => `## Points\n\n- one [1]\n\n## From the notes\n\n- ${notes}\n- call`
  write(summary('list'))
  correct('list', corrected)
  for (const [index, notes] of texts.entries()) {
    // For a correction that ends in a space, the expected text is adjusted here, as text() drops a
    // space before a line break.
    const result = `Points, one, From the notes, ${results[index]}, call`.replaceAll(' ,', ',')
    // Also when it is written once more.
    expect([write(summary(notes)), write(summary(notes))]).toEqual([result, result])
  }
})

it('has a corrected line once of which somebody has made a part bold', () => {
  write('## From the notes\n\n- list')
  correct('list', 'list today')
  // 'today' starts at offset 5 of 'list today' and is 5 long.
  find('list today')[0].format(5, 5, { bold: {} })
  const corrected = '## From the notes\n\n- list today'
  expect([write(corrected), write(corrected)]).toEqual(Array(2).fill('From the notes, list today'))
  expect(String(find('list ')[0])).toBe('list <bold>today</bold>')
})

it.each([
  ['dragged', undefined],
  ['cut and pasted', 'pasted']
])('leaves a corrected line where somebody has %s it', (_, id) => {
  correct('three', 'three, corrected')
  moveBehind(find('one')[2], find('three, corrected')[2])
  // Another id stands for pasting, so the line has to be recognised by something other than its
  // id.
  if (id) find('three, corrected')[1].setAttribute('id', id)
  const corrected = FIRST.replace('three', 'three, corrected')
  expect([write(corrected), write(corrected)]).toEqual(Array(2).fill('Points, one, three, corrected, two, Steps, Said, four'))
})

it('has a corrected line once that an earlier summary has doubled', () => {
  write('## From the notes\n\n- list')
  correct('list', 'list today')
  addBehind(find('list today')[2], 'list today')
  const [, doubled] = (page.getXmlFragment(NOTE_FRAGMENT).get(1) as Y.XmlElement).toArray() as Y.XmlElement[]
  const id = (doubled!.get(0) as Y.XmlElement).getAttribute('id')!
  // Records the copy as a line that a summary wrote, under its id and with its heading and words.
  // Without this entry it would count as the colleague's own line and stay.
  page.getMap('writtenLines').set(id, 'From the notes\n<paragraph>list today')
  expect(write('## From the notes\n\n- list today')).toBe('From the notes, list today')
})

it('doubles nothing in a note whose lines were written before that was recorded', () => {
  addBehind(find('one')[2], 'MINE')
  meet()
  // Empties the record in the room's document after the sync, so that the rewrite has no note of
  // which lines were written. 'MINE' must still survive both rewrites, and with it the heading
  // 'Points'.
  openViewDocument(records, viewId).doc.getMap('writtenLines').clear()
  expect(write(`${FIRST}\n- five [5]`)).toBe('Points, one, MINE, two, Steps, three, Said, four, five')
  expect(write('## Said\n\n- four [1]')).toBe('Points, MINE, Said, four')
})

it('writes again what a colleague has deleted, and has it once when they undo that', () => {
  remove(find('three')[2].parent as Y.XmlElement)
  remove(find('Points')[1])
  expect(write(SECOND)).toBe(SECOND_TEXT)
  // The two removals were separate transactions, so it takes two steps to bring both back. By then
  // the rewrite has written the same lines again, and the sync must leave one of each.
  undo.undo()
  undo.undo()
  meet()
  expect(text()).toBe(SECOND_TEXT)
})

it('leaves an item its reference when a colleague puts it into another one, and out again', () => {
  const [, , one] = find('one')
  const [, , two] = find('two')
  page.transact(() => {
    const list = new Y.XmlElement('bulletList')
    list.insert(0, [two.clone()])
    one.push([list])
    remove(two)
  })
  meet()
  const [, , within] = find('two')
  page.transact(() => {
    ;(one.parent as Y.XmlElement).insertAfter(one, [within.clone()])
    remove(within.parent as Y.XmlElement)
  })
  // The sync before this move and the one here show the room both stages, so the reference must
  // outlast each of them.
  meet()
  expect([text(), numbers()]).toEqual(['Points, one, two, Steps, three, Said, four', [1, 2, 3, 4]])
})

it('leaves a deleted line its reference when that is undone, though its words were copied into another line', () => {
  const [, , two] = find('two')
  find('one')[1].push([(two.querySelector('citationRef') as Y.XmlElement).clone()])
  remove(two)
  meet()
  undo.undo()
  meet()
  // The 2 appears twice: once in the copy placed into 'one', and once in the line that came back.
  expect([text(), numbers()]).toEqual(['Points, one, two, Steps, three, Said, four', [1, 2, 2, 3, 4]])
})

it('gives a line that comes back, but that the text has no more, no reference to something else', () => {
  remove(find('two')[2])
  expect(write('## Points\n\n- one [1]\n- new [2]')).toBe('Points, one, new')
  undo.undo()
  meet()
  // In the new text, 2 belongs to 'new'. If 'two' returned with its old 2, it would cite the
  // source of another line, so it comes back without a reference.
  expect([text(), numbers()]).toEqual(['Points, one, new, two', [1, 2]])
})

it('puts a new first item into the list that stands there, and none into a list that a colleague has added', () => {
  const tasks = new Y.XmlElement('taskList')
  const task = new Y.XmlElement('taskItem')
  const line = new Y.XmlElement('paragraph')
  line.insert(0, [new Y.XmlText('MINE')])
  task.insert(0, [line])
  tasks.insert(0, [task])
  const note = page.getXmlFragment(NOTE_FRAGMENT)
  note.insertAfter(find('two')[2].parent as Y.XmlElement, [tasks])
  note.insertAfter(find('Points')[1], [line.clone()])
  expect(write('## Points\n\n- zero [1]\n- two [2]\n- new [3]')).toBe('Points, MINE, zero, two, new, MINE')
  // 'zero' has joined the bullet list, though the colleague's paragraph now stands between that
  // list and the heading, and the task list has gained nothing.
  expect(note.toArray().map((block) => (block as Y.XmlElement).nodeName)).toEqual(['heading', 'paragraph', 'bulletList', 'taskList'])
})

it('tells a line from another one with the same words', () => {
  const twice = '## Points\n\n- one [1]\n- one [2]'
  write(twice)
  find('one')[0].insert(3, ' MORE')
  // Only the first 'one' was changed, so it stands for the first of the two equal lines, and the
  // second stays as it is.
  expect(write(`${twice}\n- two [3]`)).toBe('Points, one MORE, one, two')
})

it('doubles no line that a colleague has put into another one, changed or not', () => {
  const tuckAway = (words: string) => {
    const [, line, item] = find(words)
    const list = new Y.XmlElement('bulletList')
    page.transact(() => {
      const copy = item.clone()
      ;(find('one')[2] as Y.XmlElement).push([list])
      list.insert(0, [copy])
      if (line.parent) remove(item)
    })
  }
  tuckAway('two')
  find('two')[0].insert(3, ' MORE')
  expect(write(`${FIRST}\n- five [5]`)).toBe('Points, one, two MORE, Steps, three, Said, four, five')
})

it('leaves no heading without a line when what was pasted below it goes on elsewhere', () => {
  // With a new id the line looks pasted. When the text has it below 'New', 'Said' must go instead
  // of staying empty.
  find('four')[1].setAttribute('id', 'pasted')
  expect(write('## Points\n\n- one [1]\n\n## New\n\n- four [2]')).toBe('Points, one, New, four')
})

/**
 * Turning this into a string throws a TypeError, because its toString is not a function.
 */
const noText = { toString: 1 }

it.each<[string, () => void]>([
  ['in the record of written lines', () => page.getMap('writtenLines').set(find('one')[1].getAttribute('id')!, 5)],
  ['as a link’s address', () => find('one')[0].format(0, 3, { link: { href: noText } })],
  [
    'as a reference’s number',
    () => (find('one')[1].querySelector('citationRef') as Y.XmlElement).setAttribute('citationNumber', noText as never)
  ],
  ['as a line’s id', () => find('one')[1].setAttribute('id', noText as never)]
])('goes on when a colleague’s program puts what is no text %s', (_, attack) => {
  // Looked up before the damage is done: find turns the texts it passes into strings, which would
  // throw at such a link.
  const [three] = find('three')
  attack()
  meet()
  three.insert(5, ' MORE')
  expect(write(SECOND)).toBe(SECOND_TEXT.replace('three', 'three MORE'))
  expect(numbers()).toEqual([1, 2, 3, 4, 5, 6, 7])
})

it('writes all of it when nothing is left', () => {
  const note = page.getXmlFragment(NOTE_FRAGMENT)
  // The document still has stored updates, so the rewrite goes through it and does not take the
  // way for a view that was never filled.
  note.delete(0, note.length)
  expect(write(FIRST)).toBe('Points, one, two, Steps, three, Said, four')
  expect(write('## Points\n\n- one [1]\n\n## Said\n\n- two [2]')).toBe('Points, one, Said, two')
})

it('goes on in a list that has been made one of tasks, and knows again what was cut and pasted', () => {
  const [, , item] = find('three')
  const tasks = new Y.XmlElement('taskList')
  const task = new Y.XmlElement('taskItem')
  task.setAttribute('checked', true as never)
  task.insert(0, [(item.get(0) as Y.XmlElement).clone()])
  tasks.insert(0, [task])
  page.transact(() => {
    page.getXmlFragment(NOTE_FRAGMENT).insertAfter(item.parent as Y.XmlElement, [tasks])
    remove(item.parent as Y.XmlElement)
    // The line is now in another kind of list and has another id. It must still be recognised,
    // stay ticked, and have 'then' follow it as a second task.
    find('three')[1].setAttribute('id', 'pasted')
  })
  expect(write(SECOND)).toBe(SECOND_TEXT)
  expect(readNoteContent(page).content?.find(({ type }) => type === 'taskList')?.content).toMatchObject([
    { type: 'taskItem', attrs: { checked: true } },
    { type: 'taskItem' }
  ])
})

it('brings thousands of lines back that were edited late and are gone meanwhile, without holding up everybody else', () => {
  const item = (index: number) => `- line ${index}`
  write(`## Many\n\n${Array.from({ length: 5000 }, (_, index) => item(index)).join('\n')}`)
  // Marks what the room already knows, so that the late update below carries only the edits made
  // after this point.
  const known = Y.encodeStateVector(page)
  const list = page.getXmlFragment(NOTE_FRAGMENT).get(1) as Y.XmlElement
  page.transact(() => {
    for (const line of list.toArray() as Y.XmlElement[]) ((line.get(0) as Y.XmlElement).get(0) as Y.XmlText).insert(0, 'MY ')
  })
  // Called directly and not through write, whose syncs would hand over the edits before their
  // lines are gone.
  writeViewContent(records, viewId, '## Few\n\n- other')
  const before = process.cpuUsage()
  openViewDocument(records, viewId).catchUp(Y.encodeStateAsUpdate(page, known), 'page')
  // Counts processor time in microseconds, which depends less on other programs than the clock
  // does.
  const { user, system } = process.cpuUsage(before)
  // On a quiet machine it takes a fraction of a second. It was ten.
  expect((user + system) / 1e6).toBeLessThan(5)
  meet()
  const lines = text().split(', ')
  expect([lines.length, lines.filter((line) => line.startsWith('MY line')).length]).toEqual([5002, 5000])
})

it('keeps each of two lines edited late, when one has become what the other was', () => {
  const known = Y.encodeStateVector(page)
  write('## Points\n\n- left\n- right')
  const [left, right] = [find('left')[0], find('right')[0]]
  const room = openViewDocument(records, viewId)
  // After this, the former 'left' reads 'right' and the former 'right' reads 'right MORE'.
  // Matching by words alone would take the one for the other and lose a line.
  page.transact(() => {
    right.insert(5, ' MORE')
    left.delete(0, 4)
    left.insert(0, 'right')
  })
  writeViewContent(records, viewId, '## Points\n\n- other')
  room.catchUp(Y.encodeStateAsUpdate(page, known), 'page')
  Y.applyUpdate(page, Y.encodeStateAsUpdate(room.doc))
  expect(text()).toBe('Points, right, right MORE, other')
})
