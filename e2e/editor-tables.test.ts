/*
 * Works the handles, bars and menus of a table with the pointer and checks the stored result. A
 * test builds a small table from Markdown, finds cells by their text, and hovers a cell to bring
 * up its handle before it opens a menu or drags. The table is read back as one short string, so
 * that order, lost cells and stray letters show at a glance. Letters typed after an action reveal
 * where the caret ended up.
 */
import type { Locator } from 'playwright-core'
import { describe, expect, it } from 'vitest'
import type { Doc, XmlElement, XmlText } from 'yjs'
import type { EditorPage } from './support/editor-page.ts'
import { setUpEditorTests } from './support/editor-tests.ts'

const open = setUpEditorTests()

/**
 * Rows 'a' and 'b' give 'A,B a1,a2 b1,b2'. The sentence above makes the table the block at index
 * 1, which the edits from afar count on.
 */
const noteWith = (rows: string[]) => `Some sentence\n\n|A|B|\n|-|-|\n${rows.map((row) => `|${row}1|${row}2|`).join('\n')}\n\nEnd`
/**
 * Matches a part of the text, so 'a1' still finds the cell once it reads 'a1!'; of several copies
 * it takes the topmost.
 */
const cell = (note: EditorPage, text: string) => note.ada.locator('td, th').filter({ hasText: text }).first()
const control = (note: EditorPage, name: string) => note.ada.getByRole('button', { name })
const entry = ({ page }: EditorPage, name: string) => page.getByRole('option', { name })

/** The stored table as "A,B a1,a2". */
async function tableOf(note: EditorPage): Promise<string> {
  // Drops the separator line. '| a1 | a2 |' becomes 'a1,a2', and an empty row of two cells becomes
  // ','. This suits a note with one table and cells without spaces.
  const rows = (await note.markdown()).split('\n').filter((line) => line.startsWith('|') && !line.includes('---'))
  return rows.map((row) => row.replaceAll(' ', '').slice(1, -1).replaceAll('|', ',')).join(' ')
}

const blockOf = (ydoc: Doc, index: number) => ydoc.getXmlFragment('default').get(index) as XmlElement

/** A colleague adds a row below the header. */
const copyFirstRowFromAfar = (note: EditorPage) =>
  note.edit((ydoc) => blockOf(ydoc, 1).insert(1, [(blockOf(ydoc, 1).get(1) as XmlElement).clone()]))

async function middleOf(element: Locator): Promise<[number, number]> {
  const { x, y, width, height } = (await element.boundingBox())!
  return [x + width / 2, y + height / 2]
}

/**
 * Hovers first because the handles go with the pointer. The Delete entry serves as the sign that
 * the menu is there.
 */
async function openMenu(note: EditorPage, text: string, handle: 'Row' | 'Column'): Promise<void> {
  await cell(note, text).hover()
  await control(note, `${handle} actions`).click()
  await entry(note, 'Delete').waitFor()
}

/** Drags a handle over a cell, and does not let go yet. */
async function drag(note: EditorPage, text: string, handle: 'Row' | 'Column', onto: string): Promise<void> {
  // Leaves the button pressed, so the caller has to release it. It waits for a drop cursor and
  // therefore suits just those places where the line may land.
  await cell(note, text).hover()
  await control(note, `${handle} actions`).hover()
  await note.page.mouse.down()
  await note.page.mouse.move(...(await middleOf(cell(note, onto))), { steps: 12 })
  await note.ada.locator('.editor-table-dropcursor').first().waitFor()
}

describe('the handles of a table', () => {
  it('move, insert and delete through their menus, by pointer and by keys', async () => {
    const note = await open(noteWith(['a', 'b']))
    await cell(note, 'a1').hover()
    await note.ada.locator('th').first().hover()
    await control(note, 'Row actions').click()
    await entry(note, 'Delete').waitFor()
    expect(await note.page.getByRole('option').allTextContents()).toEqual(['Header row', 'Insert row below', 'Delete row'])
    await note.type('{Escape}')

    await openMenu(note, 'a1', 'Row')
    await entry(note, 'Move row down').click()
    expect(await tableOf(note)).toBe('A,B b1,b2 a1,a2')
    await openMenu(note, 'a1', 'Column')
    await entry(note, 'Insert column right').click()
    expect(await tableOf(note)).toBe('A,,B b1,,b2 a1,,a2')

    await openMenu(note, 'b2', 'Row')
    await entry(note, 'Insert row below').hover()
    // The keys go on from the entry under the pointer: one step below 'Insert row below' is
    // 'Delete row', which removes the row of b.
    await note.type('{ArrowDown}{Enter}')
    await expect.poll(() => tableOf(note)).toBe('A,,B a1,,a2')
    await note.ada.and(note.page.locator(':focus')).waitFor()
  })

  it('drag rows and columns beside a second editor, and leave selected text where it is', async () => {
    const note = await open(noteWith(['a', 'b', 'c']), { withBen: true })
    await note.ada.getByText('Some sentence').click({ clickCount: 3 })
    await drag(note, 'a1', 'Row', 'c1')
    await note.page.mouse.up()
    await expect.poll(() => tableOf(note)).toBe('A,B b1,b2 c1,c2 a1,a2')
    await drag(note, 'b2', 'Column', 'b1')
    await note.page.mouse.up()
    await expect.poll(() => tableOf(note)).toBe('B,A b2,b1 c2,c1 a2,a1')
    expect(await note.markdown()).toMatch(/^Some sentence\n/)
  })

  it('take a colleague’s caret along with a moved row, and leave the focus where a click puts it', async () => {
    const note = await open(noteWith(['a', 'b']), { withBen: true })
    await note.ben.getByText('a2').click()
    await note.type('{End}!')
    await openMenu(note, 'a1', 'Row')
    await entry(note, 'Move row down').click()
    // The focus returns to Ada after the menu has run; going to Ben earlier could let it be taken
    // from him again.
    await note.ada.and(note.page.locator(':focus')).waitFor()
    await note.ben.focus()
    await note.type('?')
    expect(await tableOf(note)).toBe('A,B b1,b2 a1,a2!?')

    await openMenu(note, 'b1', 'Row')
    await note.ben.getByText('End').click()
    await entry(note, 'Delete').waitFor({ state: 'detached' })
    // Gives a late return of the focus to Ada time to happen, which would put the '.' in the wrong
    // editor.
    await note.nextFrame()
    await note.type('{End}.')
    expect([await tableOf(note), (await note.markdown()).endsWith('End.')]).toEqual(['A,B b1,b2 a1,a2!?', true])
  })

  it('keep to their row while a colleague writes, and let go when its number means another', async () => {
    const note = await open(noteWith(['a', 'b', 'c']))
    await openMenu(note, 'b1', 'Row')
    // Moves the whole table within the document, while its rows keep their numbers, so the menu
    // must still mean row b.
    await note.edit((ydoc) => (blockOf(ydoc, 0).get(0) as XmlText).insert(0, 'More words. '))
    expect(await note.ada.locator('.selectedCell').allTextContents()).toEqual(['b1', 'b2'])
    await entry(note, 'Delete row').click()
    expect(await tableOf(note)).toBe('A,B a1,a2 c1,c2')

    await openMenu(note, 'c1', 'Row')
    // A copy of row a pushes c one down, so the number the menu holds now means another row. It
    // must close without deleting, and during the drag below the drop must do nothing. Two copies
    // later c is still last.
    await copyFirstRowFromAfar(note)
    await entry(note, 'Delete row').waitFor({ state: 'detached' })
    await note.ada.and(note.page.locator(':focus')).waitFor()
    await note.type('!')

    await drag(note, 'c1', 'Row', 'a1')
    await copyFirstRowFromAfar(note)
    await note.page.mouse.up()
    await openMenu(note, 'c1', 'Row')
    expect(await tableOf(note)).toBe('A,B a1,a2 a1,a2 a1,a2 c1!,c2')
  })

  it('leave the caret in their line, so that the next letter deletes nothing, and go with the pointer', async () => {
    const note = await open(noteWith(['a', 'b', 'c']))
    await openMenu(note, 'b1', 'Row')
    await note.page.mouse.move(1190, 700)
    await note.type('{Escape}')
    expect(await control(note, 'actions').count()).toBe(0)
    await note.type('!')
    await openMenu(note, 'b1', 'Row')
    await entry(note, 'Move row down').click()
    await note.ada.and(note.page.locator(':focus')).waitFor()
    await note.type('?')
    // The rows now stand as a, c, b. When c goes, b takes its place, and the '.' lands behind
    // 'b1!?'.
    await openMenu(note, 'c1', 'Row')
    await entry(note, 'Delete row').click()
    await note.ada.and(note.page.locator(':focus')).waitFor()
    await note.type('.')
    expect(await tableOf(note)).toBe('A,B a1,a2 b1!?.,b2')
    await openMenu(note, 'a1', 'Column')
    await entry(note, 'Delete column').click()
    await note.ada.and(note.page.locator(':focus')).waitFor()
    await note.type('{Control+z}:')
    expect(await tableOf(note)).toBe('A:,B a1,a2 b1!?.,b2')

    await drag(note, 'a1', 'Row', 'b1')
    await note.page.mouse.up()
    await note.type('x')
    await cell(note, 'a1').hover()
    await control(note, 'Row actions').waitFor()
    await note.page.mouse.move(1190, 10)
    await control(note, 'Row actions').waitFor({ state: 'detached' })
    expect(await tableOf(note)).toBe('A:,B b1!?.,b2 a1x,a2')
  })

  it('find their line behind merged cells, and tear none apart', async () => {
    const note = await open('', { withBen: true })
    await note.continueNote()
    await note.paste('<table><tr><td rowspan="2">tall</td><td>a2</td></tr><tr><td>b2</td></tr><tr><td>c1</td><td>c2</td></tr></table>')
    const rows = () => note.ada.locator('tr').allTextContents()

    // Follows the steps of drag() but waits for the dragged cells to be marked instead of a drop
    // cursor. Dropping c between the two rows that 'tall' spans would split it, so c must stay
    // last.
    await cell(note, 'c1').hover()
    await control(note, 'Row actions').hover()
    await note.page.mouse.down()
    await note.page.mouse.move(...(await middleOf(cell(note, 'b2'))), { steps: 12 })
    await note.ada.locator('.table-cell-dragging-source').first().waitFor()
    await note.page.mouse.up()

    // 'b2' is the first cell of its row in the DOM but stands in the second column, behind 'tall'.
    // The move has to go by that column, which takes 'a2' and 'c2' along.
    await openMenu(note, 'b2', 'Column')
    await entry(note, 'Move column left').click()
    expect(await rows()).toEqual(['a2tall', 'b2', 'c2c1'])

    await openMenu(note, 'a2', 'Row')
    expect(await entry(note, 'Move row').count()).toBe(0)
    // The merged cell begins in this row and must live on in the next, hence 'b2tall'.
    await entry(note, 'Delete row').click()
    expect(await rows()).toEqual(['b2tall', 'c2c1'])
  })

  it('extend the table, take back only empty lines, and select cells by a corner', async () => {
    const note = await open(noteWith(['a']))
    const { mouse } = note.page
    await cell(note, 'a2').click()
    const [x, y] = await middleOf(control(note, 'Add or remove rows'))
    await mouse.move(x, y)
    await mouse.down()
    // A press that slips by one pixel still counts as a click and adds one row.
    await mouse.move(x, y + 1)
    await mouse.up()
    await note.type('!')
    expect(await tableOf(note)).toBe('A,B a1,a2! ,')

    await cell(note, 'a2').hover()
    const [barX, barY] = await middleOf(control(note, 'Add or remove columns'))
    await mouse.move(barX, barY)
    await mouse.down()
    await mouse.move(barX + 200, barY)
    await expect.poll(() => tableOf(note)).toBe('A,B,, a1,a2!,, ,,,')
    // Pulls back far beyond the start, yet just the two empty columns go; those with text stay,
    // and so does the empty row.
    await mouse.move(barX - 400, barY)
    await mouse.up()
    await expect.poll(() => tableOf(note)).toBe('A,B a1,a2! ,')

    await note.ada.locator('[data-corner="tl"]').hover()
    await mouse.down()
    // The selection stretches from 'a2!', where the caret is, to the first header cell, which
    // makes two by two cells and leaves out the empty row.
    await mouse.move(...(await middleOf(note.ada.locator('th').first())), { steps: 3 })
    await mouse.up()
    expect(await note.ada.locator('.selectedCell').allTextContents()).toEqual(['A', 'B', 'a1', 'a2!'])
  })
})

it('takes pasted cells without losing what is typed next, and a single one as text', async () => {
  const note = await open(noteWith(['a', 'b']))
  await cell(note, 'a1').click()
  await note.paste('<table><tr><td>x</td><td>y</td></tr></table>')
  // Lands behind 'y', the last cell filled; if the pasted cells were left selected, the letter
  // would replace them.
  await note.type('!')
  await cell(note, 'b1').click()
  await note.type('{End}')
  // A single cell goes in at the caret, so 'b1' becomes 'b1z' and is not overwritten.
  await note.paste('<table><tr><td>z</td></tr></table>')
  await note.type('?')
  expect(await tableOf(note)).toBe('A,B x,y! b1z?,b2')
})
