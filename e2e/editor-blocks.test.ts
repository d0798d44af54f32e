/*
 * Works on whole blocks of a note through two controls: the toolbar at the bottom of a window
 * narrower than 480 pixels, and the handle beside the block under the pointer. `open` gives a note
 * in Ada's editor, with Ben's editor of the same note on request, and `note.write` changes the
 * text from outside while she works. After a menu closes, the tests wait in `backInText` before
 * they go on, since keys could otherwise go to the menu. Results are read from the page or from
 * the note's Markdown.
 */
import { describe, expect, it } from 'vitest'
import type { EditorPage } from './support/editor-page.ts'
import { setUpEditorTests } from './support/editor-tests.ts'

const open = setUpEditorTests()

const button = ({ page }: EditorPage, name: string) => page.getByRole('button', { name, exact: true })
/**
 * The same kind of entry has the role `menuitem` in some menus and `option` in others, so either
 * is accepted.
 */
const entry = ({ page }: EditorPage, name: string) =>
  page.getByRole('menuitem', { name, exact: true }).or(page.getByRole('option', { name, exact: true }))

async function backInText(note: EditorPage): Promise<void> {
  await note.page.locator('.editor-menu-content, .editor-dropdown-menu').first().waitFor({ state: 'detached' })
  await note.ada.and(note.page.locator(':focus')).waitFor()
}

describe('the toolbar of a narrow window', () => {
  it('formats, links, moves and copies, and keeps to its own editor', async () => {
    const note = await open('First\n\nour **plan** works')
    const { page } = note
    const toolbar = page.locator('.editor-bottom-toolbar')
    // The largest width with a toolbar; at 480, tried at the end, it goes.
    await page.setViewportSize({ width: 479, height: 600 })
    await note.write('First line\n\nour **plan** works')
    await note.ada.getByText('First line').waitFor()
    // Text from outside has arrived, but nobody has put the caret in the editor, so no toolbar may
    // show.
    expect(await toolbar.count()).toBe(0)

    await note.ada.getByText('works').click()
    await note.type(`{Home}${'{Shift+ArrowRight}'.repeat(3)}`)
    // The lower edge must meet that of the window, which is 600 high. Without a toolbar the box is
    // null and the poll goes on.
    await expect.poll(async () => toolbar.boundingBox().then((box) => box && box.y + box.height)).toBe(600)
    await button(note, 'Highlight text').click()
    await button(note, 'Green background highlight color').click()
    await button(note, 'Back').click()
    await button(note, 'Link').click()
    await page.getByRole('textbox', { name: 'URL' }).fill('example.com')
    await note.type('{Enter}')
    // The typed `example.com` has become a full address, and link and highlight cover the same
    // three letters.
    await note.ada.locator('a[href="https://example.com/"] mark', { hasText: /^our$/ }).waitFor()

    await button(note, 'Move Up').click()
    expect([await note.ada.locator('p').first().textContent(), await button(note, 'Move Up').isDisabled()]).toEqual([
      'our plan works',
      true
    ])

    await button(note, 'Block options').click()
    await entry(note, 'Copy to clipboard').click()
    await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('our plan works')
    expect(await page.evaluate(async () => (await (await navigator.clipboard.read())[0]!.getType('text/html')).text())).toContain(
      '<strong>plan'
    )
    await backInText(note)

    await button(note, 'Block options').click()
    await entry(note, 'Copy anchor link').click()
    const id = await note.ada.locator('p').first().getAttribute('data-id')
    await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe(`${page.url()}&source=copy_link#${id}`)
    await backInText(note)

    await page.evaluate(() => history.replaceState(null, '', '#/meetings'))
    await button(note, 'Block options').click()
    await entry(note, 'Color').click()
    expect(await entry(note, 'Copy anchor link').count()).toBe(0)
    await entry(note, 'Red text').click()
    // Just 'our' was selected, so red on 'works' shows that the menu colours the whole block.
    await note.ada.locator('span[style*="--tt-color-text-red"]', { hasText: 'works' }).waitFor()
    await backInText(note)

    await button(note, 'Block options').click()
    await entry(note, 'Turn into').click()
    await entry(note, 'Heading 2').click()
    await note.ada.locator('h2', { hasText: 'our plan works' }).waitFor()
    await backInText(note)
    await button(note, 'Align center').click()
    await note.ada.locator('h2[style*="center"]').waitFor()
    await button(note, 'Add image').click()
    await note.ada.getByText('Click to upload').waitFor()
    await note.ada.getByText('First line').click()
    await button(note, 'Insert block').click()
    await entry(note, 'Heading 1').waitFor()
    // Closes the menu and selects one character, the selection the hidden editor keeps.
    await note.type('{Escape}{Shift+ArrowLeft}')

    // A hidden editor keeps its selection, and must not keep its toolbar.
    await note.ada.evaluate((editor) => (editor.style.display = 'none'))
    await toolbar.waitFor({ state: 'detached' })
    await page.locator('.note-canvas-editor').evaluate((editor) => (editor.style.display = ''))
    // Leaves the link form open while the toolbar goes; when it comes back, its main buttons must
    // be there.
    await button(note, 'Link').click()
    await page.setViewportSize({ width: 480, height: 600 })
    await toolbar.waitFor({ state: 'detached' })
    await page.setViewportSize({ width: 479, height: 600 })
    await button(note, 'Block options').waitFor()
  })

  it('takes a colleague’s caret along with a moved block', async () => {
    const note = await open('One\n\nTwo\n\nThree', { withBen: true })
    await note.page.setViewportSize({ width: 479, height: 600 })
    await note.ben.getByText('Two').click()
    await note.type('{End}!')
    await note.ada.getByText('Two').click()
    // Both editors have had the caret, so two toolbars can overlap for a moment, and a button name
    // would then match twice.
    await note.page.locator('.editor-bottom-toolbar').nth(1).waitFor({ state: 'detached' })
    await button(note, 'Move Down').click()
    await note.nextFrame()
    // Focus without a click, so the caret stays where the move has put it: behind the '!', which
    // gives 'Two!?'.
    await note.ben.focus()
    await note.type('?')
    expect(await note.markdown()).toBe('One\n\nThree\n\nTwo!?')
  })
})

describe('the handle of a block', () => {
  const grip = ({ page }: EditorPage) => page.getByRole('region', { name: 'Ada' }).getByRole('button', { name: 'Click for options' })

  async function hover(note: EditorPage, text: string): Promise<void> {
    const block = note.ada.getByText(text).first()
    // Leaves the block first, so that the handle has to be placed anew.
    await note.page.mouse.move(600, 20)
    await block.hover()
    const { y, height } = (await block.boundingBox())!
    // The handle follows the pointer with a delay; a click before it stands level with the block
    // could open a neighbour's menu. For a block at 100 with a height of 24, the handle's middle
    // must lie between 109 and 115.
    await expect
      .poll(async () =>
        grip(note)
          .boundingBox()
          .then((box) => box && Math.abs(box.y + box.height / 2 - y - height / 2))
      )
      .toBeLessThan(3)
  }

  it('acts on its own block from its menu, also when a colleague writes meanwhile', async () => {
    const note = await open('One\n\n**Two**\n\nThree', { withDragHandle: true })
    await note.page.locator('.drag-handle').waitFor({ state: 'attached' })
    await hover(note, 'Two')
    await grip(note).click()
    await entry(note, 'Color').hover()
    await entry(note, 'Blue background').hover()
    await entry(note, 'Blue background').click()
    await note.ada.locator('mark', { hasText: 'Two' }).waitFor()
    await backInText(note)

    await hover(note, 'Two')
    await grip(note).click()
    await entry(note, 'Color').hover()
    await note.page.getByRole('group', { name: 'Recent colors' }).getByText('Blue background').waitFor()
    await entry(note, 'Reset formatting').click()
    await backInText(note)

    await hover(note, 'Two')
    await grip(note).click()
    // With the menu open, nine characters are added above, which shifts the position of 'Two' in
    // the document; the menu must still act on 'Two'.
    await note.write('One and more\n\nTwo\n\nThree')
    await note.ada.getByText('and more').waitFor()
    await entry(note, 'Duplicate node').click()
    await backInText(note)
    expect(await note.markdown()).toBe('One and more\n\nTwo\n\nTwo\n\nThree')

    await hover(note, 'Three')
    await grip(note).click()
    await entry(note, 'Turn Into').hover()
    await entry(note, 'Bullet List').click()
    await backInText(note)
    await hover(note, 'One')
    await grip(note).click()
    await entry(note, 'Delete').waitFor()
    // From the top of the menu, ArrowUp wraps to the last entry, Delete, and the first block goes.
    await note.type('{ArrowUp}{Enter}')
    await backInText(note)

    // `hover` takes the first match, so the heading lands between the two copies.
    await hover(note, 'Two')
    await button(note, 'Insert block').click()
    await entry(note, 'Heading 1').click()
    await backInText(note)
    await note.type('New')
    expect((await note.markdown()).trim()).toBe('Two\n\n# New\n\nTwo\n\n- Three')
  })

  it('takes a colleague’s caret along with a dragged block', async () => {
    const note = await open('One\n\nTwo\n\nThree\n\nFour', { withBen: true, withDragHandle: true })
    const { mouse } = note.page
    await note.page.locator('.drag-handle').first().waitFor({ state: 'attached' })
    await note.ben.getByText('Two').click()
    await note.type('{End}')
    await hover(note, 'Two')
    await grip(note).hover()
    await mouse.down()
    const { x, y, width, height } = (await note.ada.getByText('Three').boundingBox())!
    await mouse.move(x + width - 20, y + height / 2, { steps: 6 })
    await mouse.up()
    // Read in Ben's editor, to be sure that the move has reached him before he types.
    await expect.poll(() => note.ben.locator('p').nth(1).textContent()).toContain('Three')
    await note.ben.focus()
    await note.type('?')
    expect(await note.markdown()).toBe('One\n\nThree\n\nTwo?\n\nFour')
  })

  it('offers a picture only what a picture can do', async () => {
    const src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>'
    const note = await open({ type: 'doc', content: [{ type: 'paragraph' }, { type: 'image', attrs: { src } }] }, { withDragHandle: true })
    await note.page.locator('.drag-handle').waitFor({ state: 'attached' })
    await note.ada.locator('.editor-image-content').hover()
    await grip(note).click()
    await expect.poll(() => note.page.getByRole('option').allTextContents()).toEqual(['Download image', 'Duplicate node', 'Delete'])
    await note.type('{Escape}')
    await backInText(note)
  })

  it('drags its block, and scrolls the note at the edge of the window', async () => {
    const lines = Array.from({ length: 60 }, (_, index) => `Line ${index}.`)
    const note = await open(lines.join('\n\n'), { withDragHandle: true })
    const { mouse } = note.page
    await note.page.locator('.drag-handle').waitFor({ state: 'attached' })
    await hover(note, 'Line 1.')
    await grip(note).hover()
    await mouse.down()
    await mouse.move(500, 400, { steps: 5 })

    // Within two pixels of the end: with a height of 3000 and a view of 800, any scroll position
    // beyond 2198 will do.
    const isAtEnd = () =>
      note.page.getByRole('region', { name: 'Ada' }).evaluate((area) => area.scrollHeight - area.scrollTop < area.clientHeight + 2)
    // Each try moves the pointer again, which keeps the drag going near the lower edge until the
    // note has scrolled to its end.
    await expect.poll(() => mouse.move(500, 790, { steps: 2 }).then(isAtEnd)).toBe(true)
    const { x, y, width, height } = (await note.ada.getByText('Line 55.').boundingBox())!
    await mouse.move(x + width - 20, y + height / 2, { steps: 3 })
    await mouse.up()
    await expect.poll(() => note.markdown()).toContain('Line 55.\n\nLine 1.\n\nLine 56.')
    expect(await note.markdown()).toContain('Line 0.\n\nLine 2.')
  })
})
