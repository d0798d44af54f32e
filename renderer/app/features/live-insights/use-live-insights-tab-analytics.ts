/*
 * Reports when a page first offers the live insights tab, and when the user moves to it. The first
 * happens in an effect, the second in the function handed to the page.
 */
import { useEffect, useRef } from 'react'
import { trackLiveInsightsTabSelected, trackLiveInsightsTabSurfaced } from './live-insights-analytics.ts'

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
    // The key is stored only once the tab is offered, so a later offer still counts. Withdrawing
    // and offering again under the same key reports nothing new.
    if (!isOffered || reportedPageKey.current === pageKey) return
    reportedPageKey.current = pageKey
    trackLiveInsightsTabSurfaced(propertiesOf(meetingId, isRecording))
  }, [pageKey, meetingId, isOffered, isRecording])

  return (nextTab: string, currentTab: string): void => {
    if (isLiveInsightsTabSelection(nextTab, currentTab)) trackLiveInsightsTabSelected(propertiesOf(meetingId, isRecording))
  }
}

function isLiveInsightsTabSelection(nextTab: string, currentTab: string): boolean {
  return nextTab === 'live-insights' && currentTab !== 'live-insights'
}

function propertiesOf(meetingId: string | null, isRecording: boolean) {
  // Without a meeting the property is left out rather than sent as null.
  return { ...(meetingId && { meeting_id: meetingId }), is_recording: isRecording }
}
