/*
 * Checks that a citation selected alone gets no toolbar, while a range with words and a citation
 * does.
 */
import { expect, it } from 'vitest'
import { testEditor } from '../../document/test-editor.ts'
import { isToolbarSelectionValid } from './toolbar-selection.ts'

it('leaves a pressed citation to its sources, and formats one that is selected with words', () => {
  const editor = testEditor('<p>Agreed|</p>')
  // The citation goes in at the caret, so this becomes its own position, and one more is its end.
  const position = editor.state.selection.from
  editor.commands.insertContent({ type: 'citationRef', attrs: { citationNumber: 1 } })

  editor.commands.setNodeSelection(position)
  expect(isToolbarSelectionValid(editor)).toBe(false)
  editor.commands.setTextSelection({ from: 1, to: position + 1 })
  expect(isToolbarSelectionValid(editor)).toBe(true)
})
