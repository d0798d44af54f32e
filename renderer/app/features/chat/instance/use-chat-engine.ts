import { useMemo, useSyncExternalStore } from 'react'
import type { Chat } from '#packages/chat-core/index.ts'

/** The engine's messages, status and error. However fast an answer arrives, it is drawn once a frame at most. */
export function useChatEngine(engine: Chat) {
  const { subscribe, getSnapshot } = useMemo(() => watchEngine(engine), [engine])
  return useSyncExternalStore(subscribe, getSnapshot)
}

function watchEngine(engine: Chat) {
  const read = () => ({ messages: engine.messages, status: engine.status, error: engine.error })
  let snapshot = read()

  function subscribe(onChange: () => void): () => void {
    let frame = 0
    const publish = () => {
      cancelAnimationFrame(frame)
      frame = 0
      snapshot = read()
      onChange()
    }
    // A hidden window has no frames, so only the chunks of an answer wait for one: its end does not.
    const onWrite = () => {
      if (engine.status === 'streaming' && snapshot.status === 'streaming') frame ||= requestAnimationFrame(publish)
      else publish()
    }
    const stops = [
      engine['~registerMessagesCallback'](onWrite),
      engine['~registerStatusCallback'](onWrite),
      engine['~registerErrorCallback'](onWrite)
    ]
    if (snapshot.messages !== engine.messages || snapshot.status !== engine.status) publish()
    return () => {
      cancelAnimationFrame(frame)
      for (const stop of stops) stop()
    }
  }
  return { subscribe, getSnapshot: () => snapshot }
}
