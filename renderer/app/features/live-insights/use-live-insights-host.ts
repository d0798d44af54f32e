/*
 * Ties the recording store to the live insights for as long as the calling component is mounted.
 * The recorded meeting's id leads to a lease that keeps its view followed, while a sender set on
 * the shared capture object carries the reports out.
 */
import { useEffect } from 'react'
import type { CaptureSender, CaptureSession } from '../recording/capture-reports/create-live-insight-agent-capture.ts'
import { liveInsightAgentCapture } from '../recording/capture-reports/live-insight-agent-capture.ts'
import { useRecordingStore } from '../recording/state/recording-store.ts'
import { loadLiveInsightAgentBackend } from './following/load-live-insight-agent-backend.ts'
import { useLiveInsightAgentBackend } from './following/use-live-insight-agent-backend.ts'
import { useLiveInsightsSource } from './following/use-live-insights-source.ts'
import { useLiveViewLease } from './following/use-live-view-sync.ts'

/**
 * The backend is loaded when a report is due, not when this module is.
 */
const sendCapture: CaptureSender = async (meetingId, request) => (await loadLiveInsightAgentBackend()).transport.capture(meetingId, request)

/** Follows the meeting that is being recorded, whichever page is open, and reports its capture to the agents. */
export function useLiveInsightsHost(): void {
  const source = useLiveInsightsSource()
  const { enabled, userId, organizationId } = source
  // A paused meeting is still followed. With the flag off the id is null, whatever is being
  // recorded.
  const meetingId = useRecordingStore((recording) => (enabled ? (recording.meetingId ?? recording.pausedMeetingId) : null))
  useLiveViewLease({ backend: useLiveInsightAgentBackend(meetingId, source), meetingId, organizationId, userId })

  useEffect(() => {
    // Reports need the flag, a user and an organization. When one of them changes, the cleanup
    // takes the sender away before another is set.
    if (!enabled || !userId || !organizationId) return
    liveInsightAgentCapture.configure(sendCapture)
    return () => liveInsightAgentCapture.configure(null)
  }, [enabled, userId, organizationId])

  // The returned function ends the subscription on unmount.
  useEffect(() => liveInsightAgentCapture.onSessionEnded(stopEndedSession), [])
}

function stopEndedSession({ sessionId }: CaptureSession): void {
  window.desktopBridge.recording
    .stopExpiredSession(sessionId)
    .catch((error: unknown) => console.warn('[LiveInsights] Could not stop the capture of an ended session', error))
}
