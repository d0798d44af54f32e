/*
 * Loads the backend's code once a meeting, a user and an organization are known, and ties the
 * result to exactly that combination. The effect stores the backend with its key, and the render
 * hands it out only while that key is still the wanted one.
 */
import { useEffect, useState } from 'react'
import type { LiveInsightAgentBackend } from '#packages/live-insights/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { loadLiveInsightAgentBackend } from './load-live-insight-agent-backend.ts'
import type { LiveInsightsSource } from './use-live-insights-source.ts'

/** The backend for a meeting: null when live insights are not wanted, undefined while it loads. */
export function useLiveInsightAgentBackend(
  meetingId: string | null,
  { enabled, userId, organizationId }: LiveInsightsSource
): LiveInsightAgentBackend | null | undefined {
  // A string, so that equal ids compare as equal between renders and the effect doesn't run again.
  const wanted = enabled && meetingId && userId && organizationId ? JSON.stringify([meetingId, userId, organizationId]) : null
  const [loaded, setLoaded] = useState<{ wanted: string; backend: LiveInsightAgentBackend }>()

  useEffect(() => {
    if (!wanted) return
    let isOvertaken = false
    // A load that ends after the ids have changed, or after unmounting, is dropped.
    const remember = (backend: LiveInsightAgentBackend) => isOvertaken || setLoaded({ wanted, backend })
    detach(loadLiveInsightAgentBackend().then(remember), 'load the live insights')
    return () => void (isOvertaken = true)
  }, [wanted])

  if (!wanted) return null
  return loaded?.wanted === wanted ? loaded.backend : undefined
}
