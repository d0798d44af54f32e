/*
 * Lets two editors change the same note apart from each other, then exchanges their updates and
 * checks that no typed words are lost, doubled or left in the wrong place. `twoEditors` sets up
 * the pair, `putCaretBehind` and `type` act as a user would, and `meet` brings both up to date and
 * answers the text they share. What is done between two calls of `meet` is unknown to the other
 * side. Many tests type once more after it, to see that the caret has followed too.
 */
import { Editor, findChildren } from '@tiptap/core'
import { describe, expect, it, onTestFinished } from 'vitest'
import { applyUpdate, Doc, encodeStateAsUpdate, encodeStateVector } from 'yjs'
import { codeBlockAction, headingAction, listAction } from '../../actions/turn-into/block-types.tsx'
import { noteContentFromMarkdown, noteContentToMarkdown, writeNoteContent } from '../../schema/index.ts'
import { noteSchemaExtensions } from '../../schema/note-schema.ts'
import { changeTable } from '../../tables/grid/change-table.ts'
import { withHeaderToggled, withLineMoved, withLinesInserted, withLinesRemoved, type TableLayout } from '../../tables/grid/table-edits.ts'
import { resolveTable, type TableGrid, type TableOrientation } from '../../tables/grid/table-grid.ts'
import { noteBinding } from './note-binding.ts'

/** Ada and Ben on one note. Neither hears of the other before `meet`. */
function twoEditors(markdown: string) {
  const [one, other] = [new Doc(), new Doc()]
  // Sends only what the receiver lacks by its state vector. The origin marks it as coming from
  // outside.
  const send = (from: Doc, to: Doc) => applyUpdate(to, encodeStateAsUpdate(from, encodeStateVector(to)), 'room')
  writeNoteContent(one, noteContentFromMarkdown(markdown))
  // The text is written once and sent over. Written separately into both documents, it would stand
  // there twice after the first meeting.
  send(one, other)
  const [ada, ben] = [one, other].map((ydoc) => new Editor({ extensions: [...noteSchemaExtensions, noteBinding(ydoc)] })) as [
    Editor,
    Editor
  ]
  onTestFinished(() => [ada, ben].forEach((editor) => editor.destroy()))

  function meet(): string {
    // An editor may answer what it receives with a change of its own, so a second round has to
    // carry that back.
    for (let round = 0; round < 2; round++) {
      send(one, other)
      send(other, one)
    }
    expect(ben.getJSON()).toEqual(ada.getJSON())
    const rows = findChildren(ada.state.doc, ({ type }) => type.name === 'tableRow').map(({ node }) => node)
    // Without a table the blocks are joined by spaces, and runs of spaces shrink to one. Blank
    // lines and the exact places of line breaks therefore do not show in the result.
    if (rows.length === 0) return ada.getText({ blockSeparator: ' ' }).trim().replaceAll(/ +/g, ' ')
    // Rows are parted by spaces, cells by commas and paragraphs in a cell by slashes. Text outside
    // the table is left out.
    return rows.map((row) => row.children.map((cell) => cell.textBetween(0, cell.content.size, '/')).join(',')).join(' ')
  }
  return { ada, ben, meet }
}

/**
 * Takes the first text node that contains the text and fails if there is none. The text must not
 * be split between nodes by marks. For `long` in `long text` the caret goes four characters into
 * the node.
 */
function putCaretBehind(editor: Editor, text: string): void {
  const [{ pos, node }] = findChildren(editor.state.doc, (node) => node.text?.includes(text) === true) as [
    ReturnType<typeof findChildren>[0]
  ]
  editor.commands.setTextSelection(pos + node.text!.indexOf(text) + text.length)
}

/**
 * Every key is a transaction of its own, made from the state the last one left. `\n` splits the
 * block and `\b` takes out one character before the caret, so there must be one in the same block.
 */
function type({ view }: Editor, keys: string): void {
  for (const key of keys) {
    const { tr, selection } = view.state
    if (key === '\n') view.dispatch(tr.split(selection.from))
    else view.dispatch(key === '\b' ? tr.delete(selection.from - 1, selection.from) : tr.insertText(key))
  }
}

type TableEdit = (grid: TableGrid) => TableLayout | undefined

function edit(editor: Editor, change: TableEdit): void {
  // Position 0 means that the table has to be the first block of the note.
  const grid = resolveTable(editor.state, 0)!
  changeTable(editor, grid, change(grid))
}

const move = (orientation: TableOrientation, index: number, to: number) => (grid: TableGrid) =>
  withLineMoved(grid, { orientation, index }, to)

describe('what Ben types while Ada changes the table', () => {
  const TABLE = '|A|B|\n|-|-|\n|a|b|\n|c|d|\n\nEnd'

  describe.each<[string, TableEdit, string]>([
    ['a row moves down', move('row', 1, 2), 'A,B c,d a,b'],
    ['a row moves to the top', move('row', 2, 0), 'c,d A,B a,b'],
    ['a column moves', move('column', 0, 1), 'B,A b,a d,c'],
    ['a row comes', (grid) => withLinesInserted(grid, { orientation: 'row', index: 1 }), 'A,B , a,b c,d'],
    ['a column comes', (grid) => withLinesInserted(grid, { orientation: 'column', index: 0 }), ',A,B ,a,b ,c,d'],
    ['a row goes', (grid) => withLinesRemoved(grid, { orientation: 'row', index: 1 }), 'A,B c,d'],
    ['a column becomes the header', (grid) => withHeaderToggled(grid, 'column'), 'A,B a,b c,d']
  ])('%s', (_, change, result) => {
    // Cells that the change removes are left out. Each letter occurs once in the result, so
    // `replace` finds the right cell.
    it.each(['A', 'a', 'b', 'c', 'd'].filter((cell) => result.includes(cell)))('stays in %s, and so does his caret', (cell) => {
      const { ada, ben, meet } = twoEditors(TABLE)
      putCaretBehind(ben, cell)
      type(ben, '12')
      edit(ada, change)
      expect(meet()).toBe(result.replace(cell, `${cell}12`))
      // Typed without placing the caret again, so it shows whether the caret went along with the
      // cell.
      type(ben, '3')
      expect(meet()).toBe(result.replace(cell, `${cell}123`))
    })
  })

  // Ada knows of `seen` when she moves the row, but not of `unseen`. In the second case two
  // characters of `sean` go and `en` comes, which must make `seen` in the moved row as well.
  it.each([
    ['nothing twice', 'seen', '', 'aseen!'],
    ['a correction', 'sean', '\b\ben', 'aseen!'],
    ['new lines', '', '1\n2\n3', 'a1/2/3!']
  ])('brings %s to the moved row', (_, seen, unseen, expected) => {
    const { ada, ben, meet } = twoEditors(TABLE)
    putCaretBehind(ben, 'a')
    type(ben, seen)
    meet()
    type(ben, unseen)
    edit(ada, move('row', 1, 2))
    meet()
    type(ben, '!')
    expect(meet()).toBe(`A,B c,d ${expected},b`)
  })

  it('outlasts her undo of the move', () => {
    const { ada, ben, meet } = twoEditors(TABLE)
    putCaretBehind(ben, 'a')
    edit(ada, move('row', 1, 2))
    meet()
    // This goes into the row at its new place. The undo has to put the row back without taking
    // these words along.
    type(ben, ' since')
    meet()
    ada.commands.undo()
    expect(meet()).toBe('A,B a since,b c,d')
  })

  it('finds her back in her cell after that undo', () => {
    const { ada, meet } = twoEditors(TABLE)
    // Should the undo bring her caret back here instead, the `!` would land outside the table and
    // be missing from the result.
    putCaretBehind(ada, 'End')
    type(ada, '.')
    putCaretBehind(ada, 'd')
    edit(ada, move('row', 2, 1))
    ada.commands.undo()
    type(ada, '!')
    expect(meet()).toBe('A,B a,b c,d!')
  })

  // His word is typed before he hears of the move, hers after it in the moved cell. Neither may
  // overwrite the other.
  it('joins what she has written there since', () => {
    const { ada, ben, meet } = twoEditors(TABLE.replace('|a|', '|long text|'))
    putCaretBehind(ben, 'text')
    type(ben, ' his')
    edit(ada, move('row', 1, 2))
    putCaretBehind(ada, 'long')
    type(ada, 'er')
    expect(meet()).toBe('A,B c,d longer text his,b')
  })
})

describe('what Ben types while Ada changes his paragraph', () => {
  it.each([
    { action: headingAction(1), note: 'one two three' },
    { action: listAction('taskList'), note: 'one two three' },
    { action: codeBlockAction, note: 'one two three' },
    // Here the note gains a blank last line, which the binding takes for the old paragraph.
    { action: headingAction(2), note: 'one two' }
  ])('stays in a $action.label', ({ action, note }) => {
    // Each word becomes a paragraph of its own, which `meet` joins with spaces again.
    const { ada, ben, meet } = twoEditors(note.replaceAll(' ', '\n\n'))
    putCaretBehind(ben, 'two')
    type(ben, ' seen')
    meet()
    type(ben, ' unseen')
    putCaretBehind(ada, 'two')
    action.run(ada)
    meet()
    type(ben, '!')
    expect(meet()).toBe(note.replace('two', 'two seen unseen!'))
    // The joined text would not tell in which block the words are, so this looks at the second
    // one.
    expect(ada.state.doc.child(1).textContent).toBe('two seen unseen!')
  })

  it('is neither doubled nor lost when she breaks his line and undoes that', () => {
    const { ada, ben, meet } = twoEditors('- one\n  - two\n- three')
    putCaretBehind(ben, 'one')
    type(ben, 'self')
    meet()
    // The caret is now inside `oneself`, so the split leaves `one` and `self` in two items.
    putCaretBehind(ada, 'one')
    ada.commands.splitListItem('listItem')
    expect(meet()).toBe('one self two three')
    ada.commands.undo()
    expect(meet()).toBe('oneself two three')
  })

  it.each(['one two', '- one two'])('stays in one piece when she breaks the line before it: %s', (note) => {
    const { ada, ben, meet } = twoEditors(note)
    putCaretBehind(ben, 'two')
    type(ben, ' th')
    meet()
    putCaretBehind(ada, 'one')
    type(ada, '\n')
    meet()
    // His caret has to be in the new line by now, behind `th`. Otherwise the word would come
    // apart.
    type(ben, 'ree')
    expect(meet()).toBe('one two three')
  })

  it.each([headingAction(2), listAction('taskList')])(
    'is not lost when he undoes an Enter behind which she has made a $label',
    ({ run }) => {
      const { ada, ben, meet } = twoEditors('one two\n\nthree')
      putCaretBehind(ben, 'one')
      type(ben, '\n')
      meet()
      putCaretBehind(ada, 'one')
      run(ada)
      meet()
      ben.commands.undo()
      // Whether `one` and `two` share a line again does not show here, only that each word is
      // there once.
      expect(meet()).toBe('one two three')
    }
  )

  it('does not bring back what she has deleted', () => {
    const { ada, ben, meet } = twoEditors('one\n\ntwo\n\nthree')
    putCaretBehind(ben, 'two')
    type(ben, ' wrong')
    meet()
    putCaretBehind(ada, 'wrong')
    // Six characters are ` wrong` with its space. The heading made next must not fetch them back
    // from his older text.
    type(ada, '\b'.repeat(6))
    meet()
    headingAction(1).run(ada)
    expect(meet()).toBe('one two three')
  })
})

describe('what Ben adds to a list', () => {
  it.each<[string, (ada: Editor) => void, string]>([
    ['numbers it', listAction('orderedList').run, '1. one\n2. two\n   1. new\n   2. newer\n3. newest\n4. three'],
    ['makes tasks of it', listAction('taskList').run, '- [ ] one\n- [ ] two\n  - [ ] new\n  - [ ] newer\n- [ ] newest\n- [ ] three'],
    [
      'indents the bullet above',
      (ada) => ada.commands.sinkListItem('listItem'),
      '- one\n  - two\n    - new\n    - newer\n- newest\n- three'
    ]
  ])('is there, and as deep as it was, when Ada has not seen it and %s', (_, change, result) => {
    const { ada, ben, meet } = twoEditors('- one\n- two\n- three')
    // Begins a new item behind the caret and fills it, at the depth of the item he is in.
    const begin = (line: string) => {
      ben.commands.splitListItem('listItem')
      type(ben, line)
    }
    putCaretBehind(ben, 'two')
    begin('new')
    ben.commands.sinkListItem('listItem')
    begin('newer')
    begin('newest')
    // Brings `newest` back to the level of `two`, while `new` and `newer` stay below it.
    ben.commands.liftListItem('listItem')
    putCaretBehind(ada, 'two')
    change(ada)
    meet()
    // Markdown shows the depth of each item, which the text from `meet` does not. Only the part up
    // to the first blank line is compared, which is the list.
    expect(noteContentToMarkdown(ada.getJSON()).split('\n\n')[0]).toBe(result)
  })

  // Ben's copy still has the item while Ada rebuilds the list around its gap. Emptied or deleted,
  // its word must stay away.
  it.each<[string, (ada: Editor) => void]>([
    ['empties', (ada) => type(ada, '\b'.repeat(3))],
    ['deletes', (ada) => ada.commands.deleteNode('listItem')]
  ])('does not come back when Ada %s it and numbers the list before he hears of it', (_, remove) => {
    const { ada, ben, meet } = twoEditors('- one\n- two')
    putCaretBehind(ben, 'one')
    ben.commands.splitListItem('listItem')
    type(ben, 'new')
    meet()
    putCaretBehind(ada, 'new')
    remove(ada)
    putCaretBehind(ada, 'one')
    listAction('orderedList').run(ada)
    expect(meet()).toBe('one two')
  })

  it.each(['listItem', 'taskItem'])('stays when Ada undoes the %s that it is in', (item) => {
    const { ada, ben, meet } = twoEditors(item === 'listItem' ? '- one\n- two' : '- [ ] one\n- [ ] two')
    putCaretBehind(ada, 'one')
    ada.commands.splitListItem(item)
    meet()
    putCaretBehind(ben, 'two')
    // Puts `two` below the empty item that Ada has just made, so her undo removes the very item
    // that holds it.
    ben.commands.sinkListItem(item)
    type(ben, ' more')
    meet()
    ada.commands.undo()
    expect(meet()).toBe('one two more')
  })
})

it('keeps what both write on the same empty line in one piece each', () => {
  const { ada, ben, meet } = twoEditors('Plan')
  // Meets after each key, so the two take in each other's text all the time while they write.
  const write = (editor: Editor, text: string) => {
    for (const key of text) {
      type(editor, key)
      meet()
    }
  }
  putCaretBehind(ada, 'Plan')
  write(ada, '\n')
  // One position before the end of the document is inside its last block, the empty line that Ada
  // has just begun.
  ben.commands.setTextSelection(ben.state.doc.content.size - 1)
  write(ben, 'his ')
  write(ada, 'her words\n')
  write(ben, 'words')
  expect(meet()).toBe('Plan her words his words')
})
