/*
 * Checks that a note stays whole when changes reach it from more than one side: a second editor,
 * another caret, an input method, or content the editor's schema does not know. Ada and Ben type
 * in their editors, while `edit` works on the Yjs document directly and `write` puts new content
 * in place of the old. What counts is the stored document, read as Markdown, as blocks or as
 * bytes. Several tests depend on the exact moment a change arrives, so the order of their steps
 * matters.
 */
import { describe, expect, it } from 'vitest'
import { encodeStateAsUpdate, Map as YMap, XmlElement, XmlText, type Doc } from 'yjs'
import { NOTE_FRAGMENT, readNoteContent, type NoteContent } from '#packages/editor/schema/index.ts'
import type { EditorPage } from './support/editor-page.ts'
import { setUpEditorTests } from './support/editor-tests.ts'

const open = setUpEditorTests()

/**
 * Needs a first block that already holds a text; in an empty one there is no XmlText to return.
 */
const firstText = (ydoc: Doc) => (ydoc.getXmlFragment(NOTE_FRAGMENT).get(0) as XmlElement).get(0) as XmlText
/**
 * Encodes the whole Yjs state, so a rewrite that ends in the same words still shows as a change.
 */
const bytesOf = async (note: EditorPage) => encodeStateAsUpdate(await note.stored())

describe('a note with two people in it', () => {
  it('shows each the words and the caret of the other, and undoes only their own', async () => {
    const note = await open('Agenda\n\nActions', { withBen: true })
    await note.ben.getByText('Actions').click()
    await note.type('{End} by Ben')
    expect(await note.ada.locator('.collaboration-carets__label').textContent()).toBe('Ben')

    await note.ada.getByText('Agenda').click()
    await note.type('{End} by Ada')
    // In Ben's editor the label of Ada's caret stands at the end of her line, hence the second
    // 'Ada'.
    expect(await note.ben.locator('p').allTextContents()).toEqual(['Agenda by AdaAda', 'Actions by Ben'])
    await note.type('{Control+z}{Control+z}')
    expect(await note.markdown()).toBe('Agenda\n\nActions by Ben')
  })

  it('goes on after an undo where the caret was, also when the other has written above it', async () => {
    const note = await open('One\n\nTwo\n\nThree', { withBen: true })
    await note.ada.getByText('Two').click()
    await note.type('{End}{Enter}')
    await note.ben.getByText('One').click()
    await note.type('{End} by Ben{Enter}Half')
    await note.ada.focus()
    // Undo takes back the empty line, and the caret must return to the end of 'Two', which is now
    // one block further down.
    await note.type('{Control+z}!')
    expect(await note.markdown()).toBe('One by Ben\n\nHalf\n\nTwo!\n\nThree')
  })

  // The last column says where Enter falls. At the end it makes an empty item; in the heading it
  // splits the words, so undo has to join 'One two' again and still keep what Ben wrote below.
  it.each([
    ['bullet', '- One two', '{End}'],
    ['task', '- [ ] One two', '{End}'],
    ['heading', '# One two', '{Home}{Control+ArrowRight}']
  ])('leaves what the other has written in a new %s when that is undone', async (_, before, place) => {
    const note = await open(before, { withBen: true })
    await note.ada.locator('p, h1').first().click()
    await note.type(`${place}{Enter}`)
    await note.ben.locator('p, h1').nth(1).click()
    await note.type('{End}by Ben')
    await note.ada.focus()
    await note.type('{Control+z}')
    expect(await note.markdown()).toMatch(/One two\n.*by Ben/s)
  })

  it('keeps the caret, and the menu at it, with its words while the other writes earlier in the same line', async () => {
    const note = await open('Price:')
    // Shifts the offsets of what follows without touching Ada's caret. The line goes from 'Price:'
    // to 'the Price: ten', back to 'Price: ten', then to 'List Price: about ten :tada'. With 'Our
    // ' in front as well, Enter must still replace ':tada' and not the letters now at its old
    // offsets.
    const writeAtStart = (text: string) => note.edit((ydoc) => firstText(ydoc).insert(0, text))
    await note.continueNote()
    await writeAtStart('the ')
    await note.type(' ten')
    await note.edit((ydoc) => firstText(ydoc).delete(0, 4))
    await note.type('{ArrowLeft}{ArrowLeft}{ArrowLeft}')
    await writeAtStart('List ')
    await note.type('about {End} :tada')
    await note.page.getByRole('option').first().waitFor()
    await writeAtStart('Our ')
    await note.type('{Enter}')
    expect(await note.markdown()).toBe('Our List Price: about ten :tada:')
  })

  it('leaves the other’s words whole when both stand in the same empty line', async () => {
    const note = await open('Agenda')
    await note.continueNote()
    await note.type('{Enter}')
    // The new line has no text node yet, so the other side creates one with 'T' and then goes on
    // in it. Ada's letters must stay together before 'Training' and not fall between 'T' and
    // 'raining'.
    await note.edit((ydoc) => (ydoc.getXmlFragment(NOTE_FRAGMENT).get(1) as XmlElement).insert(0, [new XmlText('T')]))
    await note.edit((ydoc) => ((ydoc.getXmlFragment(NOTE_FRAGMENT).get(1) as XmlElement).get(0) as XmlText).insert(1, 'raining'))
    await note.type('Price, ')
    expect(await note.markdown()).toBe('Agenda\n\nPrice, Training')
  })

  it.each(['words', 'caret'])('keeps a move of the caret that comes in the same instant as the other’s %s', async (change) => {
    const note = await open('one\n\ntwo\n\nthree', { withBen: true })
    await note.ada.getByText('two').click()
    await note.type('{End}')
    // The browser tells of the move only after the change has arrived.
    const hold = await note.page.evaluateHandle(() => {
      const holding = new AbortController()
      // Capturing at the window comes before listeners on the document, so the editor does not
      // hear of the move. Events dispatched by script are not trusted and still pass.
      addEventListener('selectionchange', (event) => event.isTrusted && event.stopPropagation(), { capture: true, signal: holding.signal })
      return holding
    })
    await note.page.keyboard.press('ArrowUp')
    if (change === 'words') await note.write('one\n\ntwo\n\nthree more')
    else await note.page.evaluate(() => window.tryOut.showBensCaret('test'))
    // The change has to show before the listener goes, or the two would not overlap.
    await note.ada.getByText(change === 'words' ? 'more' : 'Ben').waitFor()
    await hold.evaluate((holding) => holding.abort())
    await note.type('!')
    expect(await note.markdown()).toMatch(/^one!\n\ntwo\n/)
  })

  it.each([
    ['words', 'Seats', 'Seats: 私勝!'],
    ['caret', '', '私勝!']
  ])('leaves words whole that an input method composes while the other’s %s come into its line', async (change, before, after) => {
    const note = await open(before)
    // Playwright's own keyboard does not compose, so the steps of an input method go through the
    // DevTools protocol, which ties the test to Chromium.
    const keyboard = await note.page.context().newCDPSession(note.page)
    await note.continueNote()
    for (const text of ['わ', 'わt', 'わた', 'わたし', '私', 'か', 'かt', '勝']) {
      // The next word begins at once.
      if (text === 'か') await keyboard.send('Input.insertText', { text: '私' })
      await keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
      await note.nextFrame()
      // The other's change comes once, in the middle of the first word. For 'Seats' it goes in at
      // offset 5, just where the composed word begins, and the composing goes on after it.
      if (text !== 'わた') continue
      if (change === 'words') await note.edit((ydoc) => firstText(ydoc).insert(before.length, ': '))
      else await note.page.evaluate(() => window.tryOut.showBensCaret('test'))
    }
    await keyboard.send('Input.insertText', { text: '勝' })
    await note.type('!')
    expect(await note.markdown()).toBe(after)
    // The caret must still appear in the end, so ignoring it while composing is not enough.
    if (change === 'caret') await note.ada.getByText('Anonymous').waitFor()
  })

  it('keeps a bold word that an input method takes out to write its final form, beside the other’s caret', async () => {
    const note = await open('Price: ')
    const keyboard = await note.page.context().newCDPSession(note.page)
    const compose = (text: string) =>
      keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
    await note.page.evaluate(() => window.tryOut.showBensCaret('test'))
    await note.continueNote()
    await note.type('{Control+b}')
    await compose('한')
    // The browser gets both at once.
    await Promise.all([compose(''), keyboard.send('Input.insertText', { text: '한' })])
    // For a moment the line has lost the one word that was bold, so the mark must outlast the text
    // that carried it.
    expect(await note.markdown()).toBe('Price: **한**')
    await note.ada.getByText('Anonymous').waitFor()
  })

  it('is not changed by being opened', async () => {
    const note = await open('', { note: 'other' })
    // Goes into 'test' while the page shows 'other', so the bytes taken next are from before the
    // note is first opened.
    await note.write('# Plan\n\n| a |\n| - |\n| b |\n\nWords [1]')
    const before = await bytesOf(note)
    await note.change({ note: 'test', withBen: true })
    await note.ada.getByText('Plan').click()
    expect(await bytesOf(note)).toEqual(before)
    expect((await note.stored('other')).getXmlFragment(NOTE_FRAGMENT).length).toBe(0)
  })
})

it('writes into the note that shows, after going to another and back', async () => {
  const note = await open('First')
  for (const [name, words] of [
    ['other', 'Second'],
    ['test', ' again']
  ] as const) {
    await note.change({ note: name })
    await note.continueNote()
    await note.type(words)
  }
  expect([await note.markdown(), await note.markdown('other')]).toEqual(['First again', 'Second'])
})

describe('a note of another schema', () => {
  // The keys name the cases below. Each change adds one thing the editor cannot hold where it
  // stands: an unknown mark on 'Budget', an element within the heading, or a text or map where
  // blocks belong.
  const FOREIGN_CHANGES = {
    mark: (ydoc: Doc) => firstText(ydoc).format(0, 6, { inlineThread: { id: 't1' } }),
    node: (ydoc: Doc) => (firstText(ydoc).parent as XmlElement).push([new XmlElement('variable')]),
    'picture within a line': (ydoc: Doc) => (firstText(ydoc).parent as XmlElement).push([new XmlElement('image')]),
    'text beside the blocks': (ydoc: Doc) => ydoc.getXmlFragment(NOTE_FRAGMENT).push([new XmlText('Loose')]),
    'map beside the blocks': (ydoc: Doc) => ydoc.getXmlFragment(NOTE_FRAGMENT).push([new YMap() as never])
  }

  it.each([
    ['mark', 'before'],
    ['node', 'before'],
    ['mark', 'after'],
    ['node', 'after'],
    ['picture within a line', 'before'],
    ['picture within a line', 'after'],
    ['text beside the blocks', 'before'],
    ['text beside the blocks', 'after'],
    ['map beside the blocks', 'before'],
    ['map beside the blocks', 'after']
  ] as const)('stays whole when a foreign %s comes %s it is opened', async (kind, moment) => {
    const note = await open('# Budget approved', { note: moment === 'before' ? 'other' : 'test' })
    await note.edit(FOREIGN_CHANGES[kind])
    const stored = await note.stored()
    // Proves that the foreign piece is in the document, or staying whole would mean nothing. A map
    // turns up as 'object'.
    expect(stored.getXmlFragment(NOTE_FRAGMENT).toJSON()).toMatch(/inlineThread|variable|image|Loose|object/)

    await note.change({ note: 'test' })
    await note.page.getByRole('alert').getByText('read-only').waitFor()
    await note.ada.getByText('Budget approved').click()
    await note.type('x{Backspace}{Backspace}')
    expect(await bytesOf(note)).toEqual(encodeStateAsUpdate(stored))

    // 'Budget approved' has 15 characters, so this appends. A read-only note still follows what
    // others write.
    await note.edit((ydoc) => firstText(ydoc).insert(15, ' today'))
    expect(await note.ada.locator('h1').textContent()).toBe('Budget approved today')

    await note.write('Without it')
    await note.page.getByRole('alert').waitFor({ state: 'detached' })
    await note.continueNote()
    await note.type(' again')
    expect(await note.markdown()).toBe('Without it again')
  })
})

describe('blank lines above the first content', () => {
  const blank = { type: 'paragraph' }
  const content: NoteContent = { type: 'doc', content: [blank, blank, { type: 'paragraph', content: [{ type: 'text', text: 'Plan' }] }] }
  const blockCountOf = async (note: EditorPage) => readNoteContent(await note.stored()).content!.length

  it('go once, also when the content arrives later', async () => {
    const note = await open('', { normalizeLeadingEmptyParagraphs: true })
    await note.write(content)
    expect(await blockCountOf(note)).toBe(1)

    // The first content went from three blocks to one; the same content again keeps its three, as
    // the removal is spent.
    await note.write(content)
    expect(await blockCountOf(note)).toBe(3)
  })

  it.each([{ withBen: true }, { readOnly: true }])('stay for good with %o', async (settings) => {
    const note = await open(content, { ...settings, normalizeLeadingEmptyParagraphs: true })
    // Lifting the setting that prevented the removal must not bring it about later, nor must the
    // letter typed next.
    await note.change({ withBen: false, readOnly: false })
    await note.continueNote()
    await note.type('s')
    expect(await blockCountOf(note)).toBe(3)
  })
})
