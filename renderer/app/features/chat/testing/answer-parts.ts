import type { UIMessage } from '#packages/chat-core/model/index.ts'

/** The parts are untyped, as tests also give those that no sound backend would send. */
export function answerOf(parts: unknown[]): UIMessage {
  return { id: crypto.randomUUID(), role: 'assistant', parts } as UIMessage
}

export function text(words: string) {
  return { type: 'text', text: words }
}

/** A call that has finished, unless the fields say otherwise. */
export function tool(name: string, fields: object = {}) {
  return { type: `tool-${name}`, toolCallId: crypto.randomUUID(), state: 'output-available', input: {}, output: 'ok', ...fields }
}
