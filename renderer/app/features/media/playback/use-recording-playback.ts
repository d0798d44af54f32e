/*
 * Finds an address from which a recording can be played: the one its list entry offers, or else
 * one obtained by an export through the queue. An effect starts that export by itself once for
 * each meeting and recording, and the returned exportPlayback serves for another try. Each request
 * takes a new number, and its result counts only while that number is the latest, so a superseded
 * request or one from an unmounted card changes nothing.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { MeetingMediaPlayback, RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import { isMeetingMediaPlaybackUnrecoverable, presentMeetingMediaPlaybackError } from '../errors/present-meeting-media-playback-error.ts'
import type { ExportQueue } from './export-queue.ts'
import type { PlaybackApi } from './playback-api.ts'

interface RecordingToPlay {
  meetingId: string
  recording: RecordingIndexEntry
  api: PlaybackApi
  exportQueue: ExportQueue
}

/** Gets a recording ready to be played: by itself once, and again when asked. */
export function useRecordingPlayback({ meetingId, recording, api, exportQueue }: RecordingToPlay) {
  const { sessionId } = recording
  // A playback that belongs to another recording or meeting is treated as if none were offered.
  const offeredUrl = recording.playback && !mismatchOf(recording.playback, meetingId, sessionId) ? recording.playback.url : undefined
  const [url, setUrl] = useState(offeredUrl)
  const [lastOfferedUrl, setLastOfferedUrl] = useState(offeredUrl)
  // Compared while rendering, so a new offer is used without waiting for an effect. An offer that
  // disappears does not clear the address, and a video that is playing goes on.
  if (offeredUrl !== lastOfferedUrl) {
    setLastOfferedUrl(offeredUrl)
    if (offeredUrl) setUrl(offeredUrl)
  }

  const [processing, setProcessing] = useState(false)
  const [failure, setFailure] = useState<{ text: string; retryable: boolean }>()
  const latestRequest = useRef(0)
  const exportedKey = useRef<string>(undefined)
  // Nothing is exported while the entry has a status or once there is an address. A partial
  // recording with 0 video bytes is left out too, but one of unknown size is tried.
  const canExport = !recording.status && (!recording.partial || hasRecordedVideo(recording)) && !url

  function exportPlayback(): void {
    const request = ++latestRequest.current
    const isWanted = () => request === latestRequest.current
    setProcessing(true)
    setFailure(undefined)
    exportQueue.add(sessionId, async () => {
      // The queue may reach this task late; a request that has been superseded by then does not
      // start its export.
      if (!isWanted()) return
      try {
        const playback = await api.exportPlayback(sessionId)
        const mismatch = mismatchOf(playback, meetingId, sessionId)
        // Thrown so that a wrong playback ends in the same failure handling as a failed export.
        if (mismatch) throw new Error(mismatch)
        if (isWanted()) setUrl(playback.url)
      } catch (error) {
        if (isWanted())
          setFailure({ text: presentMeetingMediaPlaybackError(error), retryable: !isMeetingMediaPlaybackUnrecoverable(error) })
      }
      // An older request must not end the processing state that a newer one has set.
      if (isWanted()) setProcessing(false)
    })
  }

  // After a failure canExport is still true and processing turns false, so the effect below runs
  // again. The remembered key stops it there; without it a failing export would be repeated
  // endlessly.
  const exportOnce = useEffectEvent((key: string) => {
    if (exportedKey.current === key) return
    exportedKey.current = key
    exportPlayback()
  })
  useEffect(() => {
    if (canExport && !processing) exportOnce(`${meetingId}:${sessionId}`)
  }, [canExport, processing, meetingId, sessionId])
  useEffect(
    () => () => {
      // Raising the number makes a running or queued request unwanted. The key is cleared because
      // refs outlive a cleanup that React follows with a new setup, as in Strict Mode, and the
      // export must then be able to start again.
      latestRequest.current++
      exportedKey.current = undefined
    },
    []
  )

  return { url, processing, failure, canExport, exportPlayback }
}

/** A recording whose size was never written down may well have a video. */
function hasRecordedVideo({ videoBytes }: RecordingIndexEntry): boolean {
  return videoBytes === undefined || videoBytes > 0
}

/**
 * Gives the reason as text, or undefined if the playback fits. The session id has to match, while
 * a playback that names no meeting is accepted.
 */
function mismatchOf(playback: MeetingMediaPlayback, meetingId: string, sessionId: string): string | undefined {
  if (playback.sessionId !== sessionId) return 'Playback belongs to a different recording.'
  return playback.meetingId && playback.meetingId !== meetingId ? 'Playback belongs to a different meeting.' : undefined
}
