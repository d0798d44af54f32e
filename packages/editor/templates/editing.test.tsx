/*
 * Checks the template nodes, menus and keys by driving an editor with commands, key presses and
 * clicks, and then comparing its document or its text. Tests that need only the document use a
 * bare editor, while `shown` also renders it, so that chips and menus can be found on the screen.
 * Where a host takes part, the test plays it by keeping the request it was given and calling its
 * callbacks.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import type { AnyExtension, Editor } from '@tiptap/core'
import { EditorContent } from '@tiptap/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { testEditor } from '../document/test-editor.ts'
import { mailExtensions } from '../try-out/templates/template-extensions.ts'
import { readBranchText, writeBranchText } from './conditionals/branch-text.ts'
import * as templates from './index.ts'

afterEach(cleanup)

/**
 * The order matters: `name` has index 1, which the test of the chip's picker expects as the
 * selected index.
 */
const getVariables = () => [{ name: 'city' }, { name: 'name' }]

/**
 * An extension in `own` takes the place of the one with the same name in `mailExtensions`, so that
 * a test can configure it without loading it twice.
 */
function shown(html: string, ...own: AnyExtension[]): Editor {
  const editor = testEditor(html, [...mailExtensions.filter(({ name }) => !own.some((one) => one.name === name)), ...own])
  render(<EditorContent editor={editor} />)
  return editor
}

const press = (editor: Editor, key: string) => fireEvent.keyDown(editor.view.dom, { key })
const conditional = (yes: string, attributes = '') =>
  `<span data-type="conditional-block" ${attributes}><span data-type="conditional-if-branch">${yes}</span><span data-type="conditional-else-branch"></span></span>`

describe('a conditional', () => {
  it.each([
    ['<p>|</p>', 'doc(conditionalBlockLevel'],
    ['<p>a|b</p>', 'doc(paragraph("a"), conditionalBlockLevel'],
    ['<p>a|</p>', 'doc(paragraph("a"), conditionalBlockLevel'],
    ['<p>|a</p>', 'doc(conditionalBlockLevel']
  ])('of blocks takes the cursor when it is inserted into %s', (html, start) => {
    const editor = testEditor(html, mailExtensions)
    // The `x` goes wherever the cursor is after the insertion, so it is found in the first branch
    // only if the cursor was moved there.
    editor.chain().insertConditionalBlockLevel().insertContent('x').run()
    expect(editor.state.doc.toString()).toContain(`${start}(conditionalBlockLevelIfBranch(paragraph("x"))`)
  })

  it('of blocks is refused in an inline branch', () => {
    expect(testEditor(`<p>${conditional('a|b')}</p>`, mailExtensions).commands.insertConditionalBlockLevel()).toBe(false)
  })

  it('is edited by its own chip when a copy has its id, and keeps a branch whose text did not change', async () => {
    let request: templates.ConditionalPopoverRequest | undefined
    const close = vi.fn()
    const editor = shown(
      `<p>${conditional('one', 'data-block-id="a"')}${conditional('<b>two</b>', 'data-block-id="a"')}</p>`,
      templates.conditionalBlock.configure({
        isAdvPersonalizationEnabled: true,
        // The comma expression keeps the request for the test and answers `close`, the function
        // that the chip calls to close the host's editor.
        openConditionalPopover: (given) => ((request = given), close)
      })
    )
    // Both chips carry the id `a`, so a search by id could end at the first. Index 1 clicks the
    // second.
    fireEvent.click((await screen.findAllByRole('button'))[1]!)
    act(() =>
      request?.onSave({ field: 'f', operator: 'INCLUDES_ANY', value: null, values: ['x', 'y'], ifContent: 'two', elseContent: 'no {{a}}' })
    )

    await screen.findByText('If f is any of x, y')
    // The first chip is untouched. In the second, `two` equals the text the branch already had, so
    // the branch is not written again and stays bold, while the else text differs from the empty
    // one and its `{{a}}` becomes a variable.
    expect(editor.state.doc.child(0).children.map(String)).toEqual([
      'conditionalBlock(conditionalIfBranch("one"), conditionalElseBranch)',
      'conditionalBlock(conditionalIfBranch(bold("two")), conditionalElseBranch("no ", variable))'
    ])
    expect(close).toHaveBeenCalledOnce()
  })

  it('of blocks has a line of text for each paragraph of a branch', () => {
    const editor = testEditor('<p>|</p>', mailExtensions)
    editor.commands.insertConditionalBlockLevel()
    const { tr } = editor.state
    // The conditional has replaced the empty paragraph at 0, so its first branch starts at 1. Two
    // newlines make three paragraphs, the middle one empty.
    writeBranchText(tr, 1, 'Hi {{a}}\n\nBye')
    const branch = tr.doc.nodeAt(1)!
    expect(branch.toString()).toBe('conditionalBlockLevelIfBranch(paragraph("Hi ", variable), paragraph, paragraph("Bye"))')
    expect(readBranchText(branch)).toBe('Hi {{a}}\n\nBye')
  })

  it('gets an id, and shows the summaries of its host', async () => {
    // As long as the host answers null, the chip shows its own text, here `Set condition`.
    let summary: string | null = null
    const editor = shown(`<p>${conditional('a')}</p>`, templates.conditionalBlock.configure({ formatConditionalSummary: () => summary }))
    await screen.findByText('If Set condition')
    // The id is set from a timer after the chip is first drawn, so it has to be waited for.
    await waitFor(() => expect(editor.getHTML()).toContain('data-block-id'))
    summary = 'it rains'
    // Changing the variable alone redraws nothing. The event makes the chip ask its host again.
    fireEvent(editor.view.dom, new Event(templates.CONDITIONAL_SUMMARY_REFRESH_EVENT))
    await screen.findByText('If it rains')
  })
})

describe('a host', () => {
  it('draws its own menu of variables, with its own keys and the actions', async () => {
    const editor = shown(
      '<p>|</p>',
      templates.customSuggestion.configure({
        getVariables,
        // Grouped, the host's content gets both variables although neither contains `zz`, hence `2
        // for zz`.
        getUseGroupedSuggestion: () => true,
        customSuggestionRender({ items, query, keydownHandlerRef, insertAiSlot }) {
          keydownHandlerRef.current = ({ key }) => key === 'Tab' && (insertAiSlot(), true)
          return `${items.length} for ${query}`
        }
      })
    )
    editor.commands.insertContent('{{zz')
    await screen.findByText('2 for zz')
    press(editor, 'Tab')
    // The text of the slot ends up as a `customVariable` node, and the menu is gone because the
    // match it belonged to was replaced.
    expect([editor.state.doc.toString(), screen.queryByText('2 for zz')]).toEqual(['doc(paragraph(customVariable))', null])
  })

  it('hears of triggers in place of a menu', async () => {
    const heard: string[] = []
    const hear = (what: string) => (match: { query: string; items: unknown[] }) =>
      heard.push(`${what} ${match.query} ${match.items.length}`)
    const editor = shown(
      '<p>|</p>',
      templates.customSuggestion.configure({ getVariables, onTrigger: hear('start'), onTriggerUpdate: hear('update') }),
      templates.mentionSuggestion.configure({ onTrigger: hear('mention') })
    )
    // Each piece has to be reported before the next is typed, since the items of a match arrive a
    // moment later and a quick second piece could overtake the first.
    for (const [index, typed] of ['{', 'c', ' @'].entries()) {
      editor.commands.insertContent({ type: 'text', text: typed })
      await waitFor(() => expect(heard).toHaveLength(index + 1))
    }
    // A bare `{` has an empty query, hence the two spaces, and matches both variables. The `c`
    // leaves only `city`, and a mention has no items of its own.
    expect(heard).toEqual(['start  2', 'update c 1', 'mention  0'])
  })

  it('changes the fallback of a chip from its own picker', () => {
    let request: templates.VariablePopoverRequest | undefined
    const close = vi.fn()
    const editor = shown(
      '<p><span data-type="variable">{{name}}</span></p>',
      templates.variable.configure({ getVariables, openCustomPopover: (given) => ((request = given), close) })
    )
    fireEvent.click(screen.getByText('{{name}}'))
    expect(request?.selectedIndex).toBe(1)
    request?.onFallbackChange('you')
    // Changing the fallback also closes the picker, so `close` has been called once.
    expect([editor.getText(), close.mock.calls.length]).toEqual(['{{name | fallback: "you"}}', 1])

    // The chip still reads `{{name}}`, since the fallback appears in the editor's text but not on
    // the chip.
    fireEvent.click(screen.getByText('{{name}}'))
    // A null fallback with the new variable also removes the `you` set before.
    request?.command({ name: 'city' }, null)
    expect(editor.getText()).toBe('{{city}}')
  })
})

describe('Enter', () => {
  it('makes a line break, except in the open menu', async () => {
    const editor = shown('<p>|</p>', templates.enterAsHardBreak)
    editor.commands.insertContent('{')
    await screen.findByRole('listbox')
    // The first Enter picks a variable from the open menu. That ends the match, so the second one
    // makes the hard break.
    press(editor, 'Enter')
    press(editor, 'Enter')
    expect(editor.state.doc.toString()).toBe('doc(paragraph(variable, hardBreak))')
  })

  it('only deletes a selection that leaves no place to split', () => {
    // The two bars mark a selection from the start of the first paragraph to the start of the
    // second, so deleting it leaves only `b`.
    const html = '<p>|a</p><p>|b</p>'
    const plain = testEditor(
      html,
      mailExtensions.filter((one) => one !== templates.safeSplitBlock)
    )
    const safe = testEditor(html, mailExtensions)
    expect([plain.commands.splitBlock(), safe.commands.splitBlock(), safe.state.doc.textContent]).toEqual([false, true, 'b'])
  })
})
