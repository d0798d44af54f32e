/*
 * Renders `ActionButton` on a test editor with variations of one action, and checks when it is
 * hidden, disabled or enabled, when it reports success and how it shows its shortcut. The last
 * group calls the emoji trigger directly and reads the resulting document and caret.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { testEditor } from '../document/test-editor.ts'
import { BoldIcon } from '../ui/icons.ts'
import { ActionButton } from './action-button.tsx'
import type { ActionDefinition } from './action-unit.ts'
import { addEmojiTrigger } from './emoji-trigger.tsx'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

const bold: ActionDefinition = {
  label: 'Bold',
  Icon: BoldIcon,
  shortcutKeys: 'mod+shift+b',
  // Refuses both kinds of code, so the cases below can set inline code against a code block.
  canRun: (editor) => !editor.isActive('code') && !editor.isActive('codeBlock'),
  run: (editor) => editor.commands.toggleBold()
}

const look = () => {
  // The query gives null for a missing button instead of throwing, which makes "hidden" a result
  // that can be compared.
  const button = screen.queryByRole<HTMLButtonElement>('button')
  return button ? (button.disabled ? 'disabled' : 'enabled') : 'hidden'
}

describe('the button of an action', () => {
  // With hiding on, a code block removes the button, but inline code leaves it disabled unless
  // `hidesInInlineCode` is set. A missing extension hides it even with hiding off.
  it.each([
    ['<p>|a|</p>', true, {}, 'enabled'],
    ['<pre>|a|</pre>', false, {}, 'disabled'],
    ['<pre>|a|</pre>', true, {}, 'hidden'],
    ['<p><code>a|b|c</code></p>', true, {}, 'disabled'],
    ['<p><code>a|b|c</code></p>', true, { hidesInInlineCode: true }, 'hidden'],
    ['<p>|a|</p>', false, { isInstalled: () => false }, 'hidden']
  ])('in %s, hiding when unavailable: %s, %o is %s', (html, hideWhenUnavailable, rule, expected) => {
    render(<ActionButton action={{ ...bold, ...rule }} editor={testEditor(html)} hideWhenUnavailable={hideWhenUnavailable} />)
    expect(look()).toBe(expected)
  })

  it.each([
    [false, 'hidden'],
    [true, 'disabled']
  ])('in an editor that turns read-only, with showsWhenReadOnly %s, is %s', (showsWhenReadOnly, expected) => {
    const editor = testEditor('<p>|a|</p>')
    render(<ActionButton action={{ ...bold, showsWhenReadOnly }} editor={editor} />)
    // Switched after the first render, so the button also has to notice the change by itself.
    // `canRun` still agrees here; only the lost editability makes the action unavailable.
    act(() => editor.setEditable(false))
    expect(look()).toBe(expected)
  })

  it('reports only what succeeded, and lets its caller stop it', async () => {
    // The rejected run below is logged by `handleAction`, and this keeps it out of the test
    // output.
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const editor = testEditor('<p>|a|</p>')
    const onDone = vi.fn()
    async function press(run: () => boolean | Promise<boolean>, onClick?: (event: { preventDefault(): void }) => void) {
      render(<ActionButton action={{ ...bold, run }} {...{ editor, onDone, onClick }} />)
      // The async `act` lets a promised result settle before the expectations look at `onDone`.
      await act(async () => fireEvent.click(screen.getByRole('button')))
      // Removes the button, so that the next press finds exactly one.
      cleanup()
    }

    await press(() => false)
    await press(() => Promise.reject(new Error('No clipboard')))
    await press(
      () => true,
      (event) => event.preventDefault()
    )
    // A false result, a rejection and a click whose default was prevented each leave `onDone`
    // alone.
    expect(onDone).not.toHaveBeenCalled()
    await press(async () => true)
    expect(onDone).toHaveBeenCalledOnce()
  })

  it.each([
    ['MacIntel', '⌘⇧B'],
    ['Win32', 'ModShiftB']
  ])('shows its shortcut on %s as %s', (platform, text) => {
    // Set before rendering, so that the badge is drawn for the mocked platform.
    vi.spyOn(navigator, 'platform', 'get').mockReturnValue(platform)
    render(<ActionButton action={bold} editor={testEditor('<p></p>')} showShortcut />)
    expect(screen.getByRole('button').textContent).toBe(text)
  })
})

describe('the emoji trigger', () => {
  // Without a position the trigger goes in at the caret, after a space if a word ends there. With
  // position 0 it gets a line of its own after a block that has text.
  it.each([
    ['<p>word|</p>', undefined, ['word :']],
    ['<p>word |more</p>', undefined, ['word :more']],
    ['<p>one</p><p>two|</p>', 0, ['one', ':', 'two']],
    ['<p></p><p>two|</p>', 0, [':', 'two']]
  ])('in %s at block %s gives %j', (html, nodePos, lines) => {
    const editor = testEditor(html)
    expect(addEmojiTrigger(editor, ':', { nodePos })).toBe(true)
    // Empty blocks are dropped, so the last case does not tell whether an empty paragraph remains
    // beside the trigger.
    expect(editor.state.doc.children.map(({ textContent }) => textContent).filter(Boolean)).toEqual(lines)
    // The caret has to stand right behind the trigger, also with text following as in `:more`.
    expect(editor.state.selection.$from.nodeBefore?.text?.at(-1)).toBe(':')
  })
})
