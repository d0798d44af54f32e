/*
 * Runs the agent transport with the real chat engine against a played room, and checks what
 * reaches the screen, the log and the owner. Each test starts attached to an answer whose first
 * three chunks, seq 0 to 2, have arrived, so the next frame in order is seq 3. The number of dials
 * shows whether an answer was taken from held frames or asked for again.
 */
import { expect, test, vi } from 'vitest'
import { Chat } from '../engine/chat.ts'
import { more, opening, pass, PlayedRoom } from '../test-support/played-room.ts'
import { PartyKitAgentTransport } from './agent-transport.ts'

const failure = (errorText: string) => ({ type: 'error', stream_id: 's', seq: 3, data: { type: 'error', errorText } })

/** Attached to an answer that has begun. */
async function answering() {
  const room = new PlayedRoom()
  const onErrorFrame = vi.fn()
  const agent = { getAgentId: () => 'a1', getAgentName: () => 'Qa', multiTurnStream: true, onErrorFrame }
  const logger = { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() }
  const transport = new PartyKitAgentTransport({ ...room.options, ...agent, logger })
  room.chat = new Chat({ transport })
  await room.resume()
  await room.stream('s', 0, ...opening('First'))
  return { room, transport, onErrorFrame, logger }
}

test('an error leaves no cursor, and the "done" behind it does not end the next answer', async () => {
  const { room, onErrorFrame } = await answering()
  await room.send(failure('{"message":"Busy"}'))
  expect(onErrorFrame.mock.calls).toEqual([['Busy']])
  await room.resume()
  // The second dial follows the error, and its last_seq of -1 shows that the cursor was cleared.
  expect(room.dials[1]?.url.href).toMatch(/parties\/agent\/agent.Qa.a1\?.*last_stream_id=&last_seq=-1$/)
  await room.stream('s', 0, 'done')
  // The second "start" would open another message if it got through. One text, "Second!", shows
  // that it was dropped.
  await room.stream('s', 0, ...opening('Second', 'm3'), { type: 'start', messageId: 'm4' }, more('!'), 'done')
  expect(room.texts).toEqual(['First', 'Second!'])
})

test("a refused credential ends the stream, but is not the agent's failure", async () => {
  const { room, onErrorFrame } = await answering()
  await room.send(failure('{"details":{"error_code":"AUTH_TOKEN_EXPIRED"}}'))
  expect([room.chat.status, onErrorFrame.mock.calls]).toEqual(['error', []])
})

// The columns are the wait before attaching, the seq of the next frame, the texts and the dials.
// The early answer takes seq 0 to 2, so 3 continues it and 4 leaves a gap.
test.each([
  ['is held for the page', 10_000, 3, ['First', 'Early bird'], 1],
  ['is asked for again when it is old', 16_000, 3, ['First'], 2],
  ['is asked for again when a frame is missing', 0, 4, ['First'], 2]
])('an answer that begins before the page has attached %s', async (_, wait, nextSeq, texts, dials) => {
  const { room } = await answering()
  await room.stream('s', 3, 'done')
  await room.stream('s', 0, ...opening('Early', 'm3'))
  await room.stream('s', nextSeq, more(' bird'))
  await pass(wait)
  await room.resume()
  expect([room.texts, room.dials.length]).toEqual([texts, dials])
})

test('the log says which request a chunk without a reader was of, and which room is rejoined', async () => {
  const { room, logger } = await answering()
  await room.stream('s', 3, 'done')
  // Without a stream_id and seq the frame is not held but routed at once, which leads to the
  // warning.
  await room.send({ type: 'assistant_delta', message_request_id: 'r2', data: more('late') })
  expect(logger.warn).toHaveBeenLastCalledWith(
    'ASSISTANT_DELTA dropped: no active streamController',
    expect.objectContaining({ incomingMessageRequestId: 'r2', chunksReceivedSoFar: 3 })
  )
  // Logged by the first resume, before any dial, hence the null room and request.
  expect(logger.info).toHaveBeenCalledWith(
    'Agent reconnect to in-flight stream attempted',
    expect.objectContaining({ roomId: 'agent.Qa.a1', connectedRoomId: null, priorMessageRequestId: null })
  )
})

test('the engine does not wait for a transport that is gone', async () => {
  const { room, transport } = await answering()
  transport.dispose()
  await pass()
  // No timer left means that neither a heartbeat nor a redial goes on.
  expect([room.chat.status, vi.getTimerCount()]).toEqual(['ready', 0])
})
