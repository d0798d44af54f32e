/*
 * Opens notes in an editor page, puts content into them that the editor itself would hardly make,
 * and checks that the page stays usable and the stored note unharmed. Content comes in by three
 * ways: as the note that `open` starts with, written straight into the shared Yjs document by
 * `writeStrangeNote`, or pasted. Tests about speed wrap the change and the wait for its words in
 * `busyMs` and compare the result with one limit. The tests on pictures look at the page's list of
 * requests instead.
 */
import fc from 'fast-check'
import { describe, expect, it } from 'vitest'
import { encodeStateAsUpdate } from 'yjs'
import { readNoteContent, type NoteContent } from '#packages/editor/schema/index.ts'
import type { EditorPage } from './support/editor-page.ts'
import { setUpEditorTests } from './support/editor-tests.ts'
import { strangeNotes, times, within, writeStrangeNote, type Strange } from './support/strange-notes.ts'

const open = setUpEditorTests()

/** How many notes are made up and tried. To look for more that hold the window up, set it to some hundreds. */
const STRANGE_NOTES = Number(process.env.KIROA_STRANGE_NOTES ?? 0)
/** In processor time. What is drawn in one second on a quiet machine can take four beside other tests; a window that hangs takes minutes. */
const MOST_BUSY_MS = 10_000

const noteOf = (...content: NoteContent[]): NoteContent => ({ type: 'doc', content })
const cellOf = (attributes: object): Strange => ['tableCell', { ...attributes }, ['paragraph', {}, 'Words']]

/** How long the page works on something. */
async function busyMs({ page }: EditorPage, act: () => Promise<unknown>): Promise<number> {
  const session = await page.context().newCDPSession(page)
  // With `threadTicks` the counters follow the processor time of the thread and not the clock, so
  // waiting for a slow neighbour costs nothing. It has to be set before the first reading.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  // `TaskDuration` is a running sum in seconds, hence the factor and the subtraction: 1.2 before
  // and 1.5 after make 300 ms.
  const spent = async () => (await session.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  const before = await spent()
  await act()
  return (await spent()) - before
}

it('covers nothing outside the note, whatever others store in it or somebody pastes', async () => {
  // Three ways for foreign values to get into the markup: a class on a link, an address that is a
  // number, and a language whose second word would become a class of its own.
  const marks = [{ type: 'link', attrs: { href: 'https://stranger.test/', class: 'cover' } }]
  const note = await open(
    noteOf(
      { type: 'paragraph', content: [{ type: 'text', text: 'Look', marks }] },
      { type: 'paragraph', content: [{ type: 'text', text: 'No address', marks: [{ type: 'link', attrs: { href: 5 } }] }] },
      { type: 'codeBlock', attrs: { language: 'x cover' }, content: [{ type: 'text', text: 'let a' }] }
    )
  )
  // Gives the class something to do: an element that got hold of `cover` would now lie over the
  // whole window. The rule for `h1` does the same to the heading pasted below, which no filter on
  // classes would stop.
  await note.page.addStyleTag({ content: '.cover, .note-canvas-editor h1 { position: fixed; inset: 0; z-index: 50 }' })
  await note.continueNote()
  await note.type('{Enter}')
  await note.paste(
    '<p><a class="cover" href="https://stranger.test/">Pasted</a></p><pre><code class="language-js">let b</code></pre><h1>Title</h1>'
  )
  await note.ada.getByText('Pasted').waitFor()
  expect(await note.ada.locator('.cover').count()).toBe(0)
  // A plain language class has to survive the paste, so dropping every class would not pass.
  expect(await note.ada.locator('code.language-js').count()).toBe(1)

  // Playwright clicks only where the button itself would get the pointer. If the heading lay over
  // it, the click would time out. The words of the first note then have to leave the editor.
  await note.page.getByRole('button', { name: /^Open the/ }).click()
  await note.ada.getByText('Look').waitFor({ state: 'detached' })
})

it('cuts off a formula that reaches out of the note', async () => {
  // `\smash` takes the height out of the layout, so a black bar of 30em by 12em, lifted by 4em,
  // claims no room and would be painted over what stands above the note.
  const latex = '\\smash{\\raisebox{4em}{\\smash{\\rule{30em}{12em}}}}'
  const note = await open(noteOf({ type: 'paragraph', content: [{ type: 'inlineMath', attrs: { latex } }] }))
  await note.ada.locator('.katex').waitFor()
  // Handles and the names of others may stand a little outside.
  const isCovered = await note.ada.evaluate((editor) => {
    const { left, top } = editor.getBoundingClientRect()
    // Two points are tried, 100 pixels in from the left edge. At 8 pixels above the top the bar is
    // still met, which shows that it does reach out. At 20 pixels it has to be cut off.
    return [8, 20].map((above) => editor.contains(document.elementFromPoint(left + 100, top - above)))
  })
  expect(isCovered).toEqual([true, false])
})

it.each<[string, Strange]>([
  ['a column without end', ['table', {}, ['tableRow', {}, cellOf({ colwidth: [-1] })]]],
  ['a source that is no number', ['paragraph', {}, 'Words', ['citationRef', { citationNumber: { toString: 1 } }]]]
])('takes no words from either of two people: %s', async (_, block) => {
  const note = await open('Plan', { withBen: true })
  await note.edit((ydoc) => writeStrangeNote(ydoc, [block]))
  // Taken after the strange block is in, so that the comparison at the end concerns nothing but
  // what the two editors did since.
  const stored = encodeStateAsUpdate(await note.stored())
  for (const editor of [note.ada, note.ben]) {
    await editor.getByText('Words').click()
    // One letter comes and two go, so an editor that wrote would be a letter short. Equal bytes in
    // the end also mean that no editor stored a repaired form of the block: even a change that was
    // taken back would leave its trace in a Yjs update.
    await note.type('x{Backspace}{Backspace}')
  }
  expect(encodeStateAsUpdate(await note.stored())).toEqual(stored)
})

describe('a note that would hold the window up', () => {
  // Small notes can ask for much. A hundred rows of one cell over 1000 columns make a grid of
  // 100,000 places, though just a hundred cells are stored.
  it.each<[string, Strange]>([
    ['a cell over three million columns', ['table', {}, ['tableRow', {}, cellOf({ colspan: 3_000_000 })]]],
    ['a span that is no number', ['table', {}, ['tableRow', {}, cellOf({ colspan: 'x' }), cellOf({ rowspan: 0 })]]],
    ['a hundred wide cells', ['table', {}, ...times(100, (): Strange => ['tableRow', {}, cellOf({ colspan: 1000 })])]],
    ['a million line breaks', ['paragraph', {}, `Words${'\n'.repeat(1_000_000)}`]],
    ['quotes within quotes', within(3000, (inner) => ['blockquote', {}, inner], ['paragraph', {}, 'Words'])]
  ])('shows its words alone and stays as it is: %s', async (_, block) => {
    const note = await open('Plan')
    const busy = await busyMs(note, async () => {
      await note.edit((ydoc) => writeStrangeNote(ydoc, [block]))
      await note.ada.getByText('Words').first().waitFor()
    })
    // Words shown alone are not the note, so they must not be open to writing.
    expect(await note.ada.getAttribute('contenteditable')).toBe('false')
    expect(busy).toBeLessThan(MOST_BUSY_MS)
  })

  it('draws a line of nothing but tabs', async () => {
    const note = await open('Plan')
    const busy = await busyMs(note, async () => {
      await note.edit((ydoc) => writeStrangeNote(ydoc, [['paragraph', {}, `${'\t'.repeat(100_000)}Words`]]))
      await note.ada.getByText('Words').first().waitFor()
    })
    expect(busy).toBeLessThan(MOST_BUSY_MS)
  })

  it('draws several blocks of nothing but line breaks', async () => {
    const note = await open('Plan')
    const busy = await busyMs(note, async () => {
      // Four blocks with 95,000 breaks each come to 380,000, with no single block near the million
      // that is tried above.
      const blocks = times(4, (): Strange => ['paragraph', {}, `Words${'\n'.repeat(95_000)}`])
      await note.edit((ydoc) => writeStrangeNote(ydoc, blocks))
      await note.ada.getByText('Words').first().waitFor()
    })
    expect(busy).toBeLessThan(MOST_BUSY_MS)
  })

  it('pastes the words of a table that no table needs', async () => {
    const note = await open('Plan')
    await note.continueNote()
    // The same grid as the hundred wide cells above, but by way of the clipboard. Here the words
    // have to arrive without their table, and the note goes on as usual.
    await note.paste(`<table>${'<tr><td colspan="1000">Words</td></tr>'.repeat(100)}</table>`)
    await note.ada.getByText('Words').first().waitFor()
    expect(await note.ada.locator('table').count()).toBe(0)
  })

  it.each([
    ['one line', 'Plan', 'word '.repeat(30_000)],
    ['a log', '```\nPlan\n```', '09:14 The recorder has stopped\n'.repeat(4000)]
  ])('can still be written in by everybody after a paste of %s without end', async (_, plan, text) => {
    const note = await open(plan, { withBen: true })
    await note.ada.getByText('Plan').click()
    await note.type('{End}')
    // Two pieces of a bearable length make one that is not.
    for (const part of [text.slice(0, text.length / 2), text.slice(text.length / 2)]) {
      // Goes through the real clipboard and the paste key, as a person would do it. The log has
      // 4000 lines of 31 characters, so each half brings 62,000 characters, or 2000 whole lines.
      await note.page.evaluate((part) => navigator.clipboard.writeText(part), part)
      await note.type('{Control+v}')
    }
    // Ben writes at the very start while the long text stands behind it, and Ada's editor has to
    // show his words.
    await note.ben.focus()
    await note.type('{Control+Home}Our ')
    expect((await note.ada.innerText()).slice(0, 4)).toBe('Our ')
    // Leaving the note and coming back makes the editor draw the long text from what is stored,
    // and Ada has to be able to write in it after that too.
    await note.change({ note: 'other' })
    await note.change({ note: 'test' })
    await note.ada.focus()
    await note.type('{Control+End}End')
    // The texts are joined without anything between blocks, so it doesn't matter into how many
    // blocks the paste was split, as long as no character is lost or doubled.
    const blocks = readNoteContent(await note.stored()).content!.map(({ content = [] }) => content.map(({ text }) => text).join(''))
    // Compared to a boolean, so that a failure doesn't print two texts of more than 120,000
    // characters.
    expect(blocks.join('') === `Our Plan${text}End`).toBe(true)
  })

  // Skipped unless the number is above zero. A setting that is no number becomes `NaN`, which
  // isn't greater than zero either.
  it.runIf(STRANGE_NOTES > 0)('is none of those that a program makes up', async () => {
    const draws = async (blocks: Strange[]) => {
      const note = await open('Plan')
      const busy = await busyMs(note, async () => {
        await note.edit((ydoc) => writeStrangeNote(ydoc, blocks))
        // A made-up note may hold no words to wait for, so two frames stand in for the sign that
        // it was drawn.
        await note.nextFrame()
        await note.nextFrame()
      })
      // Closed before the check, so that a note that fails doesn't leave its page working while
      // smaller ones are tried.
      await note.page.close()
      expect(busy).toBeLessThan(MOST_BUSY_MS)
    }
    // In time to report the shortest that it has found.
    const plugins = [fc.interruptAfterTimeLimit(500_000, { failOnInterrupt: true })]
    // The fixed seed makes the same notes on each run, so a failure can be repeated.
    await fc.assert(fc.asyncProperty(strangeNotes, draws), { seed: 1, numRuns: STRANGE_NOTES, plugins })
  })
})

describe('a picture', () => {
  // One address on this machine, one in a private network and one outside. The last five
  // characters, such as `b.png`, serve as the name by which the picture is found.
  const pictures = ['http://127.0.0.1:4869/a.png', 'https://192.168.1.1/b.png', 'https://pictures.test/c.png']
  const withPictures = noteOf(...pictures.map((src) => ({ type: 'image', attrs: { src, alt: src.slice(-5) } })))
  const foreign = ({ requests }: EditorPage) => requests.filter((url) => !url.startsWith('https://editor.test'))

  it('never comes from this machine or its network', async () => {
    const note = await open(withPictures)
    await note.ada.getByRole('img', { name: 'b.png' }).waitFor()
    await expect.poll(() => foreign(note)).toEqual(['https://pictures.test/c.png'])
  })

  it('shows its address in a summary, and loads on a click', async () => {
    const note = await open(withPictures, { asksForPictures: true })
    const address = note.ada.getByRole('button', { name: 'https://pictures.test/c.png' })
    await address.waitFor()
    // Checked once the button is there, so the pictures have been drawn and still nothing was
    // fetched.
    expect(foreign(note)).toEqual([])
    await address.click()
    await expect.poll(() => foreign(note)).toEqual(['https://pictures.test/c.png'])
  })
})
