import { useEffect, useEffectEvent, useState } from 'react'
import { useRealtimeSessionCookie } from '../../../base/realtime/use-realtime-session-cookie.ts'

/** A conversation that lives as long as its component, with the rooms' cookie kept fresh meanwhile. Null in the first drawing. */
export function useConversation<Conversation extends { dispose(): void }>(create: () => Conversation): Conversation | null {
  const [conversation, setConversation] = useState<Conversation | null>(null)
  const createOnce = useEffectEvent(create)
  useRealtimeSessionCookie()
  useEffect(() => {
    const created = createOnce()
    // oxlint-disable-next-line react/set-state-in-effect -- it opens connections, which a drawing must not
    setConversation(created)
    return () => created.dispose()
  }, [])
  return conversation
}
