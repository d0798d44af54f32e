import { useEffect, useRef } from 'react'
import { reportEvent } from '#packages/openapi-client/index.ts'

interface LiveInsightsTab {
  pageKey: string
  meetingId: string | null
  isOffered: boolean
  isRecording: boolean
}

/** Reports that a page offers live insights. The page calls what it returns with every change of tab. */
export function useLiveInsightsTabAnalytics({ pageKey, meetingId, isOffered, isRecording }: LiveInsightsTab) {
  const reportedPageKey = useRef<string>(undefined)
  useEffect(() => {
    if (!isOffered || reportedPageKey.current === pageKey) return
    reportedPageKey.current = pageKey
    track('surfaced', meetingId, isRecording)
  }, [pageKey, meetingId, isOffered, isRecording])

  return (nextTab: string, currentTab: string): void => {
    if (nextTab === 'live-insights' && currentTab !== 'live-insights') track('selected', meetingId, isRecording)
  }
}

function track(action: 'surfaced' | 'selected', meetingId: string | null, isRecording: boolean): void {
  reportEvent('live_insights_tab', action, { ...(meetingId && { meeting_id: meetingId }), is_recording: isRecording })
}
