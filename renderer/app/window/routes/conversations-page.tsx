/** The place of the full-page chat, which the dock draws over it. */
export function ConversationsPage() {
  return <div className="size-full" aria-hidden />
}
