import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { MeetingMediaEvent } from '#shared/media/capture.ts'
import type { RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import { useActiveRecordingStore } from '../../recording/state/active-recording-store.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { useIsBeingStopped } from '../../recording/state/recording-work-store.ts'
import { unwrapBridgeErrorMessage } from '../errors/unwrap-bridge-error-message.ts'
import type { PlaybackApi } from './playback-api.ts'

const POLL_INTERVAL_MS = 1000
/** For so many polls a meeting without a recording may still get one. */
const MAX_EMPTY_POLLS = 120

/** A meeting's recordings on this computer, oldest first, kept fresh while one is being made. */
export function useMeetingRecordings(api: PlaybackApi, meetingId: string) {
  /** Absent until the first load has ended. */
  const [list, setList] = useState<RecordingIndexEntry[]>()
  const [error, setError] = useState<string>()
  const [pollAttempts, setPollAttempts] = useState(0)
  const [unanswered, setUnanswered] = useState(0)
  const latestLoad = useRef(0)

  const load = useCallback(() => {
    const request = ++latestLoad.current
    setError(undefined)
    setUnanswered((count) => count + 1)
    const answered = () => setUnanswered((count) => count - 1)
    api.listRecordings(meetingId).then(
      (entries) => {
        answered()
        if (request === latestLoad.current) setList(entries.filter((entry) => entry.meetingId === meetingId).sort(byStart))
      },
      (failure: unknown) => {
        answered()
        if (request !== latestLoad.current) return
        setError(unwrapBridgeErrorMessage(failure))
        setList((earlier) => earlier ?? [])
      }
    )
  }, [api, meetingId])

  const [isAvailable, setIsAvailable] = useState(false)
  useEffect(() => {
    let isWanted = true
    const begin = (answer: boolean) => {
      if (!isWanted || !answer) return
      setIsAvailable(true)
      load()
    }
    ;(api.isAvailable?.() ?? Promise.resolve(true)).then(begin, () => begin(false))
    return () => {
      isWanted = false
    }
  }, [api, load])

  const entries = list ?? []
  // The last words take seconds to come. The video's place is there from the press on Stop on, not when the user writes again.
  const isBeingStopped = useIsBeingStopped(meetingId)
  const isRecordedHere = useActiveRecordingStore((active) => active.status !== 'none' && active.meetingId === meetingId) && !isBeingStopped
  // It goes on by itself, and whoever writes meanwhile keeps the line where it is.
  const isInterrupted = useRecordingStore(({ interruption }) => interruption?.meetingId === meetingId)
  const isCapturing = isRecordedHere || isInterrupted || entries.some(({ status }) => status === 'recording')
  const isFinalizing = entries.some(({ status }) => status === 'finalizing')
  const isChangeExpected = isCapturing || isFinalizing || (entries.length === 0 && pollAttempts < MAX_EMPTY_POLLS)
  // A busy machine takes longer to answer than the pause lasts, and each question makes the answer to the last one void.
  // While this page's meeting is recorded nothing of the list is shown, and its end is told.
  const isPollDue = isAvailable && !isRecordedHere && error === undefined && unanswered === 0 && isChangeExpected
  useEffect(() => {
    if (!isPollDue) return
    const timer = setTimeout(() => {
      setPollAttempts(pollAttempts + 1)
      load()
    }, POLL_INTERVAL_MS)
    return () => clearTimeout(timer)
  }, [isPollDue, pollAttempts, load])

  const takeEvent = useEffectEvent((event: MeetingMediaEvent) => {
    if (event.type === 'stopping') load()
    if (event.type === 'stopped' && event.meetingId === meetingId) {
      setPollAttempts(0)
      load()
    }
    if (event.type !== 'playback-ready') return
    const { sessionId, playback } = event
    const isOfAnotherMeeting = [event.meetingId, playback.meetingId].some((id) => id && id !== meetingId)
    if (isOfAnotherMeeting || playback.sessionId !== sessionId || !entries.some((entry) => entry.sessionId === sessionId)) return
    // A listing that is under way may be from before the export.
    latestLoad.current++
    setList((earlier) => earlier?.map((entry) => (entry.sessionId === sessionId ? { ...entry, playback, status: undefined } : entry)))
  })
  useEffect(() => api.onEvent((event) => takeEvent(event)), [api])

  return {
    loading: list === undefined,
    isCapturing,
    visible: entries.filter((entry) => entry.status !== 'recording' && !isEmptyFailedAttempt(entry)),
    error,
    load
  }
}

function isEmptyFailedAttempt({ status, videoBytes }: RecordingIndexEntry): boolean {
  return !status && videoBytes === 0
}

function byStart({ createdAt: one }: RecordingIndexEntry, { createdAt: other }: RecordingIndexEntry): number {
  return Number(one > other) - Number(one < other)
}
