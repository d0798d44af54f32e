/*
 * Follows the block id in the page's address: it finds the block, selects it and scrolls to it.
 * The effect waits for the collaboration provider's sync and for later changes of the address, and
 * each of these starts a timer that calls `goTo`. That in turn calls `scrollToHash` and reports
 * the outcome to one of the two callbacks. Components can also call the returned `scrollToHash`
 * themselves, which reports only through its result.
 */
import type { Editor } from '@tiptap/core'
import { useEffect } from 'react'
import { useLatestCallback } from '#packages/ui/index.ts'
import { positionOfPlace, targetIdOfLocation } from '../document/anchor-link.ts'
import { selectNodeAndHideToolbar } from '../document/move-selection.ts'
import { useContextEditor } from '../ui/use-editor-instance.ts'
import type { CollaborationProvider } from './collaboration/collaboration-provider.ts'

/** How long the blocks of a note are given to be drawn. */
const SETTLE_DELAY_MS = 500

interface HashScrollOptions {
  editor?: Editor | null
  onTargetFound?: (id: string) => void
  onTargetNotFound?: (id: string) => void
}

/** Selects the block that the page's address names, and brings it into view. */
export function useScrollToHashNode({ editor: given, onTargetFound, onTargetNotFound }: HashScrollOptions = {}) {
  const editor = useContextEditor(given)

  const scrollToHash = useLatestCallback((id: string): boolean => {
    if (!editor || editor.isDestroyed) return false
    const position = positionOfPlace(editor, id)
    if (position === undefined) return false
    selectNodeAndHideToolbar(editor, position)
    // Scrolling waits for a later task, by which time the editor may be gone or the position may
    // have no element. The `true` below therefore means that the block was found and selected, not
    // that it is in view yet.
    setTimeout(() => {
      const element = editor.isDestroyed ? null : editor.view.nodeDOM(position)
      if (element instanceof Element) element.scrollIntoView({ behavior: 'smooth', block: 'center' })
    })
    return true
  })

  const goTo = useLatestCallback((id: string) => (scrollToHash(id) ? onTargetFound : onTargetNotFound)?.(id))

  useEffect(() => {
    if (!editor || editor.isDestroyed) return
    const timers: number[] = []
    // The address is read when the event comes, not when the timer ends. Without an id no timer
    // starts, and neither callback is called.
    const tryAfter = (delay: number) => () => {
      const id = targetIdOfLocation()
      if (id) timers.push(window.setTimeout(goTo, delay, id))
    }
    const tryWhenSettled = tryAfter(SETTLE_DELAY_MS)

    const caret = editor.extensionManager.extensions.find(({ name }) => name === 'collaborationCaret')
    const provider: CollaborationProvider | undefined = caret?.options.provider
    provider?.on('synced', tryWhenSettled)
    // An editor is mostly made after the first sync, and would wait in vain.
    if (!provider || provider.synced) tryWhenSettled()

    // The controller itself is passed as the listener options, because `addEventListener` reads
    // its `signal`. One `abort` then removes all three listeners.
    const listening = new AbortController()
    window.addEventListener('hashchange', tryAfter(0), listening)
    window.addEventListener('popstate', tryAfter(0), listening)
    window.addEventListener('pageshow', tryWhenSettled, listening)
    return () => {
      listening.abort()
      provider?.off('synced', tryWhenSettled)
      // A timer still running would otherwise move the selection after the component has gone or
      // changed its editor.
      timers.forEach(clearTimeout)
    }
  }, [editor, goTo])

  return { scrollToHash }
}
