/*
 * Gathers what the cards report into one record per session id, for the component that holds them.
 * The listeners are made once and keep their identity, so cards can name them as effect
 * dependencies without reporting on every render.
 */
import { useMemo, useState } from 'react'
import type { MediaInfo } from './media-info.ts'

interface CardReport {
  mediaInfo?: MediaInfo
  playsServerCopy?: boolean
  playbackUrl?: string
}

/** What each card has said of its recording, and the listeners through which it says so. */
export function useCardReports() {
  const [reports, setReports] = useState<Record<string, CardReport>>({})
  const listeners = useMemo(() => {
    // Builds on the latest state, so that cards reporting in the same pass do not overwrite one
    // another. Fields not in the news stay, while a playbackUrl given as undefined replaces the
    // earlier one.
    const add = (sessionId: string, news: CardReport) => setReports((all) => ({ ...all, [sessionId]: { ...all[sessionId], ...news } }))
    return {
      onMediaInfo: (sessionId: string, mediaInfo: MediaInfo) => add(sessionId, { mediaInfo }),
      onPlaysServerCopy: (sessionId: string, playsServerCopy: boolean) => add(sessionId, { playsServerCopy }),
      onPlaybackUrl: (sessionId: string, playbackUrl: string | undefined) => add(sessionId, { playbackUrl })
    }
  }, [])
  return { reports, listeners }
}
