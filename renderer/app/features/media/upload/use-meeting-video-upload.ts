/*
 * Joins an availability query, an event subscription and the answers to requests into one state
 * for a recording. Once uploads are known to work, the effect subscribes and asks for the present
 * state; start and pause then send requests whose answers count only if no event came in between.
 * A ref remembers a run started from this hook, so that its end is reported once.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import { reportEvent } from '#packages/openapi-client/index.ts'
import type { DesktopBridge } from '#shared/channels/desktop-bridge.ts'
import type { MeetingVideoUploadState } from '#shared/media/meeting-video-upload.ts'
import { useSession } from '../../../base/session/session-provider.tsx'

const AVAILABILITY_STALE_MS = 10 * 60_000
/**
 * Stands in for the state when the start request itself rejects, and allows a retry.
 */
const REFUSED: MeetingVideoUploadState = { status: 'failed', reason: 'server' }

export type UploadApi = DesktopBridge['meetingVideoUpload']

export interface UploadSubject {
  meetingId: string
  /** Of the local recording. */
  sessionId: string
  api?: UploadApi
}

export interface MeetingVideoUpload {
  available: boolean
  availabilityKnown: boolean
  /** Undefined until the main process has told it. */
  state: MeetingVideoUploadState | undefined
  start(): void
  pause(): void
}

/** Follows one recording's upload, which runs in the main process. An event always counts more than the answer to an earlier request. */
export function useMeetingVideoUpload({
  api = window.desktopBridge.meetingVideoUpload,
  meetingId,
  sessionId
}: UploadSubject): MeetingVideoUpload {
  const { session } = useSession()
  const { data: available = false, isFetched: availabilityKnown } = useQuery({
    queryKey: ['meeting-video-upload', 'available', session.organization_id, session.user.id],
    queryFn: () => api.isAvailable(),
    staleTime: AVAILABILITY_STALE_MS
  })
  const [known, setKnown] = useState<{ sessionId: string; state: MeetingVideoUploadState }>()
  // After a change of recording the state kept from the previous one is hidden until the new one
  // has its own.
  const state = known?.sessionId === sessionId ? known.state : undefined
  // Counts this recording's events. It is a ref because a pending request must read the latest
  // count, and a change needs no render.
  const events = useRef(0)
  /** The recording whose run was started from here, and whose end is therefore reported from here. */
  const startedHere = useRef<string>(undefined)

  useEffect(() => {
    if (!available) return
    // Belongs to one run of the effect. The first event or the cleanup clears it, and a late
    // getState answer is then dropped.
    let wantsAnswer = true
    const unsubscribe = api.onEvent((event) => {
      if (event.sessionId !== sessionId) return
      events.current++
      wantsAnswer = false
      setKnown(event)
      // Ends of runs started elsewhere, and states that are no end, are shown but not reported.
      if (startedHere.current !== sessionId || (event.state.status !== 'uploaded' && event.state.status !== 'failed')) return
      // Cleared before reporting, so a repeated "uploaded" or "failed" event reports nothing more.
      startedHere.current = undefined
      reportSettled(meetingId, event.state)
    })
    const take = (answer: MeetingVideoUploadState) => {
      if (wantsAnswer) setKnown({ sessionId, state: answer })
    }
    // Asked after subscribing, so no change falls between the two. If the request fails the upload
    // is shown as paused, which still offers a way to go on.
    api.getState(sessionId).then(take, () => take({ status: 'paused' }))
    return () => {
      wantsAnswer = false
      unsubscribe()
    }
  }, [api, available, meetingId, sessionId])

  async function ask(request: UploadApi['start']): Promise<void> {
    // If the count has moved by the time the answer arrives, say from 3 to 4, an event has told
    // something newer and the answer is dropped.
    const eventsBefore = events.current
    const answer = await request(sessionId)
    if (events.current === eventsBefore) setKnown({ sessionId, state: answer })
  }

  return {
    available,
    availabilityKnown,
    state,
    start() {
      const action = state?.status === 'paused' ? 'resume' : state?.status === 'failed' ? 'retry' : 'upload'
      // Set before the request goes out, because the end may arrive as an event ahead of the
      // answer.
      startedHere.current = sessionId
      reportEvent('meeting_video_upload', 'started', { meeting_id: meetingId, action })
      ask(api.start).catch(() => {
        // The refusal is reported right here, so a later event must not report this run again.
        startedHere.current = undefined
        setKnown({ sessionId, state: REFUSED })
        reportSettled(meetingId, REFUSED)
      })
    },
    pause() {
      reportEvent('meeting_video_upload', 'paused', { meeting_id: meetingId })
      // An upload that could not be paused goes on, as its line goes on saying.
      ask(api.pause).catch(() => {})
    }
  }
}

function reportSettled(meetingId: string, state: MeetingVideoUploadState): void {
  // Spreading false adds nothing, so a reason is sent for failures only.
  const reason = state.status === 'failed' && { reason: state.reason }
  reportEvent('meeting_video_upload', 'settled', { meeting_id: meetingId, outcome: state.status, ...reason })
}
