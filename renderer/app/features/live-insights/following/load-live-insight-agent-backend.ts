import type { LiveInsightAgentBackend } from '#packages/live-insights/index.ts'

/** Its code is loaded only when live insights are on and there is a meeting. */
export async function loadLiveInsightAgentBackend(): Promise<LiveInsightAgentBackend> {
  return (await import('./create-real-agent-backend.ts')).createRealAgentBackend()
}
