import { useEffect, useRef } from 'react'
import { useLatestCallback } from '#packages/ui/index.ts'

/** The pause in typing after which a text counts. */
export const DEFAULT_DEBOUNCE_MS = 300

/** Calls the latest callback with the last text once there is a pause. What still waits when the component goes is dropped. */
export function useDelayedCall(callback: (text: string) => void, delayMs = DEFAULT_DEBOUNCE_MS) {
  const waiting = useRef<{ text: string; timer: ReturnType<typeof setTimeout> }>(undefined)
  const cancel = useLatestCallback(() => {
    clearTimeout(waiting.current?.timer)
    waiting.current = undefined
  })
  const flush = useLatestCallback(() => {
    const text = waiting.current?.text
    cancel()
    if (text !== undefined) callback(text)
  })
  useEffect(() => cancel, [cancel])
  const schedule = (text: string) => {
    cancel()
    waiting.current = { text, timer: setTimeout(flush, delayMs) }
  }
  return { schedule, flush }
}
