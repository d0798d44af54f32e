/*
 * Checks how `ReplyChunks` folds the chunks of a subagent into the transcript that a continued
 * message already holds.
 */
import { expect, test } from 'vitest'
import type { ChatChunk, UIMessage } from '../model/index.ts'
import { ReplyChunks } from './reply-chunks.ts'

test("a subagent's chunks grow its transcript, also one of an earlier stream, and leave what was shown as it was", () => {
  const transcript = { type: 'data-subagent-transcript', id: 's', data: { parts: [{ kind: 'tool', toolCallId: 'c', state: 'running' }] } }
  const chunks = new ReplyChunks({ id: 'm', role: 'assistant', parts: [transcript] } as UIMessage)
  const ofSubagent = (chunk: ChatChunk) => chunks.adapt({ ...chunk, parentToolCallId: 's' }).at(-1)
  const first = ofSubagent({ type: 'text-delta', id: 't', delta: 'A' })
  ofSubagent({ type: 'text-delta', id: 't', delta: 'B' })
  // Call `c` is known only from the continued message, so its turn to `error` shows that the first
  // `adapt` loaded the stored transcript.
  const last = ofSubagent({ type: 'tool-output-error', toolCallId: 'c', errorText: '' })
  // `first` is compared after two more chunks went in. It still reads `running` and `A` because
  // each part carries copies of the entries.
  expect([first, last]).toMatchObject([
    { id: 's', data: { parts: [{ state: 'running' }, { text: 'A' }] } },
    { id: 's', data: { parts: [{ state: 'error' }, { text: 'AB' }] } }
  ])
  // A request to the user passes through unchanged despite its parent id.
  const request: ChatChunk = { type: 'data-tool-approvals-request', data: { toolRequests: [{ toolCallId: 'd' }] } }
  expect(ofSubagent(request)).toMatchObject(request)
})
