/** @unbuilt Only holds the place of the assistant. */

interface ChatInstanceProps {
  instanceId: string
  chatId: string | null
  meetingId: string | null | undefined
  /** All stay mounted; only the active one is drawn, with its composer in the dock's footer. */
  isActive: boolean
  inputAppearance: 'standalone' | 'integrated'
}

/** One conversation with the assistant. */
export function ChatInstance(_props: ChatInstanceProps) {
  return null
}
