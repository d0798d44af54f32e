import { useEffect, type RefObject } from 'react'
import { useAskKiroaPanelStore } from '../../chat-state/ask-kiroa-panel-store.ts'
import { shouldKeepDockOpen } from '../../dock-state/dock-keep-open.ts'
import { useDockStore, type DockScope } from '../../dock-state/dock-store.ts'

/** A press on the page closes the dock's panel. While the chat's history is open, the press is for closing that. */
export function useCloseOnOutsidePress(isOpen: boolean, scope: DockScope, shell: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    if (!isOpen) return undefined
    const close = ({ target }: PointerEvent) => {
      if (useAskKiroaPanelStore.getState().isHistoryOpen || !(target instanceof Element)) return
      if (!shell.current?.contains(target) && !shouldKeepDockOpen(target)) useDockStore.getState().setMode(scope, 'none')
    }
    document.addEventListener('pointerdown', close, true)
    return () => document.removeEventListener('pointerdown', close, true)
  }, [isOpen, scope, shell])
}
