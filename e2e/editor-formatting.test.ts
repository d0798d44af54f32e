/*
 * Formats text, links and pictures in an open note and checks the result in the page or in its
 * Markdown. Text is selected by keys, which brings up a toolbar; links have a card that opens
 * under the pointer, and a selected picture brings buttons of its own. Where Ben's editor of the
 * same note is open, it shows what arrives from Ada's and whose keys go where. Every test opens
 * its own note, so none needs another to have run.
 */
import { describe, expect, it } from 'vitest'
import type { EditorPage } from './support/editor-page.ts'
import { setUpEditorTests } from './support/editor-tests.ts'

const open = setUpEditorTests()

const button = ({ page }: EditorPage, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const field = ({ page }: EditorPage, name: string) => page.getByRole('textbox', { name, exact: true })
const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })

/** Selects the first characters of the line that holds a text. */
async function selectStartOf(note: EditorPage, text: string, length: number): Promise<void> {
  await note.ada.getByText(text).click()
  await note.type(`{Home}${'{Shift+ArrowRight}'.repeat(length)}`)
  await note.page.getByRole('toolbar').waitFor()
}

describe('formatting', () => {
  it('colours text by pointer and by keys, and turns it into another block', async () => {
    const note = await open('Top\n\n- one\n- two words')
    await selectStartOf(note, 'two words', 3)
    await button(note, 'Text color').click()
    await button(note, 'Red text text color').click()
    await note.ada.locator('span[style*="--tt-color-text-red"]', { hasText: /^two$/ }).waitFor()
    await note.page.getByRole('menu').waitFor({ state: 'detached' })

    await button(note, 'Text color').click()
    await button(note, 'Recent text color').waitFor()
    // End goes to the last entry, which is a highlight and not a text colour, hence the `mark`.
    await note.type('{End}{Enter}')
    await note.ada.locator('mark', { hasText: /^two$/ }).waitFor()
    await note.page.getByRole('menu').waitFor({ state: 'detached' })

    await button(note, 'Text color').click()
    await note.type('{Escape}')
    await button(note, 'Turn into (current: Bulleted list)').click()
    await note.page.getByRole('menuitem', { name: 'Heading 2' }).click()
    await note.ada.and(note.page.locator(':focus')).waitFor()
    // Replaces nothing: the selection of 'two' has become a caret at the end of the block.
    await note.type('!')
    expect(await note.markdown()).toMatch(/- one\n\n## .*two.* words!/)
  })
})

describe('links', () => {
  it('keeps the form and the text while a colleague writes, and says when an address is refused', async () => {
    const note = await open('Top\n\nour **plan** works', { withBen: true })
    // Nine characters: 'our plan ' with the blank behind it.
    await selectStartOf(note, 'works', 9)
    await button(note, 'Link').click()
    await note.type('crm.example.com:8443{Enter}')
    await note.page.getByRole('alert').getByText('isn’t accepted').waitFor()

    await field(note, 'URL').fill('example.com')
    // This Enter only confirms a word of an input method.
    const keyboard = await note.page.context().newCDPSession(note.page)
    await keyboard.send('Input.imeSetComposition', { text: '/', selectionStart: 1, selectionEnd: 1 })
    // Key code 229 marks a key that an input method is handling; taken for a plain Enter, it would
    // send the form before the address is complete.
    await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 })
    await keyboard.send('Input.insertText', { text: '/' })
    await note.write('Top, and more\n\nour **plan** works')
    await note.ada.getByText('and more').waitFor()
    // Goes on behind the slash, which shows that the write from outside has taken neither the form
    // nor its focus.
    await note.type('plan{Enter}')
    await note.ben.getByRole('link').waitFor()
    // Bold text splits the link into pieces, and the label of Ada's caret may be among them;
    // joined and without the label they must read 'our plan '.
    expect(
      await note.ben
        .locator('a[href="https://example.com/plan"]')
        .allTextContents()
        .then((pieces) => pieces.join('').replace('Ada', ''))
    ).toMatch(/^our plan \W*$/)
    expect(await note.ada.locator('a strong').textContent()).toBe('plan')
  })

  it('leaves the blank behind a word that gets another title', async () => {
    const note = await open('Top\n\nprices are here')
    await selectStartOf(note, 'prices are here', 7)
    await button(note, 'Link').click()
    // Seven characters are selected, 'prices' and the blank. The title replaces the word, and the
    // blank must stay, or the text would read 'costsare here'.
    await note.type('example.com{Tab}costs{Enter}')
    await expect.poll(() => note.ada.innerText()).toContain('costs are here')
  })

  it('edits and deletes the whole of a hovered link, unless it has changed or the note is read-only', async () => {
    const note = await open('[foo **bar**](https://a.test/) and [other](https://c.test/)')
    async function edit(name: string) {
      // Takes the pointer off the links, so that the hover is a new one.
      await note.page.mouse.move(600, 600)
      await note.ada.getByRole('link', { name }).hover()
      await button(note, 'Edit link').click()
    }

    await edit('foo bar')
    await field(note, 'URL').fill('b.test')
    await note.type('{Enter}')
    expect(await note.ada.locator('a[href="https://b.test/"]').innerHTML()).toBe('foo <strong>bar</strong>')
    await edit('foo bar')
    await button(note, 'Delete link').click()
    expect(await note.markdown()).toBe('foo **bar** and [other](https://c.test/)')

    await edit('other')
    // Changes the text and address of the link while its card is open; the card must then refuse
    // to delete what it no longer matches.
    await note.write('foo **bar** and [another](https://d.test/)')
    await button(note, 'Delete link').click()
    await note.page.getByRole('alert').getByText('changed this link').waitFor()
    await note.type('{Escape}')

    await note.change({ readOnly: true })
    await note.ada.getByRole('link').hover()
    await button(note, 'Open link in new tab').waitFor()
    expect(await button(note, 'Edit link').count()).toBe(0)
  })

  it('shows no card over the next line while an address is typed under the pointer', async () => {
    const note = await open('Top\n\nEnd')
    const line = note.ada.getByText('Top')
    // Leaves the pointer to the right of 'Top', where the address typed next will run under it.
    await line.click({ position: { x: 60, y: 8 } })
    await note.type(' https://acme.test/offer and more')
    await note.ada.getByRole('link').waitFor()
    // That something does not appear can't be awaited, so half a second is given for a card to
    // show.
    await note.page.waitForTimeout(500)
    expect(await button(note, 'Edit link').count()).toBe(0)
    await line.hover({ position: { x: 70, y: 8 } })
    await button(note, 'Edit link').waitFor()
  })

  it('shows the card of a link that is scrolled to below the pointer, and of one over which the pointer still moves', async () => {
    const note = await open(`${'Line\n\n'.repeat(60)}[a long offer](https://a.test/)\n\n${'Line\n\n'.repeat(60)}`)
    const link = note.ada.getByRole('link')
    await link.scrollIntoViewIfNeeded()
    const { x, y } = (await link.boundingBox())!
    // The pointer stands 192 above the link; scrolling by 200 brings the link's top 8 above the
    // pointer, so the pointer is on it without having moved.
    await note.page.mouse.move(x + 10, y - 192)
    await note.page.mouse.wheel(0, 200)
    await button(note, 'Edit link').waitFor()

    await note.page.mouse.move(600, 600)
    await button(note, 'Edit link').waitFor({ state: 'detached' })
    const box = (await link.boundingBox())!
    // Twenty steps of 3 pixels, 50 milliseconds apart: for a second the pointer does not rest, and
    // the card must come all the same.
    for (let step = 0; step < 20; step++) {
      await note.page.mouse.move(box.x + 5 + step * 3, box.y + 8)
      await note.page.waitForTimeout(50)
    }
    expect(await button(note, 'Edit link').count()).toBe(1)
  })

  it('leaves a long note where it is when a link far from the caret is changed', async () => {
    const note = await open(`${'Line\n\n'.repeat(60)}[offer](https://a.test/)`)
    const link = note.ada.getByRole('link')
    await link.hover()
    const { y } = (await link.boundingBox())!
    await button(note, 'Edit link').click()
    await note.type('{Control+a}b.test{Enter}')
    await note.ada.and(note.page.locator(':focus')).waitFor()
    await note.nextFrame()
    // A precision of -1 allows a difference of less than 5 pixels.
    expect((await link.boundingBox())!.y).toBeCloseTo(y, -1)
  })
})

describe('pictures', () => {
  const src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>'

  it('aligns, downloads and deletes one, but not by a key that is meant for another editor', async () => {
    const image = { type: 'image', attrs: { src, alt: 'chart.exe' } }
    const note = await open({ type: 'doc', content: [paragraph('Top'), image, paragraph('End')] }, { withBen: true })
    await note.ada.locator('.editor-image-content').click()
    await button(note, 'Image align center').click()
    await note.ben.locator('[data-align="center"]').waitFor()
    await note.type('{Alt+Shift+R}')
    await note.ben.locator('[data-align="right"]').waitFor()

    const download = note.page.waitForEvent('download')
    await button(note, 'Download image').click()
    // The name comes from the alternative text, and the ending is that of the picture's type,
    // added behind the '.exe'.
    expect((await download).suggestedFilename()).toBe('chart.exe.svg')

    await note.ben.focus()
    // The picture is still selected in Ada's editor. Backspace must take just Ben's '!', which
    // leaves 'Tops' and the picture.
    await note.type('{Control+Home}{End}s!{Backspace}')
    expect([await note.ada.getByText('Tops').count(), await note.ada.locator('.editor-image').count()]).toEqual([1, 1])

    await note.ada.locator('.editor-image-content').click()
    await button(note, 'Delete').waitFor()
    await note.ada.evaluate((editor) => (editor.style.display = 'none'))
    await button(note, 'Delete').waitFor({ state: 'detached' })
    // Both editors have this class; the first one is Ada's.
    await note.page
      .locator('.note-canvas-editor')
      .first()
      .evaluate((editor) => (editor.style.display = ''))

    await note.ada.getByText('End').click()
    await note.ada.locator('.editor-image-content').click()
    await button(note, 'Delete').click()
    expect(await note.markdown()).toBe('Tops\n\nEnd')
  })

  it('selects one at the first click, also at the top of a note that has no focus', async () => {
    const note = await open({ type: 'doc', content: [{ type: 'image', attrs: { src } }, paragraph('End')] })
    // No click on the text comes before, so this one has to bring both focus and selection.
    await note.ada.locator('.editor-image-content').click()
    expect(await button(note, 'Download image').isEnabled()).toBe(true)
  })

  it('says why a file was not uploaded, and leaves the block', async () => {
    const note = await open({ type: 'doc', content: [{ type: 'imageUpload' }, paragraph('End')] })
    async function pick(name: string, mimeType: string) {
      const picker = note.page.waitForEvent('filechooser')
      await note.ada.getByText('Click to upload').click()
      await (await picker).setFiles({ name, mimeType, buffer: Buffer.from('x') })
    }

    await note.ada.getByText('Maximum 3 files, 5MB each.').waitFor()
    await pick('terms.pdf', 'application/pdf')
    await note.ada.getByText('File type not accepted (terms.pdf)').waitFor()
    // The type is accepted here, so the message is about uploading itself.
    await pick('chart.png', 'image/png')
    await note.ada.getByText('Pictures can’t be uploaded to notes yet.').waitFor()
    // The omitted upload still stands in the Markdown, so the block was not removed by the
    // refusals.
    expect(await note.markdown()).toContain('Image upload omitted')
  })
})
