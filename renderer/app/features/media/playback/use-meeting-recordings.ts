import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useState } from 'react'
import type { MeetingMediaEvent } from '#shared/media/capture.ts'
import type { RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import { useActiveRecordingStore } from '../../recording/state/active-recording-store.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { useIsBeingStopped } from '../../recording/state/recording-work-store.ts'
import { unwrapBridgeErrorMessage } from '../errors/unwrap-bridge-error-message.ts'
import type { PlaybackApi } from './playback-api.ts'

const POLL_INTERVAL_MS = 1000
/** For so long a meeting without a recording may still get one. */
const EMPTY_LIMIT_MS = 120_000

/** A meeting's recordings on this computer, oldest first, kept fresh while one is being made. */
export function useMeetingRecordings(api: PlaybackApi, meetingId: string) {
  // The last words take seconds to come. The video's place is there from the press on Stop on, not when the user writes again.
  const isBeingStopped = useIsBeingStopped(meetingId)
  const isRecordedHere = useActiveRecordingStore((active) => active.status !== 'none' && active.meetingId === meetingId) && !isBeingStopped
  // An interrupted recording goes on by itself. No video appears above the note until then, and its lines stay where they are.
  const isInterrupted = useRecordingStore(({ interruptions }) => interruptions.some((one) => one.meetingId === meetingId && !one.isOver))
  const [emptySince, setEmptySince] = useState(Date.now)

  const queryClient = useQueryClient()
  const queryKey = ['meeting-recordings', meetingId]
  const query = useQuery({
    queryKey,
    queryFn: async () => (await api.listRecordings(meetingId)).filter((entry) => entry.meetingId === meetingId).sort(byStart),
    gcTime: 0,
    staleTime: 0,
    retry: false,
    // While this page's meeting is recorded nothing of the list is shown, and an event tells of the end.
    refetchInterval: ({ state: { status, data = [] } }) =>
      !isRecordedHere &&
      status !== 'error' &&
      (isInterrupted || data.some((entry) => entry.status) || (data.length === 0 && Date.now() - emptySince < EMPTY_LIMIT_MS)) &&
      POLL_INTERVAL_MS,
    refetchIntervalInBackground: true
  })
  const { data: entries = [], refetch } = query
  const load = () => void refetch()

  const takeEvent = useEffectEvent((event: MeetingMediaEvent) => {
    if (event.type === 'stopping') load()
    if (event.type === 'stopped' && event.meetingId === meetingId) {
      setEmptySince(Date.now())
      load()
    }
    if (event.type !== 'playback-ready') return
    const { sessionId, playback } = event
    const isOfAnotherMeeting = [event.meetingId, playback.meetingId].some((id) => id && id !== meetingId)
    if (isOfAnotherMeeting || playback.sessionId !== sessionId || !entries.some((entry) => entry.sessionId === sessionId)) return
    // A listing that is under way may be from before the export.
    void queryClient.cancelQueries({ queryKey })
    queryClient.setQueryData<RecordingIndexEntry[]>(queryKey, (earlier) =>
      earlier?.map((entry) => (entry.sessionId === sessionId ? { ...entry, playback, status: undefined } : entry))
    )
  })
  useEffect(() => api.onEvent((event) => takeEvent(event)), [api])

  return {
    loading: query.isPending,
    isCapturing: isRecordedHere || isInterrupted || entries.some(({ status }) => status === 'recording'),
    visible: entries.filter((entry) => entry.status !== 'recording' && !isEmptyFailedAttempt(entry)),
    error: query.error && !query.isFetching ? unwrapBridgeErrorMessage(query.error) : undefined,
    load
  }
}

function isEmptyFailedAttempt({ status, videoBytes }: RecordingIndexEntry): boolean {
  return !status && videoBytes === 0
}

function byStart({ createdAt: one }: RecordingIndexEntry, { createdAt: other }: RecordingIndexEntry): number {
  return Number(one > other) - Number(one < other)
}
