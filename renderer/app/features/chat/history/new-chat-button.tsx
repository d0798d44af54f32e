/*
 * Draws the button that begins a new chat in the given dock scope, and leaves the rest to
 * startNewChat.
 */
import { SquarePen } from 'lucide-react'
import { Button } from '#packages/ui/index.ts'
import type { DockScope } from '../../dock-state/dock-store.ts'
import { startNewChat } from '../lists/open-chat.ts'

export function NewChatButton({ scope }: { scope: DockScope }) {
  return (
    <Button variant="ghost" size="sm" onClick={() => startNewChat(scope)}>
      <SquarePen aria-hidden />
      New chat
    </Button>
  )
}
