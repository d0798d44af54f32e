import { useEffect, useEffectEvent } from 'react'
import type { MeetingMediaEvent } from '#shared/media/capture.ts'

/** Hears what becomes of captures and their exports, for as long as `isListening` holds. */
export function useMeetingMediaEvents(isListening: boolean, listener: (event: MeetingMediaEvent) => void): void {
  const hear = useEffectEvent(listener)
  useEffect(() => (isListening ? window.desktopBridge.meetingMediaPoc.onEvent((event) => hear(event)) : undefined), [isListening])
}
