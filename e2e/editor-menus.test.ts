/*
 * Drives the editor in a page by keyboard and mouse to check its slash menu, emoji menu and
 * floating toolbar. Menus and toolbar are found by role on the whole page, while the outcome is
 * mostly read back as the Markdown of the note. Typed keys go to whatever has the focus, so a test
 * first puts the caret somewhere, then types, and waits for options or a toolbar that come later
 * before it presses on.
 */
import type { Locator } from 'playwright-core'
import { describe, expect, it } from 'vitest'
import type { EditorPage } from './support/editor-page.ts'
import { setUpEditorTests } from './support/editor-tests.ts'

const open = setUpEditorTests()

/**
 * Does not wait, and gives an empty list when no menu is open.
 */
const entriesOf = ({ page }: EditorPage) => page.getByRole('option').locator('.editor-button-text').allTextContents()
const selectedEntryOf = ({ page }: EditorPage) => page.getByRole('option', { selected: true })
const selectedTextOf = ({ page }: EditorPage) => page.evaluate(() => getSelection()?.toString())

async function openAtEnd(...setUp: Parameters<typeof open>): Promise<EditorPage> {
  const note = await open(...setUp)
  await note.continueNote()
  return note
}

describe('the slash menu', () => {
  it('lists, ranks and runs its entries', async () => {
    const note = await openAtEnd()
    await note.type('/')
    expect(await entriesOf(note)).toEqual([
      'Text',
      'Heading 1',
      'Heading 2',
      'Heading 3',
      'Bullet List',
      'Numbered List',
      'To-do list',
      'Blockquote',
      'Code Block',
      'Emoji',
      'Separator',
      'Table'
    ])
    // Matching reaches beyond the labels, since 'Text' has no h in it; entries whose label begins
    // with the letter come first.
    await note.type('h')
    expect(await entriesOf(note)).toEqual([
      'Heading 1',
      'Heading 2',
      'Heading 3',
      'Text',
      'Bullet List',
      'Numbered List',
      'To-do list',
      'Code Block',
      'Separator'
    ])

    await note.type('{ArrowDown}{Enter}Plan{Enter}/todo{Enter}Call{Enter}{Enter}/quo')
    await note.page.getByRole('option', { name: 'Blockquote' }).click()
    await note.type('So be it{Enter}{Enter}/TABLE{Enter}A')
    expect(await note.markdown()).toMatch(/^## Plan\n\n- \[ \] Call\n\n> So be it\s+\| A +\|/)
    expect(await note.ada.locator('th').count()).toBe(3)
  })

  it('brings the selected entry into view, and starts at Text each time', async () => {
    const note = await openAtEnd()
    await note.page.setViewportSize({ width: 820, height: 360 })
    // ArrowUp at the first entry wraps round to the last, Table. The window is 360 high, so that
    // entry must end above its lower edge.
    await note.type('/{ArrowUp}')
    const { y, height } = (await selectedEntryOf(note).boundingBox())!
    expect([await selectedEntryOf(note).textContent(), y + height < 360]).toEqual(['Table', true])

    await note.type('{ArrowUp}{Enter}/')
    expect(await selectedEntryOf(note).textContent()).toBe('Text')
    expect(await note.markdown()).toBe('---\n\n/')
  })

  it('leaves the keys to the text once it is closed', async () => {
    const note = await openAtEnd()
    await note.type('/h{Escape}e{Enter}/h')
    await note.page.getByRole('banner').click({ position: { x: 1100, y: 5 } })
    await note.continueNote()
    // The first Enter would make a heading of '/h' if the click on the banner had left the menu
    // open. '/nothing' matches no entry and the slash in 'and/or' follows a letter, so Enter just
    // breaks those lines.
    await note.type('{Enter}/nothing{Enter}and/or{Enter}end')
    expect(await note.markdown()).toBe('/he\n\n/h\n\n/nothing\n\nand/or\n\nend')
  })

  it('inserts nothing within a sentence but what was chosen or has its whole name there', async () => {
    const note = await openAtEnd()
    // After other words nothing is selected at first: two ArrowDowns go to Text and then to
    // Heading 1, which gives '# Next'. Enter alone leaves '/or', '/p', '/quote' and '/' as text,
    // while '/table' is the whole name of an entry and runs.
    await note.type(
      'Now and /or{Enter}12 /p{Enter}Send /quote{Enter}20 /{Enter}Next /{ArrowDown}{ArrowDown}{Enter}{Enter}Done /table{Enter}A'
    )
    expect(await note.markdown()).toMatch(/^Now and \/or\n\n12 \/p\n\nSend \/quote\n\n20 \/\n\n# Next\s+Done\s+\| A +\|/)
  })

  it('stays out of code, as the emoji menu does', async () => {
    const note = await openAtEnd('`cd x`\n\n```\nls\n```')
    await note.ada.locator('pre').click()
    await note.type('{End} /{Enter}a :{Enter}b')
    await note.ada.locator('p').first().click()
    await note.type('{End}{ArrowLeft}/')
    expect(await note.page.getByRole('listbox').count()).toBe(0)
    expect(await note.markdown()).toBe('`cd /x`\n\n```\nls /\na :\nb\n```')
  })

  it('stays open while something else scrolls or somebody else types, and closes when the note scrolls', async () => {
    const note = await open('Line\n\n'.repeat(60), { withBen: true })
    const scroll = async (name: string) => {
      await note.page.getByRole('region', { name }).evaluate((screen) => screen.scrollBy(0, 40))
      await note.nextFrame()
    }
    await note.ada.locator('p').nth(5).click()
    await note.type('{Home}/h1')
    await scroll('Ben')
    // Removes a line above the menu, which moves the position where '/h1' was typed; Enter must
    // still find it there.
    await note.edit((ydoc) => ydoc.getXmlFragment('default').delete(0))
    await note.type('{Enter}')
    expect(await note.ada.locator('h1').allTextContents()).toEqual(['Line'])

    await note.type('/')
    expect(await entriesOf(note)).not.toEqual([])
    await scroll('Ada')
    expect(await entriesOf(note)).toEqual([])
  })
})

describe('the emoji menu', () => {
  it('inserts an emoji from the list, by its short code, and from the slash menu', async () => {
    const note = await openAtEnd('', { withBen: true })
    await note.type('Won :tada')
    await note.page.getByRole('option', { name: ':tada:' }).waitFor()
    // Enter picks from the list, so the option has to be there first. ':rocket:' is completed by
    // its closing colon, and '10:100:' stays text, its first colon directly following a digit.
    await note.type('{Enter} :rocket: at 10:100:{Enter}/emoji{Enter}')
    await expect.poll(() => entriesOf(note)).toHaveLength(100)
    expect((await entriesOf(note)).join()).not.toContain('regional')
    await note.type('handshake{Enter}')

    expect(await note.markdown()).toBe('Won :tada: :rocket: at 10:100:\n\n:handshake:')
    // Markdown writes an emoji as its short code, just like plain text, so the signs themselves
    // are checked, and in the other editor.
    expect(await note.ben.locator('[data-type="emoji"]').allTextContents()).toEqual(['🎉', '🚀', '🤝'])
  })
})

it('begins a line on Enter after a colon or a face, also with the list of emoji open', async () => {
  const note = await openAtEnd()
  for (const line of ['Decisions :', 'Great :D', 'Oh :o']) {
    await note.type(line)
    await note.page.getByRole('option').first().waitFor()
    await note.type('{Enter}')
  }
  await note.type('Owner :Tom{Enter}Next :call{Enter}Price :100{Enter}:')
  await note.page.getByRole('option').first().waitFor()
  await note.type('{Home}Next {End} :no{Control+Home}My ')
  // Whoever comes back to such a line has typed nothing there.
  await note.type('{Control+End}{Enter}Done')
  expect(await note.markdown()).toBe('My Decisions :\n\nGreat :D\n\nOh :o\n\nOwner :Tom\n\nNext :call\n\nPrice :100\n\nNext : :no\n\nDone')
})

it('makes an emoji of a short code that is typed before the list of emoji is there', async () => {
  const note = await openAtEnd('')
  let deliver = () => {}
  const typed = new Promise<void>((resolve) => (deliver = resolve))
  // Holds back scripts requested from here on, so it has to come before the first colon is typed.
  await note.page.route('**/*.js', (route) => typed.then(() => route.fallback()))
  await note.type('Won :tada: at :last, 10:100: :nonsense: {ArrowLeft}')
  deliver()
  await note.ada.getByText('🎉').waitFor()
  // The caret stands before the last space, and must stay there when ':tada:' further left becomes
  // a single emoji.
  await note.type('!')
  expect(await note.markdown()).toBe('Won :tada: at :last, 10:100: :nonsense:!')
})

describe('the floating toolbar', () => {
  const toolbarOf = ({ page }: EditorPage) => page.getByRole('toolbar')

  /** The middle of a word of Ada's note. */
  const pointOf = (editor: Locator, word: string) =>
    editor.getByText(word).evaluate((element, word) => {
      // Expects the word in the element's first child, a text node, because the offsets count
      // characters of that node. For 'beta' in 'alpha beta gamma' the range runs from 6 to 10, and
      // its box gives the window coordinates that the mouse needs.
      const text = element.firstChild!
      const range = new Range()
      range.setStart(text, text.textContent!.indexOf(word))
      range.setEnd(text, range.startOffset + word.length)
      const { x, y, width, height } = range.getBoundingClientRect()
      return [x + width / 2, y + height / 2] as [number, number]
    }, word)

  async function selectWord(word: string): Promise<EditorPage> {
    const note = await open('Top\n\nalpha beta gamma\n\nBottom\n\n```\ncode\n```')
    // Leaves the pointer resting on the word; the drag test relies on this when it presses the
    // button without moving there first.
    await note.page.mouse.dblclick(...(await pointOf(note.ada, word)))
    await toolbarOf(note).waitFor()
    return note
  }

  it('acts on the selection, closes on Escape and stays away from code', async () => {
    const note = await selectWord('beta')
    await note.page.getByRole('button', { name: 'Bold' }).click()
    await note.page.getByRole('button', { name: 'Bold', pressed: true }).waitFor()
    expect(await note.markdown()).toContain('alpha **beta** gamma')

    await note.nextFrame()
    await note.type('{Escape}')
    expect([await toolbarOf(note).count(), await selectedTextOf(note)]).toEqual([0, 'beta'])

    await note.page.mouse.dblclick(...(await pointOf(note.ada, 'code')))
    await note.nextFrame()
    expect([await toolbarOf(note).count(), await selectedTextOf(note)]).toEqual([0, 'code'])
  })

  it('lets Shift and a click extend the selection', async () => {
    const note = await open('Top\n\nalpha beta gamma')
    await note.ada.getByText('Top').click()
    // Sets the anchor between 'o' and 'p' and selects backwards over the 'o'. The click must keep
    // that anchor and turn the selection round, so the result begins with 'p'.
    await note.type('{ArrowLeft}{Shift+ArrowLeft}')
    await note.ada.getByText('alpha').click({ modifiers: ['Shift'] })
    await toolbarOf(note).waitFor()
    expect(await selectedTextOf(note)).toMatch(/^p\s+alpha beta gamma$/)
  })

  it('lets selected text be dragged, and comes back after it', async () => {
    const note = await selectWord('beta')
    const [x, y] = await pointOf(note.ada, 'Bottom')
    const [wordX, wordY] = await pointOf(note.ada, 'beta')
    await note.page.mouse.down()
    // A hand moves a little at first, and only then does the browser begin a drag.
    await note.page.mouse.move(wordX + 6, wordY, { steps: 3 })
    // This lies to the right of 'Bottom', so the word drops behind it. Both spaces around 'beta'
    // stay, hence the two in 'alpha  gamma'.
    await note.page.mouse.move(x + 200, y, { steps: 5 })
    await note.page.mouse.up()
    await expect.poll(() => note.markdown()).toContain('alpha  gamma\n\nBottombeta')
    await toolbarOf(note).waitFor()
  })

  it('leaves the caret by the selected word when the next press is outside the note', async () => {
    const note = await selectWord('beta')
    await note.page.mouse.click(1190, 10)
    await toolbarOf(note).waitFor({ state: 'detached' })
    await note.ada.focus()
    await note.type('!')
    expect(await note.markdown()).toContain('Top\n\nalpha beta! gamma')
  })

  it('is entered by Alt+F10, also in a narrow window, and left by Escape', async () => {
    const note = await selectWord('beta')
    // Two steps right reach the italic button. Escape from within the toolbar leaves a caret
    // behind 'beta', so '!' is added to the word instead of replacing it.
    await note.type('{Alt+F10}{ArrowRight}{ArrowRight}{Enter}{Alt+F10}{ArrowRight}{Escape}')
    await note.ada.and(note.page.locator(':focus')).waitFor()
    await toolbarOf(note).waitFor({ state: 'detached' })
    await note.type('!')
    // In a window this narrow the toolbar shows although nothing is selected, and Alt+F10 lands on
    // 'Insert block'.
    await note.page.setViewportSize({ width: 479, height: 600 })
    await toolbarOf(note).waitFor()
    await note.type('{Alt+F10}')
    await note.page.getByRole('button', { name: 'Insert block' }).and(note.page.locator(':focus')).waitFor()
    await note.type('{Escape}?')
    expect(await note.markdown()).toContain('alpha *beta!?* gamma')
  })

  it('presses the focused button on Enter, also in a popover inside it', async () => {
    const note = await selectWord('beta')
    await note.page.getByRole('button', { name: 'Bold' }).focus()
    // End goes to the last button and ArrowLeft to the one before it, which opens the link popover
    // with its URL field.
    await note.type('{End}{ArrowLeft}{Enter}')
    await note.page.getByRole('textbox', { name: 'URL' }).and(note.page.locator(':focus')).waitFor()
    await note.type('example.com{Tab}{Tab}{Enter}')
    await expect.poll(() => note.markdown()).toContain('alpha [beta](https://example.com/) gamma')
  })
})
