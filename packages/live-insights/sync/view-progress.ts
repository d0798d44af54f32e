import type { AgentViewEnvelope } from '../view/agent-view.ts'
import { parseViewVersion } from '../view/view-version.ts'

const FINISHED_ANALYSIS_STATES = ['completed', 'failed']
const SETTLED_ANALYSIS_STATES = ['caught_up', ...FINISHED_ANALYSIS_STATES]

export interface ViewProgress {
  version: bigint | null
  isLive: boolean
  /** The agents have worked through all that was said so far. */
  settled: boolean
  /** The agents expect no more. */
  finished: boolean
}

export function viewProgress({ sync, is_live: isLive }: AgentViewEnvelope): ViewProgress {
  if (!sync) return { version: null, isLive, settled: !isLive, finished: !isLive }
  return {
    version: parseViewVersion(sync.view_version),
    isLive,
    settled: SETTLED_ANALYSIS_STATES.includes(sync.analysis_state),
    finished: FINISHED_ANALYSIS_STATES.includes(sync.analysis_state)
  }
}
