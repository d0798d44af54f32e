import { createContext, useContext } from 'react'

/** A prompt that the composer offers as a button. */
export interface ComposerShortcut {
  id: 'prepare' | 'follow-up'
  label: string
  prompt: string
}

/** The places that the dock lends to the recording widget and the chats, and what they tell one another. */
export interface DockSlotValue {
  /** For the recording widget's compact controls. */
  footerNode: HTMLElement | null
  /** For the recording widget's expanded panel. */
  panelNode: HTMLElement | null
  /** For the active chat's composer. */
  composerNode: HTMLElement | null
  hasRecording: boolean
  isChatExpanded: boolean
  composerShortcut: ComposerShortcut | null
  /** Of the recording panel, in pixels. Null fits the content, undefined is the dock's own height. */
  panelHeight: number | null | undefined
  registerFooterNode: (node: HTMLElement | null) => void
  registerPanelNode: (node: HTMLElement | null) => void
  registerComposerNode: (node: HTMLElement | null) => void
  setHasRecording: (hasRecording: boolean) => void
  setChatExpanded: (isExpanded: boolean) => void
  setComposerShortcut: (shortcut: ComposerShortcut | null) => void
  setPanelHeight: (height: number | null | undefined) => void
}

export const DockSlotContext = createContext<DockSlotValue | null>(null)

export function useDockSlot(): DockSlotValue {
  const slot = useOptionalDockSlot()
  if (!slot) throw new Error('useDockSlot must be used inside DockSlotProvider')
  return slot
}

/** For what also works without a dock. */
export function useOptionalDockSlot(): DockSlotValue | null {
  return useContext(DockSlotContext)
}
