import type { ChatToolPart } from '#packages/chat-core/model/index.ts'

export function isToolRunning({ state }: ChatToolPart): boolean {
  return state === 'input-streaming' || state === 'input-available'
}

/** A call that failed or was denied is neither running nor finished. */
export function isToolFinished({ state }: ChatToolPart): boolean {
  return state === 'output-available'
}
