/*
 * Names the usage reports of live insights in one place, so callers pass only typed properties.
 */
import { reportEvent } from '#packages/openapi-client/index.ts'

interface TabProperties {
  /**
   * Absent when the page has no meeting yet.
   */
  meeting_id?: string
  is_recording: boolean
}

export function trackLiveInsightsTabSurfaced(properties: TabProperties): void {
  reportEvent('live_insights_tab', 'surfaced', { ...properties })
}

export function trackLiveInsightsTabSelected(properties: TabProperties): void {
  reportEvent('live_insights_tab', 'selected', { ...properties })
}

export function trackLiveInsightsCardOpened(properties: { meeting_id: string; card_kind: 'slot' | 'feed'; is_live: boolean }): void {
  // The two names reach the analytics sink joined, as live_insights_card_opened.
  reportEvent('live_insights_card', 'opened', properties)
}
