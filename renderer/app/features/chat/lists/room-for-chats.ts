import { create } from 'zustand'
import { readStoredText, storeText } from '../../../base/storage/page-storage.ts'

const STORAGE_KEY = 'kiroa-desktop.sidebar-chats-height'

/**
 * The height of the sidebar's chats when they were last there. So much is kept free until they are, so that nothing below them moves.
 * Unknown as long as they were never there.
 */
export const useRoomForChats = create<{ height: number | undefined }>(() => {
  const stored = readStoredText(localStorage, STORAGE_KEY)
  return { height: stored === undefined ? undefined : Number(stored) }
})

/** What is there after a failure is not all, and holds only as long as nothing better is known. */
export function noteRoomForChats(height: number, isComplete: boolean): void {
  if (isComplete) storeText(localStorage, STORAGE_KEY, String(height))
  if (isComplete || useRoomForChats.getState().height === undefined) useRoomForChats.setState({ height })
}
