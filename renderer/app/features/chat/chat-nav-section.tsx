/** @unbuilt Only holds the place of the assistant. */

interface ChatNavSectionProps {
  onNavigate?: (() => void) | undefined
}

/** The latest chats, in the sidebar. */
export function ChatNavSection(_props: ChatNavSectionProps) {
  return null
}
