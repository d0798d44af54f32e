import { readStoredText, storeText } from '../../../base/storage/page-storage.ts'

const STORAGE_KEY = 'kiroa-desktop.sidebar-chats-height'

/** The height of the sidebar's chats when they were last there. So much is kept free until they are, so that nothing below them moves. */
export function roomForChats(): number {
  return Number(readStoredText(localStorage, STORAGE_KEY) ?? 0)
}

export function noteRoomForChats(height: number): void {
  storeText(localStorage, STORAGE_KEY, String(height))
}
