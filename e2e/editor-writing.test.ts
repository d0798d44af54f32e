/*
 * Exercises the note editor in a real browser, with keys, mouse, clipboard and input methods. Each
 * test opens a page on a note given as markdown or as a document, puts the caret somewhere, acts,
 * and then compares the markdown, the stored content or what the page shows. Focus or caret must
 * be in place before typing, by waiting for it, by a click or by continueNote. Where a second
 * editor, ben, is open on the same note, the outcome is read there to prove that it is shared.
 * Polling is used for results that arrive later, such as loaded pictures, scrolling and the other
 * editor.
 */
import type { Locator } from 'playwright-core'
import { describe, expect, it } from 'vitest'
import { XmlElement } from 'yjs'
import { NOTE_FRAGMENT, readNoteContent, type NoteContent } from '#packages/editor/schema/index.ts'
import type { EditorPage } from './support/editor-page.ts'
import { setUpEditorTests } from './support/editor-tests.ts'

const open = setUpEditorTests()

const TABLE = '| Plan | Seats |\n| --- | --- |\n| Today | forty seats |'
/**
 * Despite its name 200 by 100 in size, which the resizing test counts on. As a data address it
 * loads without the network.
 */
const PIXEL = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>')}`
const doc = (...content: NoteContent[]): NoteContent => ({ type: 'doc', content })

describe('writing a note', () => {
  it('turns what is typed into headings, lists, quotes and code, and takes it back', async () => {
    const note = await open('', { autoFocusOnEmpty: true })
    // Matches once the editor itself has the focus; keys sent before that would go elsewhere.
    await note.ada.and(note.page.locator(':focus')).waitFor()
    expect(await note.ada.locator('p').getAttribute('data-placeholder')).toBe("Write, or type '/' for commands…")

    // After 'two', the first Enter opens an empty item, the second lifts it one level and the
    // third leaves the list. Two more leave the quote. Quotation marks turn curly in the quote but
    // must stay straight in the code.
    await note.type('## Plan{Enter}- one{Enter}{Tab}two{Enter}{Enter}{Enter}> "so" **be** it{Enter}{Enter}``` ls "a"')
    expect(await note.markdown()).toBe('## Plan\n\n- one\n  - two\n\n> “so” **be** it\n\n```\nls "a"\n```')
    // Missing ids are filtered out and equal ones merge in the set, so a size of 4 needs four
    // present and different ids.
    const ids = readNoteContent(await note.stored())
      .content!.slice(0, 4)
      .map(({ attrs }) => attrs?.id)
    expect(new Set(ids.filter(Boolean)).size).toBe(4)

    await note.type('{Control+z}')
    expect(await note.markdown()).not.toContain('ls')
    // Neither emoji nor formulas were asked for.
    expect(note.requests.filter((address) => address.endsWith('.js'))).toHaveLength(1)
  })

  it('takes back a quote with one Backspace, and gives a sign back that it had replaced', async () => {
    const note = await open('', { autoFocusOnEmpty: true })
    await note.ada.and(note.page.locator(':focus')).waitFor()
    // The first Backspace removes the curled apostrophe outright, which leaves “Its”. The second
    // follows straight on the change to bold and brings the asterisks back instead of deleting a
    // letter.
    await note.type(`Now "It'{Backspace}s" **new**{Backspace}`)
    expect(await note.ada.textContent()).toBe('Now “Its” **new**')
  })

  it('keeps Tab, whatever it can indent, until Escape lets it go', async () => {
    const note = await open('Plan')
    await note.continueNote()
    // Tab does nothing in the paragraph, on the first list item and on an item that is already one
    // level deep, yet the focus stays, as the letters typed after it show. In the code, 'b' is
    // indented, moved back once, and the second Shift+Tab finds nothing left to remove, so the
    // line ends as 'bc'.
    const keys =
      '{Tab}{Shift+Tab}s{Enter}- {Tab}one{Enter}{Tab}two{Tab}{Shift+Tab}!{Enter}{Enter}```{Enter}a{Enter}{Tab}b{Shift+Tab}{Shift+Tab}c'
    await note.type(keys)
    expect(await note.markdown()).toBe('Plans\n\n- one\n- two!\n\n```\na\nbc\n```')
    // The selection runs over both code lines, so Tab has to indent both rather than replace what
    // is selected.
    await note.type('{Shift+ArrowUp}{Tab}')
    expect(await note.markdown()).toMatch(/\n {4}a\n {4}bc\n/)
    await note.type('{Escape}{Tab}')
    expect(await note.ada.and(note.page.locator(':focus')).count()).toBe(0)
  })

  it('continues at the end after a click below the text, unless the note is read-only', async () => {
    const note = await open('First\n\nLast', { readOnly: true, autoFocusOnEmpty: true })
    // This click lands while the note is read-only, so the 'x' after it must leave no trace in the
    // markdown.
    await note.page.mouse.click(300, 790)
    await note.type('x')
    await note.change({ readOnly: false })
    await note.continueNote()
    // The shortcut must not align the line: the check below finds no text-align in the editor.
    await note.type(' word{Control+Shift+r}')
    expect(await note.markdown()).toBe('First\n\nLast word')
    expect(await note.ada.locator('[style*="text-align"]').count()).toBe(0)
  })

  it('puts the caret into the nearer line after a click between two blocks', async () => {
    const note = await open('Above\n\n- First bullet\n- Second bullet\n\n## Below')
    const boxOf = async (text: string) => (await note.ada.getByText(text).boundingBox())!
    // The number is how far down the gap the click falls. In a gap from y 100 to y 120, 0.2 clicks
    // at 104 and belongs to the upper line, 0.8 clicks at 116 and belongs to the lower.
    for (const [upper, lower, share, word] of [
      ['First bullet', 'Second bullet', 0.2, ' one'],
      ['First bullet', 'Second bullet', 0.8, ' two'],
      ['Above', 'First bullet', 0.2, ' all'],
      ['Second bullet', 'Below', 0.5, '?']
    ] as const) {
      // Measured anew in each round, as the typing before may have moved the lines.
      const [above, below] = [await boxOf(upper), await boxOf(lower)]
      const end = above.y + above.height
      // 400 pixels from the left edge of the block the click is well to the right of the short
      // words, so no letter is hit.
      await note.page.mouse.click(above.x + 400, end + share * (below.y - end))
      await note.type(word)
    }
    expect(await note.markdown()).toBe('Above all\n\n- First bullet one\n- Second bullet two\n\n## Below?')
  })

  it('finds the nearer line also beside a table that is narrower than the note', async () => {
    const note = await open(`One\n\n${TABLE}`)
    // Leaves free room to the right of the table; the clicks go 60 pixels past its edge, where
    // there is no cell under the pointer.
    await note.page.addStyleTag({ content: 'table { width: 300px !important; min-width: 0 !important }' })
    const [line, table] = [(await note.ada.getByText('One').boundingBox())!, (await note.ada.locator('table').boundingBox())!]
    const end = line.y + line.height
    for (const [share, word] of [
      [0.2, ' line'],
      [0.8, ' taken']
    ] as const) {
      await note.page.mouse.click(table.x + table.width + 60, end + share * (table.y - end))
      await note.type(word)
    }
    // The click nearer to the table ends up in the last cell of its first row, the one closest to
    // the pointer.
    expect(await note.markdown()).toMatch(/^One line\n+\| Plan +\| Seats taken \|/)
  })

  it('begins a line after a click right below a table that ends the note', async () => {
    const note = await open(`One\n\n${TABLE}`)
    const { x, y, height } = (await note.ada.locator('table').boundingBox())!
    // Nothing follows the table in this note, so there is no line yet to put the caret into; the
    // click has to create one.
    await note.page.mouse.click(x + 60, y + height + 20)
    await note.type('own')
    expect(await note.markdown()).toMatch(/\|\n+own$/)
  })

  // Each case lists the markdown after every single undo. In the first, one undo takes ', three',
  // the next 'two', the next 'one', and the last finds no text left. Moving the caret, or going
  // from typing to formatting, has to begin a new step even without a pause.
  it.each([
    ['one{Enter}two{ArrowUp}, three{ArrowDown}', ['one\n\ntwo', 'one', '', '']],
    ['one two{Control+Shift+ArrowLeft}{Control+b}', ['one two', '']],
    ['one two{Control+Shift+ArrowLeft}{Delete}', ['one two', '']],
    ['Title{Control+Alt+1}', ['Title', '']]
  ])('undoes one thing at a time, however fast it was done: %s', async (keys, states) => {
    const note = await open('', { autoFocusOnEmpty: true })
    await note.ada.and(note.page.locator(':focus')).waitFor()
    await note.type(keys)
    const undone = []
    for (let step = 0; step < states.length; step++) {
      await note.type('{Control+z}')
      undone.push(await note.markdown())
    }
    expect(undone).toEqual(states)
  })

  // The '!' marks where the caret is after the undo. With '1. ' at the start of the line, the undo
  // takes back the list but not the typed characters, so the mark stands behind them.
  it.each([
    ['{End}{Enter}', 'Three four!'],
    ['{End}{ArrowLeft}{Enter}', 'Three fou!r'],
    ['{End}{Control+Shift+8}', 'Three four!'],
    ['{Home}1. ', '1. !Three four']
  ])('goes on after an undo where the caret was: %s', async (keys, result) => {
    const note = await open('One two\n\nThree four\n\nFive six')
    await note.ada.getByText('Three').click()
    await note.type(`${keys}{Control+z}!`)
    expect(await note.markdown()).toBe(`One two\n\n${result}\n\nFive six`)
  })

  it('brings back what was deleted before its writer has looked at another note', async () => {
    const note = await open('Plan\n\nPrices')
    await note.continueNote()
    await note.type('{Control+a}{Delete}')
    // Going to another note and back must not lose the undo steps, nor the selection stored with
    // them.
    await note.change({ note: 'other' })
    await note.change({ note: 'test' })
    await note.ada.click()
    await note.type('{Control+z}')
    expect(await note.markdown()).toBe('Plan\n\nPrices')
    // What was selected is so again.
    await note.type('x')
    expect(await note.markdown()).toBe('x')
  })

  it('takes what an input method composes, from the first letter of a note on', async () => {
    const note = await open()
    // Compositions are sent over the browser's debugging protocol, since ordinary key presses do
    // not produce them.
    const keyboard = await note.page.context().newCDPSession(note.page)
    // Each step replaces the provisional text of the one before, and insertText settles the last.
    // 'n', 'に', '日本' thus leaves just '日本'. The frames between let the editor deal with each
    // change; at least one step is needed.
    const compose = async (...steps: string[]) => {
      for (const text of steps) {
        await keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
        await note.nextFrame()
      }
      await keyboard.send('Input.insertText', { text: steps.at(-1)! })
      await note.nextFrame()
    }
    await note.continueNote()
    await compose('n', 'に', '日本')
    await note.type('{Enter}')
    await compose('´', 'é')
    await note.type('t{Enter}- ')
    await compose('ｋ', '会', '会議')
    expect([await note.markdown(), await note.ada.innerText()]).toEqual([
      '日本\n\nét\n\n- 会議',
      expect.stringMatching(/^日本\s+ét\s+会議\s*$/)
    ])
    // Lines begun by a composition need ids of their own as well, so the first three must all
    // differ.
    const ids = await note.ada.locator('p').evaluateAll((lines) => lines.map((line) => line.dataset.id))
    expect(new Set(ids.slice(0, 3).filter(Boolean)).size).toBe(3)

    await note.write('[link](https://a.example/)')
    await note.continueNote()
    // One step left puts the caret before the 'k'. Composing there must stay within the link and
    // not split it in two.
    await note.type('{ArrowLeft}')
    await compose('わ', 'わた', '私')
    expect(await note.markdown()).toBe('[lin私k](https://a.example/)')
  })

  it('follows a link to a place in the note, and no link out of it', async () => {
    // The address is made from the heading: lower case, hyphens for the spaces, no colon. In
    // '#gone%' the lone percent sign is no valid escape, so decoding it would throw. Sixty lines
    // keep the heading out of sight at first.
    const note = await open(`[Prices](#part-2-prices) and [nothing](#gone%)\n\n${'Line\n\n'.repeat(60)}## Part 2: Prices`)
    const target = note.ada.getByRole('heading')
    const follow = async (name: string) => {
      const link = note.ada.getByRole('link', { name })
      await link.hover()
      // The popup carries the address as its title. Waiting for this one makes sure that the
      // button does not still belong to the link hovered before.
      await note.page.getByTitle((await link.getAttribute('href'))!).waitFor()
      await note.page.getByRole('button', { name: 'Open link' }).click()
    }
    await follow('nothing')
    expect((await target.boundingBox())!.y).toBeGreaterThan(800)
    await follow('Prices')
    await expect.poll(async () => (await target.boundingBox())!.y).toBeLessThan(800)
    // Following the link also moves the caret, so the mark must land in the heading.
    await note.type('{End}!')
    expect(await target.textContent()).toBe('Part 2: Prices!')

    await note.change({ readOnly: true })
    await note.ada.getByRole('link', { name: 'nothing' }).click()
    await note.ada.getByRole('link', { name: 'Prices' }).click()
    await expect.poll(async () => (await target.boundingBox())!.y).toBeLessThan(800)
    // In a read-only note the links are clicked directly. The page must not take over the '#' in
    // its own address or open another tab.
    expect([note.page.url(), note.page.context().pages().length]).toEqual([expect.not.stringContaining('#'), 1])
  })

  it('typesets formulas, within a line and on their own', async () => {
    const note = await open()
    await note.continueNote()
    // Three dollar signs make a formula of its own and two make one within the line, while the
    // single one in '$5' stays a plain character. The markdown then writes them with two and one.
    await note.type('$$$a_2$$$')
    await note.type('costs $5 and $$x_1$$ more')
    // Polled, because the typesetting is loaded when a formula first needs it.
    await expect.poll(() => note.ada.locator('.katex').count()).toBe(2)
    expect(await note.markdown()).toBe('$$\na_2\n$$\n\ncosts $5 and $x_1$ more')
  })

  it('selects only the cell with select-all, and keeps a dragged column width', async () => {
    const note = await open(TABLE)
    await note.ada.getByText('forty seats').click()
    // The second select-all must not reach beyond the cell either, so '40' replaces 'forty seats'
    // alone. Tab in the last cell adds a row, whose second cell is still empty and reads as a line
    // break.
    await note.type('{Control+a}{Control+a}40{Tab}Later')
    expect(await note.ada.locator('td').allInnerTexts()).toEqual(['Today', '40', 'Later', '\n'])

    const header = (await note.ada.locator('th').first().boundingBox())!
    // Two pixels inside the right border is where the column can be gripped. The pointer moves
    // there in steps so that the editor notices it before the button goes down.
    await note.page.mouse.move(header.x + header.width - 2, header.y + 10, { steps: 2 })
    await note.page.mouse.down()
    await note.page.mouse.move(0, header.y + 10, { steps: 2 })
    await note.page.mouse.up()
    // Dragged all the way to the left edge of the window, the column stops at 35 instead of
    // vanishing.
    expect(JSON.stringify(readNoteContent(await note.stored()))).toContain('"colwidth":[35]')
  })

  it('resizes a centred image by both edges, for everybody', async () => {
    const note = await open(doc({ type: 'image', attrs: { src: PIXEL, 'data-align': 'center' } }), { withBen: true })
    const widthInBen = () => note.ben.locator('.editor-image-container').evaluate((element) => element.clientWidth)

    // A centred image grows on both sides, so it changes by twice the travel: 200 + 2 × 50 is 300.
    // The second drag would give 300 − 2 × 250, which is below zero, and stops at 96.
    for (const [travel, width] of [
      [50, 300],
      [-250, 96]
    ] as const) {
      await note.ada.locator('.editor-image-container').hover()
      const handle = (await note.ada.locator('.editor-image-handle-right').boundingBox())!
      await note.page.mouse.move(handle.x + 3, handle.y + 10)
      await note.page.mouse.down()
      await note.page.mouse.move(handle.x + 3 + travel, handle.y + 10, { steps: 3 })
      await note.page.mouse.up()
      await expect.poll(widthInBen).toBe(width)
    }
  })

  it('shows citations, with their sources where there are any', async () => {
    const note = await open('Budget [1] is open [3]')
    expect(await note.ada.locator('.citation-ref-trigger').allTextContents()).toEqual(['[1]', '[3]'])
    // A title is there just for the reference that has a source; [3] has none but is still shown.
    expect(await note.ada.locator('[title]').allTextContents()).toEqual(['[1]'])
    await note.change({ showCitations: false })
    // Hidden references leave the spaces around them, hence two in a row.
    expect(await note.ada.textContent()).toBe('Budget  is open ')

    await note.change({ showCitations: true })
    await note.continueNote()
    // One Backspace removes the whole reference, though it shows three characters.
    await note.type('{Backspace}')
    expect(await note.markdown()).toBe('Budget [1] is open')
  })

  it('opens the sources of a reference on Enter, and writes beside it', async () => {
    const note = await open('Budget [1] is open')
    await note.ada.getByText('Budget').click({ position: { x: 2, y: 10 } })
    // Seven steps pass 'Budget ' and the eighth selects the reference itself, so that Enter opens
    // its sources instead of breaking the line.
    await note.type(`{Home}${'{ArrowRight}'.repeat('Budget '.length + 1)}{Enter}`)
    await note.ada.locator('q').waitFor()
    // With the reference selected, plain typing would replace it; the '!' has to go behind it.
    await note.type('!')
    await note.ada.locator('q').waitFor({ state: 'detached' })
    // An accent comes with a composition, which replaces what is selected.
    await note.type('{ArrowLeft}{ArrowLeft}')
    const keyboard = await note.page.context().newCDPSession(note.page)
    // The key press comes ahead of the composition, as with a real accent key. The two steps left
    // have selected the reference again, and 'é' must land between it and the '!'.
    await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Dead' })
    await keyboard.send('Input.imeSetComposition', { text: '´', selectionStart: 1, selectionEnd: 1 })
    await keyboard.send('Input.insertText', { text: 'é' })
    await expect.poll(() => note.markdown()).toBe('Budget [1]é! is open')
  })

  it('goes to the block that the address names', async () => {
    const note = await open(Array.from({ length: 80 }, (_, index) => `Line ${index}`).join('\n\n'))
    const target = note.ada.getByText('Line 60')
    // The block's own id serves as the hash, so it has to be read from the page first.
    await note.page.evaluate((id) => (location.hash = id!), await target.getAttribute('data-id'))
    await expect.poll(async () => (await target.boundingBox())!.y).toBeLessThan(500)
    expect(await target.getAttribute('class')).toContain('ProseMirror-selectednode')
  })
})

describe('the keyboard outside the note', () => {
  it('undoes nothing in it', async () => {
    const note = await open()
    await note.continueNote()
    await note.type('First line{Enter}Second line{Enter}Third line')
    const outside = note.page.getByRole('button', { name: 'Open the sample note' })
    await outside.focus()
    // Two presses, while undoing a single line further down proves that neither of them was kept
    // for later.
    await note.type('{Control+z}{Control+z}')
    expect(await note.markdown()).toBe('First line\n\nSecond line\n\nThird line')
    await note.ada.focus()
    await note.type('{Control+z}')
    expect(await note.markdown()).toBe('First line\n\nSecond line')
  })

  it('comes back to where it was, however busy the page is', async () => {
    const note = await open('First\n\nSecond\n\nThird')
    await note.ada.getByText('Second').click()
    await note.type('{End}')
    // The loop blocks the page for 300 ms right after the focus returns, so anything the editor
    // puts off until later is late. The '!' must still go where the caret was.
    await note.ada.evaluate((editor) => {
      editor.blur()
      editor.focus()
      const end = performance.now() + 300
      while (performance.now() < end);
    })
    await note.type('!')
    expect(await note.markdown()).toBe('First\n\nSecond!\n\nThird')
  })
})

describe('pasting', () => {
  it('keeps every kind of node through a cut and a paste', async () => {
    // The values are picked to be easily lost on the clipboard: a zero, a '<' in a formula,
    // umlauts and an emoji inside HTML, and nodes without any text.
    const content = doc(
      {
        type: 'paragraph',
        content: [
          { type: 'text', text: 'a' },
          { type: 'citationRef', attrs: { citationNumber: 7 } },
          { type: 'emoji', attrs: { name: 'tada' } },
          { type: 'inlineMath', attrs: { latex: 'x<1' } }
        ]
      },
      { type: 'meetingBlock', attrs: { meetingId: 'm1', clipStart: 0 } },
      { type: 'htmlBlock', attrs: { html: '<b>Grüße 🎉</b>', height: 200 } },
      { type: 'imageUpload' },
      { type: 'horizontalRule' },
      { type: 'image', attrs: { src: 'https://example.com/a.png', alt: 'A', width: 120, 'data-align': 'right' } },
      { type: 'blockMath', attrs: { latex: 'y' } },
      { type: 'paragraph', content: [{ type: 'text', text: 'z' }] }
    )
    const note = await open(content)
    // Ids are left out of the comparison, as pasted blocks may get new ones.
    const withoutIds = async () =>
      JSON.parse(JSON.stringify(readNoteContent(await note.stored()), (key, value) => (key === 'id' ? undefined : value)))
    const before = await withoutIds()

    await note.continueNote()
    await note.type('{Control+a}{Control+x}')
    // Shows that the cut really emptied the note; otherwise the content could match without any
    // paste.
    expect(await note.markdown()).toBe('')
    await note.type('{Control+v}')
    expect(await withoutIds()).toEqual(before)
  })

  it('keeps the colours of a note, and no others', async () => {
    const colored = (text: string, color: string) => ({ type: 'text', text, marks: [{ type: 'textStyle', attrs: { color } }] })
    // The first colour is a variable of the editor's palette, the second a free value. The note
    // may hold both, but the trip through the clipboard keeps just the first.
    const note = await open(doc({ type: 'paragraph', content: [colored('red', 'var(--tt-color-text-red)'), colored('white', '#fff')] }))
    await note.continueNote()
    await note.type('{Control+a}{Control+x}{Control+v} too')
    expect(await note.ada.locator('[style*="color"]').allTextContents()).toEqual(['red'])
  })

  it('takes lists and tables from other programs, and no script', async () => {
    const note = await open()
    await note.continueNote()
    // The cell keeps its background, while the script disappears and the link with a script
    // address is reduced to its text, 'Go'.
    await note.paste(
      '<h2>Plan</h2><ol><li><b>One</b></li></ol><script>alert(1)</script><table><tr><td style="background-color: red">A</td></tr></table><p><a href="javascript:alert(1)">Go</a></p>'
    )
    expect(await note.markdown()).toMatch(/^## Plan\n\n1\. \*\*One\*\*\s+\|.*\| A +\|\s+Go$/s)
    expect(await note.ada.locator('td').evaluate((cell) => cell.style.backgroundColor)).toBe('red')
  })
})

describe('a picture from elsewhere', () => {
  const told = ({ page }: EditorPage) => page.getByText('Pictures cannot be kept here')
  const picture = (name: string) => `<img src="https://example.com/${name}.png" alt="${name}">`

  it('stays between the words around it, and what is typed next stands below', async () => {
    const note = await open('Before after')
    await note.ada.getByText('Before after').click()
    // Five steps back from the end put the caret right before 'after'.
    await note.type(`{End}${'{ArrowLeft}'.repeat(5)}`)
    await note.paste(`<p>See <a href="https://shop.example/">our ${picture('plan')} offer</a> now</p>`)
    // The picture is a block, so it divides both the paragraph and the link around it; each half
    // of the link keeps the address.
    const inText = 'Before See [our](https://shop.example/)\n\n![plan](https://example.com/plan.png)\n\n'
    expect(await note.markdown()).toBe(`${inText}[offer](https://shop.example/) nowafter`)

    await note.type('{Control+a}')
    await note.paste(
      `<ul><li>${picture('one')} first</li><li><p>${picture('two')}</p></li></ul><table><tr><td>Seats ${picture('three')}</td></tr></table><h2>${picture('four')} Next</h2><p>${picture('five')}</p>`
    )
    await note.type('More')
    const blocks = await note.ada
      .locator('p, h2, .editor-image-img')
      .evaluateAll((parts) =>
        parts.map((part) => `${part.closest('li, td')?.nodeName ?? ''} ${part.getAttribute('alt') ?? part.textContent}`.trim())
      )
    expect(blocks).toEqual(['LI', 'LI one', 'LI first', 'LI', 'LI two', 'TD Seats', 'TD three', 'four', 'Next', 'five', 'More'])
    expect(await told(note).count()).toBe(0)
  })

  it('can be handled like any other, by a colleague too', async () => {
    const note = await open('Top\n\nEnd', { withBen: true })
    const chart = '<svg xmlns="http://www.w3.org/2000/svg" width="400" height="200"><rect width="400" height="200" fill="teal"/></svg>'
    // Answers the picture's request within the test, so its size is known: 400 by 200. The header
    // lets scripts of the page read the data as well.
    await note.page.route('https://example.com/*', (route) =>
      route.fulfill({ contentType: 'image/svg+xml', headers: { 'access-control-allow-origin': '*' }, body: chart })
    )
    await note.ada.getByText('Top').click()
    await note.type('{End}{Enter}')
    await note.paste(picture('chart'))
    await note.type('Below')
    const [image, bens] = [note.ada, note.ben].map((editor) => editor.locator('.editor-image-img')) as [Locator, Locator]
    const width = async () => (await bens.boundingBox())?.width
    await expect.poll(width).toBe(400)

    await image.hover({ force: true })
    const { x, y } = (await note.ada.locator('.editor-image-handle-right').boundingBox())!
    // The drag runs from x + 2 to x − 98, which is 100 to the left. This image is not centred, so
    // it shrinks by that amount once, to 300.
    await note.page.mouse.move(x + 2, y + 5)
    await note.page.mouse.down()
    await note.page.mouse.move(x - 98, y + 5, { steps: 4 })
    await note.page.mouse.up()
    await expect.poll(width).toBe(300)
    await note.ada.locator('.editor-image-content').click()
    await note.page.getByRole('button', { name: 'Image align right' }).click()
    await note.ben.locator('[data-align="right"]').waitFor()
    // The wait starts before the click, since a download that begins earlier would be missed.
    const download = note.page.waitForEvent('download')
    await note.page.getByRole('button', { name: 'Download image' }).click()
    expect((await download).suggestedFilename()).toBe('chart.png')

    // The image is still selected from the click, so the cut takes it whole. Its width and
    // alignment have to come back with the paste.
    await note.type('{Control+x}')
    await bens.waitFor({ state: 'detached' })
    await note.ada.getByText('End').click()
    await note.type('{End}{Control+v}Last')
    expect(await note.markdown()).toBe('Top\n\nBelow\n\nEnd\n\n![chart](https://example.com/chart.png)\n\nLast')
    expect([await width(), await note.ben.locator('[data-align="right"]').count()]).toEqual([300, 1])

    // Leaving and coming back reads the width from the note again instead of from the running
    // editor.
    await note.change({ note: 'other' })
    await note.change({ note: 'test' })
    await expect.poll(width).toBe(300)
    await note.continueNote()
    // Eight undos have to lead back to the note as it was opened and no further.
    await note.type('{Control+z}'.repeat(8))
    expect(await note.markdown()).toBe('Top\n\nEnd')
  })

  it('leaves the caret in sight however late it comes, and nobody is brought back who has scrolled away', async () => {
    const note = await open('Top')
    // Holds back the answer to each picture's request under its path, so that the test decides
    // when a picture arrives.
    const waiting = new Map<string, () => Promise<void>>()
    const chart = '<svg xmlns="http://www.w3.org/2000/svg" width="400" height="600"/>'
    await note.page.route('https://example.com/*', (route) => {
      waiting.set(new URL(route.request().url()).pathname, () => route.fulfill({ contentType: 'image/svg+xml', body: chart }))
    })
    const arrives = async (name: string) => {
      // The request has to be there before it can be answered. After that the height of 600 shows
      // that the picture is loaded, and one more frame leaves time for scrolling.
      await expect.poll(() => waiting.has(`/${name}.png`)).toBe(true)
      await waiting.get(`/${name}.png`)!()
      await expect.poll(async () => (await note.ada.getByAltText(name).boundingBox())?.height).toBe(600)
      await note.nextFrame()
    }
    const last = note.ada.locator('p').last()
    // Looks at the lower edge, because pictures that load above push the line down out of the
    // window.
    const isInSight = () => last.evaluate((line) => line.getBoundingClientRect().bottom < innerHeight)

    await note.continueNote()
    await note.paste(picture('one') + picture('two') + picture('three'))
    await arrives('one')
    expect(await isInSight()).toBe(true)
    await note.type('More')
    await arrives('two')
    expect([await last.textContent(), await isInSight()]).toEqual(['More', true])
    // Scrolling up by hand ends the following: the third picture must not pull the view back down
    // to the caret.
    await note.page.mouse.wheel(0, -900)
    await expect.poll(isInSight).toBe(false)
    await arrives('three')
    expect(await isInSight()).toBe(false)
  })

  it('takes the place of its lines in a mail, and stays whole when nobody described it', async () => {
    const note = await open('Top\n\nEnd')
    await note.ada.getByText('Top').click()
    await note.type('{End}')
    // The breaks around the picture vanish, as it is a block anyway and they would leave empty
    // lines. The spaces at the start of the preformatted text must survive.
    await note.paste(`<div>Hello<br>${picture('plan')}<br>\nBye</div><pre>  ls</pre>`)
    expect(await note.markdown()).toBe('TopHello\n\n![plan](https://example.com/plan.png)\n\nBye\n\n```\n  ls\n```\n\nEnd')
    await note.type('{Control+a}')
    const bare = '<img src="https://example.com/x.png" alt="">'
    // Without a description, the picture that stands alone stays a picture, while the one inside
    // the link gives way to the words beside it.
    await note.paste(`<article>${bare}<p>Our office</p></article><a href="https://shop.example/">${bare}the cart</a>`)
    await note.type('. Bye')
    expect(await note.markdown()).toBe('![](https://example.com/x.png)\n\nOur office\n\n[the cart](https://shop.example/). Bye')
  })

  it('has its link or its description where the note may not load it, and the user is told', async () => {
    const note = await open()
    await note.continueNote()
    // A plain http address may not be loaded here, so a link to the picture stands in for it, with
    // the description as its text.
    await note.paste('<img src="http://example.com/plan.png" alt="The plan">')
    await told(note).waitFor()
    await note.type('{Enter}')
    // Inside a link the description takes over that link's address. The second picture has no web
    // address to link to, so its description remains as plain text.
    await note.paste(
      `Look <a href="https://example.com/"><img src="http://example.com/b.png" alt="here"></a> (<img src="${PIXEL}" alt="at it">)`
    )
    expect(await note.markdown()).toBe('[The plan](http://example.com/plan.png)\n\nLook [here](https://example.com/) (at it)')
  })

  it('leaves the words beside it readable, and a link its own address', async () => {
    const note = await open()
    await note.continueNote()
    // An undescribed picture beside words and one of a single pixel carry nothing to read, so they
    // go without a message.
    await note.paste(
      `<ul><li><img src="https://example.com/check.png" alt="">Forty seats</li></ul><p>Yours, Dana<img src="https://example.com/t?id=1" width="1" height="1"></p>`
    )
    expect([await note.markdown(), await told(note).count()]).toEqual(['- Forty seats\n\nYours, Dana', 0])
    await note.type('{Control+a}')
    // Three cases without a description. A link with nothing else in it gets the word 'Picture'
    // and keeps its own address; a link with words needs no addition; a picture outside a link
    // gets one to its own address.
    await note.paste(
      `<a href="https://shop.example/"><img src="http://example.com/logo.png" alt=""></a> and <a href="https://shop.example/"><img src="http://example.com/cart.png">the cart</a>, <img src="http://example.com/x.png">`
    )
    await note.type('. Bye')
    expect(await note.markdown()).toBe(
      '[Picture](https://shop.example/) and [the cart](https://shop.example/), [Picture](http://example.com/x.png). Bye'
    )
    await told(note).waitFor()
  })

  it('is told of when it has neither, but not for an emoji', async () => {
    const note = await open()
    await note.continueNote()
    // An emoji sent as a picture is replaced by its description, either the character or its short
    // name, so nothing is lost and no message appears.
    await note.paste('Done <img src="https://example.com/1f389.png" alt="🎉"> <img src="https://example.com/up.png" alt=":+1:">')
    expect([await note.markdown(), await told(note).count()]).toEqual(['Done 🎉 :+1:', 0])
    await note.page.evaluate(async () => {
      const canvas = new OffscreenCanvas(9, 9)
      // Nothing is drawn; the context is requested so that the canvas can be turned into a PNG. A
      // bare PNG has neither address nor description, so the message is all that is left of it.
      canvas.getContext('2d')
      await navigator.clipboard.write([new ClipboardItem({ 'image/png': await canvas.convertToBlob() })])
    })
    await note.type('{Control+v}')
    await told(note).waitFor()
    expect(await note.markdown()).toBe('Done 🎉 :+1:')
  })
})

describe('what others put into a note', () => {
  it('brings no styles of its own, and stays stored as it came', async () => {
    // Begins like a colour but goes on with further declarations. Copied unchecked into a style
    // attribute, it would lay the text over the whole window and load a picture.
    const cover = 'red;position:fixed;inset:0;background:url(https://evil.test/a)'
    const marks = [
      { type: 'textStyle', attrs: { color: cover } },
      { type: 'highlight', attrs: { color: cover } }
    ]
    const paragraph = { type: 'paragraph', attrs: { textAlign: `left;color:${cover}` }, content: [{ type: 'text', text: 'Hello', marks }] }
    const cell = { type: 'tableCell', attrs: { backgroundColor: cover }, content: [paragraph] }
    const note = await open(doc({ type: 'table', content: [{ type: 'tableRow', content: [cell] }] }))

    await note.ada.getByText('Hello').click()
    await note.type('{End}!')
    expect(await note.ada.innerHTML()).not.toContain('fixed')
    // Five pieces mean four occurrences: text colour, highlight, alignment and cell background.
    // Typing in the cell must not have changed the stored values, even though none of them is
    // shown.
    expect(JSON.stringify(readNoteContent(await note.stored())).split(cover)).toHaveLength(5)
  })

  it('loads pictures only from the web or from the note itself', async () => {
    const sources = ['file://host/share/x.png', '\\\\host\\share\\x.png', '//host/x.png', 'https://example.com/a.png', PIXEL]
    // Starts on another note, so that the console is being listened to before the pictures are
    // first shown.
    const note = await open('', { note: 'other' })
    const complaints: string[] = []
    note.page.on('console', (message) => complaints.push(message.text()))
    await note.write(doc(...sources.map((src) => ({ type: 'image', attrs: { src } })), { type: 'paragraph' }))
    await note.change({ note: 'test' })
    const shown = await note.ada.locator('img[src]').evaluateAll((images) => images.map((image) => image.getAttribute('src')))
    expect(shown).toEqual(sources.slice(3))

    await note.continueNote()
    await note.type('{Control+a}{Control+x}')
    expect(await note.markdown()).toBe('')
    await note.type('{Control+v}')
    // A picture that may not be loaded still keeps its address through cut and paste.
    expect(await note.markdown()).toContain(sources[0])

    // A note of another schema gets an editor of its own, so this is also a closing and an opening.
    await note.edit((ydoc) => ydoc.getXmlFragment(NOTE_FRAGMENT).push([new XmlElement('variable')]))
    await note.page.getByRole('alert').waitFor()
    await note.change({ note: 'other' })
    // 'host' occurs in the three refused addresses and not in the two accepted ones, so a match
    // here would mean that the page had tried to load one of them.
    expect([...note.requests, ...complaints].filter((text) => text.includes('host'))).toEqual([])
  })
})
