/*
 * Renders the whole editor over a real Yjs document and a stub provider that never connects, and
 * checks it from outside: the user published through awareness, where the focus goes once the note
 * has synced, and whether a slash typed as soon as the editor exists still opens its menu. Each
 * test takes a fresh note from `unsyncedNote` and decides itself if and when to report the sync.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { useCurrentEditor } from '@tiptap/react'
import { StrictMode, useLayoutEffect } from 'react'
import { afterEach, describe, expect, it, onTestFinished } from 'vitest'
import { Awareness } from 'y-protocols/awareness'
import { Doc } from 'yjs'
import { noteContentFromMarkdown, writeNoteContent } from '../schema/index.ts'
import { CollabUserProvider } from './collaboration/collab-user.tsx'
import { avatarPathOf } from './collaboration/random-collab-user.ts'
import { NoteCanvasEditor } from './note-canvas-editor.tsx'

afterEach(cleanup)

const ada = { id: 'a', name: 'Ada', color: '#85C1E9', avatar: 'ada.png' }
const ben = { id: 'b', name: 'Ben', color: '#FFA07A', avatar: '' }

/**
 * Vitest runs `onTestFinished` after `afterEach`, so the editor is unmounted before its document
 * is destroyed. `sync` calls the listeners still registered with `true`, but leaves
 * `provider.synced` at `false`.
 */
function unsyncedNote() {
  const ydoc = new Doc()
  onTestFinished(() => ydoc.destroy())
  const handlers = new Set<(isSynced: boolean) => void>()
  const provider = {
    awareness: new Awareness(ydoc),
    synced: false,
    on: (event: string, handler: (isSynced: boolean) => void) => event === 'sync' && handlers.add(handler),
    off: (_: string, handler: (isSynced: boolean) => void) => handlers.delete(handler)
  }
  return { props: { ydoc, provider }, sync: () => act(() => handlers.forEach((handler) => handler(true))) }
}

describe('the user whom the others see', () => {
  it.each([
    ['the provided one', ada, ben, { id: 'a', name: 'Ada', color: '#85C1E9' }],
    ['else the given one', undefined, ben, { id: 'b', name: 'Ben', color: '#FFA07A' }],
    ['else nobody', undefined, undefined, { id: 'anonymous', name: 'Anonymous', color: '#0066cc' }]
  ])('is %s', (_, provided, given, published) => {
    const { props } = unsyncedNote()
    const canvas = <NoteCanvasEditor {...props} user={given} />
    render(provided ? <CollabUserProvider user={provided}>{canvas}</CollabUserProvider> : canvas)
    // Ada has a picture, `ada.png`, yet none is expected here: only id, name and colour are
    // published, and `toEqual` would fail on a further field.
    expect(props.provider.awareness.getLocalState()?.user).toEqual(published)
    expect(localStorage.getItem('_editor_username')).toBeNull()
  })

  it('is made up, and noted, by a provider that knows none', () => {
    const { props } = unsyncedNote()
    // The cases above expect no `_editor_username`, so what is noted here must not outlast the
    // test.
    onTestFinished(() => localStorage.clear())
    render(
      <CollabUserProvider>
        <NoteCanvasEditor {...props} />
      </CollabUserProvider>
    )
    const [id, name, color] = ['_editor_user_id', '_editor_username', '_editor_color'].map((key) => localStorage.getItem(key))
    expect(props.provider.awareness.getLocalState()?.user).toEqual({ id, name, color })
    expect(avatarPathOf('abc')).toBe('/avatars/memoji_02.png')
  })
})

describe('the focus, when a note has synced', () => {
  it.each([
    ['goes into an empty one', '', false, true],
    ['stays out of one with content', 'Plan', false, false],
    ['stays in another field', '', true, false]
  ])('%s', async (_, markdown, isTypingElsewhere, isFocused) => {
    const { props, sync } = unsyncedNote()
    const { container } = render(<NoteCanvasEditor {...props} autoFocusOnEmpty headerContent={<input aria-label="Title" />} />, {
      wrapper: StrictMode
    })
    const hasFocusAfterFrame = async () => {
      // The promise hands its `resolve` to `requestAnimationFrame`, so this waits for one frame,
      // in case the focus is set only then.
      await act(() => new Promise(requestAnimationFrame))
      return document.activeElement === container.querySelector('.note-canvas-editor')
    }
    // A note that has not synced looks empty even if its content is still on its way, so the focus
    // has to wait.
    expect(await hasFocusAfterFrame()).toBe(false)

    if (markdown) act(() => writeNoteContent(props.ydoc, noteContentFromMarkdown(markdown)))
    if (isTypingElsewhere) screen.getByLabelText('Title').focus()
    sync()
    expect(await hasFocusAfterFrame()).toBe(isFocused)
  })
})

/** Types as soon as the note is there, as happens to words that have waited for it. */
function Slash(): null {
  const { editor } = useCurrentEditor()
  // `void` drops the boolean that the command returns, which React would otherwise be given as a
  // cleanup function.
  useLayoutEffect(() => void editor?.commands.insertContent('/'), [editor])
  return null
}

it('opens the menu of a slash that has waited for the note', async () => {
  const { props } = unsyncedNote()
  render(<NoteCanvasEditor {...props} hideDragHandle footerContent={<Slash />} />)
  expect(await screen.findByRole('listbox')).toBeDefined()
})
