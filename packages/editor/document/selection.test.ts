/*
 * Checks how selections are read, moved and widened, and how cells get their background, each on a
 * real editor built from HTML. The bars in the HTML become the caret or the ends of the selection
 * and are deleted before a test goes on, so every position below counts without them.
 */
import type { Editor } from '@tiptap/core'
import { describe, expect, it, vi } from 'vitest'
import { focusNextOrAppendParagraph, selectNearestBlockText } from './move-selection.ts'
import { resolveNodeTarget } from './node-target.ts'
import { getActiveMarkAttributes, getSelectedBlockNode, isNodeSelectionOfTypes } from './read-selection.ts'
import { testEditor } from './test-editor.ts'

const selectedTextOf = ({ state: { doc, selection } }: Editor) => doc.textBetween(selection.from, selection.to)

describe('reading the selection', () => {
  it('finds the first mark, the top-level block and selected nodes', () => {
    const editor = testEditor(
      '<blockquote><p>|a<span style="color: red">b</span><span style="color: blue">c</span>|</p></blockquote><hr><p></p>'
    )
    // The "a" has no such mark and is passed over, so the red of "b" is the first one found.
    expect(getActiveMarkAttributes(editor, 'textStyle')).toEqual({ color: 'red' })
    expect(getSelectedBlockNode(editor)?.node.type.name).toBe('blockquote')
    expect([false, true].map((checkAncestors) => isNodeSelectionOfTypes(editor, ['blockquote'], checkAncestors))).toEqual([false, true])

    // The quote takes up 0 to 7: two opening tokens, three letters, two closing ones. So the rule
    // begins at 7.
    editor.commands.setNodeSelection(7)
    expect([isNodeSelectionOfTypes(editor, ['horizontalRule']), getSelectedBlockNode(editor)?.pos]).toEqual([true, 7])
    // With everything selected the anchor lies at depth 0, where no block is around it.
    editor.commands.selectAll()
    expect(getSelectedBlockNode(editor)).toBeNull()
  })

  it('takes the position only for a node that is not in the document', () => {
    const editor = testEditor('<p>a</p><p>a</p>')
    const second = editor.state.doc.child(1)
    // Both paragraphs read "a", so only a comparison by identity can find the second, at 3. Its
    // copy is another object, and position 0 decides.
    expect(resolveNodeTarget({ editor, node: second, nodePos: 0 })?.pos).toBe(3)
    expect(resolveNodeTarget({ editor, node: second.copy(), nodePos: 0 })?.pos).toBe(0)

    // Position 99 is past the end, so the lookup throws and logs the error it catches. The spy
    // keeps that out of the test's output.
    const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
    expect(resolveNodeTarget({ editor, nodePos: 99 })).toBeNull()
    logged.mockRestore()
  })
})

describe('moving the selection', () => {
  it.each([
    ['<p>one</p><p>t|wo</p>', 'two'],
    ['<p>one</p><p>|</p>', ''],
    ['<ul><li><p>one</p></li><li><p>|</p></li></ul>', ''],
    ['<p>|o|ne</p>', 'o']
  ])('widens %s to "%s"', (html, text) => {
    const editor = testEditor(html)
    selectNearestBlockText(editor)
    expect(selectedTextOf(editor)).toBe(text)
  })

  it('makes a paragraph behind a last block that holds no text', () => {
    const editor = testEditor('<p>a</p><hr>')
    // This plugin would put a paragraph behind the rule by itself. The content is set again
    // afterwards, and the count of 2 proves that none was added.
    editor.unregisterPlugin('trailingNode')
    editor.chain().setContent('<p>a</p><hr>').setNodeSelection(3).run()
    expect(editor.state.doc.childCount).toBe(2)
    focusNextOrAppendParagraph(editor)
    // The old document ends at 4. The new paragraph opens there, which puts the caret at 5.
    expect([editor.state.doc.childCount, editor.state.selection.from]).toEqual([3, 5])
  })
})

describe('the background of cells', () => {
  it('goes to all selected cells unless all have it', () => {
    const editor = testEditor('<table><tr><td style="background-color: red">a</td><td>b</td></tr></table><p>|</p>')
    const colors = () =>
      editor.state.doc
        .child(0)
        .child(0)
        .children.map(({ attrs }) => attrs.backgroundColor)
    expect(editor.commands.setNodeBackgroundColor('red')).toBe(false)

    // Each cell is 5 long, so the two begin at 2 and 7. Only the first is red, and the mixed state
    // makes the toggle colour both.
    editor.commands.setCellSelection({ anchorCell: 2, headCell: 7 })
    editor.commands.toggleNodeBackgroundColor('red')
    expect(colors()).toEqual(['red', 'red'])
    editor.commands.toggleNodeBackgroundColor('red')
    expect(colors()).toEqual([null, null])
    expect(editor.commands.unsetNodeBackgroundColor()).toBe(false)
  })
})
