/** @unbuilt Only holds the place of the assistant. */

import type { DockScope } from '../chat-state/dock-store.ts'

/** The header over the chat, with its history. */
export function AskKiroaSurfaceHeader(_props: { mode: 'fullPage' | 'overlay'; scope: DockScope }) {
  return null
}
