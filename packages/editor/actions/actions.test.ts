/*
 * Runs editor actions on small HTML documents and compares the HTML they leave behind. Each row
 * gives a case name, an action, the document before and the document expected after; one pipe in
 * the input marks a cursor, two bound a selected range. A single body serves the whole table: it
 * builds an editor from the input, asks the action whether it can run, runs it, and reduces the
 * output to bare tags before comparing.
 */
import { describe, expect, it } from 'vitest'
import { testEditor } from '../document/test-editor.ts'
import type { ActionDefinition } from './action-unit.ts'
import { deleteNodeAction } from './blocks/delete-node.tsx'
import { duplicateAction } from './blocks/duplicate.tsx'
import { moveNodeAction } from './blocks/move-node.tsx'
import { resetFormattingAction } from './blocks/reset-formatting.tsx'
import { slashTriggerAction } from './blocks/slash-command-trigger.tsx'
import { colorTextAction } from './colors/color-text.tsx'
import { blockquoteAction, codeBlockAction, headingAction, listAction, textAction } from './turn-into/block-types.tsx'

/**
 * Input and expectation share this helper, so a pipe passed with an item ends up inside that
 * item's paragraph.
 */
const list = (...items: string[]) => `<ul>${items.map((item) => `<li><p>${item}</p></li>`).join('')}</ul>`
/**
 * Cell content goes in as raw HTML, without a paragraph of its own, so that a row can put a
 * heading or two blocks in one cell.
 */
const table = (...cells: string[]) => `<table><tr>${cells.map((cell) => `<td>${cell}</td>`).join('')}</tr></table>`

describe('an action', () => {
  it.each<[string, ActionDefinition, string, string]>([
    ['lifts list text out', textAction, list('a', '|b|', 'c'), `${list('a')}<p>b</p>${list('c')}`],
    ['lifts nested list text out', textAction, `<ul><li><p>a</p>${list('|b|')}</li></ul>`, `${list('a')}<p>b</p>`],
    ['leaves a paragraph', textAction, '<p>a|</p>', '<p>a</p>'],
    ['takes the whole list at a cursor', headingAction(2), list('a|', 'b'), '<h2>a</h2><h2>b</h2>'],
    ['keeps to its cell', headingAction(2), table('a|', 'b'), table('<h2>a</h2>', '<p>b</p>')],
    ['toggles a heading off', headingAction(2), '<h2>a|</h2>', '<p>a</p>'],
    ['quotes a list item', blockquoteAction, list('|a|'), '<blockquote><p>a</p></blockquote>'],
    ['lifts out of a quote', blockquoteAction, '<blockquote><p>a|</p></blockquote>', '<p>a</p>'],
    [
      'keeps a formula as code',
      codeBlockAction,
      '<p>|a| <span data-type="inline-math" data-latex="x^2"></span></p>',
      '<pre><code>a x^2</code></pre>'
    ],
    ['makes a list of a heading', listAction('bulletList'), '<h1>a|</h1>', list('a')],
    ['colours the block at a cursor', colorTextAction('red'), '<p>a|b</p><p>c</p>', '<p><span>ab</span></p><p>c</p>'],
    ['colours nothing from a blank line', colorTextAction('red'), '<p>a</p><p>|</p><p>c</p>', '<p>a</p><p></p><p>c</p>'],
    ['resets only the selection', resetFormattingAction(), '<p><b>a|b|c</b></p>', '<p><strong>a</strong>b<strong>c</strong></p>'],
    ['duplicates the top-level block', duplicateAction, `${list('a|')}<p>b</p>`, `${list('a')}${list('a')}<p>b</p>`],
    ['moves the whole list down', moveNodeAction('down'), `${list('a|')}<h1>b</h1><p>c</p>`, `<h1>b</h1>${list('a')}<p>c</p>`],
    ['moves a block up', moveNodeAction('up'), '<p>long</p><h1>a|</h1><p>c</p>', '<h1>a</h1><p>long</p><p>c</p>'],
    ['deletes the block in a cell', deleteNodeAction, table('<p>a|</p><p>b</p>'), table('<p>b</p>')],
    ['puts the slash on a new line', slashTriggerAction('/', {}), '<p>a|b</p><p>c</p>', '<p>ab</p><p>/</p><p>c</p>']
  ])('%s', (_, action, before, after) => {
    const editor = testEditor(before)
    // Because of the short circuit, an action that declines is not run and the case fails on
    // false. The run itself must also return exactly true.
    expect(action.canRun(editor) && action.run(editor)).toBe(true)
    // Attributes are dropped, so the colour cases prove which text gets a span, not which colour
    // it has.
    const bareTags = editor.getHTML().replace(/<(\w+) [^>]*>/g, '<$1>')
    // The end anchor belongs to the paragraph alternative alone: a blank paragraph closing the
    // document is dropped, while one in the middle, as in the blank line case, stays.
    expect(bareTags.replace(/<\/?(tbody|colgroup|col)>|<p><\/p>$/g, '')).toBe(after)
  })
})
