import { optionalString } from '../model/index.ts'
import { isChunk } from '../turns/chunk-kinds.ts'
import type { BackgroundToolEvent } from './transport-options.ts'

/** Tool calls whose outputs come after their turn, when the engine would no longer find the call. Off without a listener. */
export class BackgroundToolCalls {
  readonly #backgroundToolCallIds = new Set<string>()
  readonly #report: ((event: BackgroundToolEvent) => void) | undefined

  constructor(report?: (event: BackgroundToolEvent) => void) {
    this.#report = report
  }

  track(ids: Iterable<string>): void {
    if (this.#report) for (const id of ids) this.#backgroundToolCallIds.add(id)
  }

  noteStart(chunk: unknown): void {
    if (!isChunk(chunk) || chunk.type !== 'tool-input-available' || chunk.runningInBackground !== true) return
    const { toolCallId, toolName, input } = chunk
    this.track([toolCallId])
    this.#report?.({ kind: 'started', toolCallId, toolName: optionalString(toolName) ?? '', input })
  }

  /** Answers whether the chunk was the output of such a call. */
  takeOutput(chunk: unknown): boolean {
    const isOutput = isChunk(chunk) && (chunk.type === 'tool-output-available' || chunk.type === 'tool-output-error')
    if (!isOutput || !this.#backgroundToolCallIds.delete(chunk.toolCallId)) return false
    this.#report?.({ kind: 'finished', toolCallId: chunk.toolCallId })
    return true
  }
}
