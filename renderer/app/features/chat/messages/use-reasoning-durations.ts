import { useEffect, useState } from 'react'
import { ungrouped, type RenderNode } from '../pipeline/render-nodes.ts'

/** Times the reasoning of one answer as it is seen to stream. Answers with what tells the milliseconds of a run. */
export function useReasoningDurations(nodes: RenderNode[]): (rid: number) => number | undefined {
  const [runs] = useState(() => new Map<number, { startedAt: number; totalMs?: number }>())
  useEffect(() => {
    for (const node of ungrouped(nodes)) {
      if (node.kind !== 'reasoning') continue
      const run = runs.get(node.rid)
      if (node.state === 'streaming') runs.set(node.rid, { startedAt: run?.startedAt ?? Date.now() })
      else if (run) run.totalMs ??= Date.now() - run.startedAt
    }
  }, [nodes, runs])

  return (rid) => {
    const run = runs.get(rid)
    return run && (run.totalMs ?? Date.now() - run.startedAt)
  }
}
