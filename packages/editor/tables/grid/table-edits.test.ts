/*
 * Runs the edits of a table in a real editor, with tables drawn as letters. The drawing becomes
 * HTML, which the editor parses and from which the grid is resolved. The edit turns the grid into
 * a layout, changeTable puts that into the document, and the result is drawn again. An edit
 * without a layout counts as refused.
 */
import { TableMap } from '@tiptap/pm/tables'
import { describe, expect, it } from 'vitest'
import { testEditor } from '../../document/test-editor.ts'
import { changeTable } from './change-table.ts'
import { withHeaderToggled, withLineCount, withLineMoved, withLinesInserted, withLinesRemoved, type TableLayout } from './table-edits.ts'
import { resolveTable, type TableGrid } from './table-grid.ts'

/** A table is drawn slot by slot: "ab/cd". A letter that repeats is a merged cell, a capital a header, a dot an empty cell. */
function htmlOf(drawing: string): string {
  const rows = drawing.split('/')
  const getRowOrColumnCells = (row: string, top: number) =>
    row.split('').map((letter, left) => {
      if (letter === '.') return '<td></td>'
      if (row[left - 1] === letter || rows[top - 1]?.[left] === letter) return ''
      const tag = letter < 'a' ? 'th' : 'td'
      // In "aab/aac" the letter a fills two slots of its row and occurs in two rows, so both spans
      // are 2. This holds only for rectangles, each with a letter of its own.
      return `<${tag} colspan="${row.split(letter).length - 1}" rowspan="${rows.filter((other) => other.includes(letter)).length}">${letter}</${tag}>`
    })
  return `<table>${rows.map((row, top) => `<tr>${getRowOrColumnCells(row, top).join('')}</tr>`).join('')}</table>`
}

function edited(drawing: string, edit: (grid: TableGrid) => TableLayout | undefined): string {
  const editor = testEditor(htmlOf(drawing))
  const grid = resolveTable(editor.state, 0)!
  if (!changeTable(editor, grid, edit(grid))) return 'refused'
  const table = editor.state.doc.firstChild!
  const { map, width } = TableMap.get(table)
  const slots = map.map((offset) => {
    const { textContent, type } = table.nodeAt(offset)!
    // The type alone decides upper or lower case, so a cell that still holds "A" is drawn as "a"
    // once it is no header.
    return type.name === 'tableHeader' ? textContent.toUpperCase() || '^' : textContent.toLowerCase() || '.'
  })
  return slots.map((slot, index) => (index > 0 && index % width === 0 ? `/${slot}` : slot)).join('')
}

describe('the edits of a table', () => {
  // Moving row 0 of "a/b/c/d" to 2 shifts b and c up by one. In "ab/cd/ce/fg" the merged c reaches
  // over both rows in between, which refuses the move.
  it.each([
    ['a/b/c/d', 'row', 0, 2, 'b/c/a/d'],
    ['abc/def', 'column', 2, 0, 'cab/fde'],
    ['abc/ade', 'column', 1, 2, 'acb/aed'],
    ['abc/ade', 'column', 0, 2, 'bca/dea'],
    ['aa/bc', 'row', 1, 0, 'bc/aa'],
    ['aab/cde', 'column', 2, 1, 'refused'],
    ['ab/cd/ce/fg', 'row', 0, 3, 'refused'],
    ['a/b', 'row', 1, 2, 'refused']
  ] as const)('in %s move %s %i to %i: %s', (table, orientation, index, to, expected) => {
    expect(edited(table, (grid) => withLineMoved(grid, { orientation, index }, to))).toBe(expected)
  })

  it.each([
    ['ab/ac/de', 'row', 0, 'ac/de'],
    ['ab/ac/de', 'row', 1, 'ab/de'],
    ['aabc/aadc', 'row', 0, 'aadc'],
    ['aab/cde', 'column', 0, 'ab/de'],
    ['ab', 'row', 0, 'refused']
  ] as const)('in %s delete %s %i: %s', (table, orientation, index, expected) => {
    expect(edited(table, (grid) => withLinesRemoved(grid, { orientation, index }))).toBe(expected)
  })

  // A new column carries on the header row with "^". Under a lone header row each column looks
  // like a header too, so there the new cells are plain.
  it.each([
    ['aab/aac', 'row', 1, 'aab/aa./aac'],
    ['aab/cde', 'column', 1, 'aaab/c.de'],
    ['AB/cd', 'column', 2, 'AB^/cd.'],
    ['AB', 'row', 1, 'AB/..']
  ] as const)('in %s insert %s %i: %s', (table, orientation, index, expected) => {
    expect(edited(table, (grid) => withLinesInserted(grid, { orientation, index }))).toBe(expected)
  })

  // A count below 1 is taken as 1, and only empty lines go: "./a/./." at -3 could lose three rows,
  // but only two at its end are empty.
  it.each([
    ['ab../cd..', 'column', 1, 'ab/cd'],
    ['./a/./.', 'row', -3, './a'],
    ['./.', 'row', 0, '.'],
    ['a', 'row', 3, 'a/./.']
  ] as const)('in %s bring the %ss to %i: %s', (table, orientation, count, expected) => {
    expect(edited(table, (grid) => withLineCount(grid, orientation, count))).toBe(expected)
  })

  // Column 0 of "AB/Cd" is a header too, so A stays one when the row is toggled off. In "AB/cd"
  // nothing holds it.
  it.each([
    ['AB/cd', 'column', 'AB/Cd'],
    ['AB/Cd', 'row', 'Ab/Cd'],
    ['AB/cd', 'row', 'ab/cd']
  ] as const)('in %s toggle the header %s: %s', (table, orientation, expected) => {
    expect(edited(table, (grid) => withHeaderToggled(grid, orientation))).toBe(expected)
  })
})
