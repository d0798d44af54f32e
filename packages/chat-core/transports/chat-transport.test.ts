/*
 * Plays a chat engine and its transport against a simulated room, and checks what the user would
 * read, what the room hears and how often it is dialled. A test opens a page, usually with an
 * answer half streamed, then feeds numbered frames, breaks the connection or moves the clock with
 * pass. The page, its room and its chat share one state, so the order of the steps within a test
 * is the scenario itself. The groups cover frames, dialling, credentials, stops and resyncs, and
 * the last test covers the log of a stall.
 */
import { describe, expect, test, vi } from 'vitest'
import { ChatService } from '#packages/openapi-client/index.ts'
import { Chat } from '../engine/chat.ts'
import { isContinuedReplyStart, type BackendChatMessage } from '../model/index.ts'
import { more, opening, pass, PlayedRoom, rowsOf } from '../test-support/played-room.ts'
import { PartyKitChatTransport } from './chat-transport.ts'
import type { ChatTransportOptions } from './transport-options.ts'

const failure = (errorText: string) => ({ type: 'error', data: { type: 'error', errorText } })
/**
 * The error code sits inside a JSON string, not in the frame itself. The transport has to parse it
 * out before it can tell an expired credential, which starts a recovery, from an error that ends
 * the turn.
 */
const EXPIRED = failure('{"details":{"error_code":"AUTH_TOKEN_EXPIRED"}}')
const resync = (reason: string) => ({ type: 'resync_required', reason })

/**
 * The given options are spread last, so a test can replace any default. With the default id the
 * chat already exists, and a question dials its room without creating a chat first.
 */
function open(options: Partial<ChatTransportOptions> = {}) {
  const room = new PlayedRoom()
  const transport = new PartyKitChatTransport({
    ...room.options,
    getChatId: () => 'c1',
    // The arrow looks readHistory up at each call, so a test may replace it on the room after the
    // transport has been built.
    fetchChatMessages: () => room.readHistory(),
    ...options
  })
  const chat = (room.chat = new Chat({ transport }))
  // Drops the answer of requestUserStop and lets pending work run. A test that needs the answer
  // calls the transport itself.
  const stop = async () => {
    transport.requestUserStop()
    await pass()
  }
  return { room, transport, chat, stop }
}

/** A chat in the middle of its first answer. */
async function answering(options?: Partial<ChatTransportOptions>) {
  const page = open(options)
  const id = await page.room.ask('Q')
  // The opening takes the sequence numbers 0 to 2, which is why the tests carry this reply on at
  // 3.
  await page.room.stream(id, 0, ...opening('Half'))
  return { ...page, id }
}

describe('frames', () => {
  test('repeats, strangers and nonsense change nothing, and a gap dials again with the cursor', async () => {
    const { room, id, chat } = await answering()
    await room.send('not JSON', 'null', `{"type":"assistant_delta","data":{"type":"text-delta","id":"t","delta":"!","__proto__":{}}}`)
    await room.stream('another', 3, more(' foreign'))
    // Number 2 has been applied already, so its text is dropped as a repeat. The bare 7 that
    // follows has number 3: it is no usable chunk, yet it moves the cursor to 3.
    await room.stream(id, 2, more(' again'), 7)
    // With the cursor at 3 the next frame should be 4, so 5 reveals a gap. Its text is not
    // applied, and the new dial asks for what follows 3.
    await room.stream(id, 5, more(' early'))
    expect(room.dials.at(-1)?.url.href).toMatch(
      new RegExp(`^wss://rooms.example/parties/chat/c1\\?_pk=.+&session=cookie&client_type=test&last_stream_id=${id}&last_seq=3$`)
    )
    await room.stream(id, 4, more(' and'), more(' whole'), 'done')
    // The room has heard one frame, the question. It is not repeated on the second socket, because
    // its answer had begun.
    expect([room.texts, chat.status, room.heard.length]).toEqual([['Q', 'Half and whole'], 'ready', 1])
  })

  // A plain text is shown as it is, and a JSON text gives its message. JSON with only a code, or a
  // frame without data, falls back to the general sentence.
  test.each([
    [failure('Out of order'), 'Out of order'],
    [failure('{"message":"Too many questions","details":{}}'), 'Too many questions'],
    [failure('{"details":{"error_code":"X"}}'), 'Something went wrong. Please try again.'],
    [failure(''), 'Something went wrong. Please try again.'],
    [{ type: 'error', data: null }, 'Something went wrong. Please try again.']
  ])('the error frame %j reads "%s"', async (frame, text) => {
    const { room, chat, transport } = await answering()
    await room.send(frame)
    expect([chat.error?.message, transport.isConnected()]).toEqual([text, false])
  })

  test('a reply that is carried on after its background call is taken up, and no other', async () => {
    const { room, id, chat } = await answering({
      onBackgroundToolCall: () => {},
      onUnclaimedStream: ({ firstChunk }) => {
        const isOurs = isContinuedReplyStart({ firstChunk, messages: chat.messages })
        // The transport stores the adopted turn only after this callback has returned true. The
        // microtask puts the resume behind that, so that there is a stream to hand over.
        if (isOurs) queueMicrotask(() => void chat.resumeStream())
        return isOurs
      }
    })
    await room.stream(id, 3, { type: 'tool-input-available', toolCallId: 'b', toolName: 'dig', runningInBackground: true }, 'done')
    // This stream starts a message of its own, so the callback refuses it and its text never
    // shows.
    await room.stream('elsewhere', 0, ...opening('Foreign', 'm7'), 'done')
    // The output of call b comes first and marks the stream as the continuation. The slice removes
    // the opening's own first chunk, as a tool output stands in its place.
    await room.stream('later', 0, { type: 'tool-output-available', toolCallId: 'b' }, ...opening(' and more').slice(1), 'done')
    expect([room.texts, room.dials.length, chat.status]).toEqual([['Q', 'Half and more'], 1, 'ready'])
  })

  test('a decision carries its reply on, also when a question has failed since', async () => {
    const { room, id, chat, transport } = await answering()
    await room.stream(id, 3, { type: 'tool-input-available', toolCallId: 'a', toolName: 'update' }, 'done')
    // The failed question now stands last in the chat. The resumed turn must therefore look for
    // the last assistant message, or the reply would not be joined to "Half".
    await room.ask('Lost')
    await room.send(failure('Busy'))
    const data = { a: { type: 'tool_approved', tool_name: 'update', modified_args: null } } as const
    transport.sendDeferredToolResponse({ type: 'deferred_tool_response', agent_name: 'crm', data })
    await room.resume()
    await room.stream('next', 0, ...opening(', done'), { type: 'tool-output-available', toolCallId: 'a' }, 'done')
    expect([room.texts, chat.status]).toEqual([['Q', 'Half, done', 'Lost'], 'ready'])
  })

  // After 10 s the resumed turn still waits, and the reply flows into it. After 200 s that turn is
  // over, so the late reply arrives unclaimed and has to be adopted through the callback.
  test.each([
    [10_000, 'waits for its reply'],
    [200_000, 'takes its reply up when it comes after all']
  ])('a decision whose reply begins after %i ms %s', async (delay) => {
    const decided = [
      { type: 'TOOL_CALL', tool_id: 'a', tool_name: 'update' },
      { type: 'TOOL_APPROVAL', tool_id: 'a', tool_name: 'update', approved: true }
    ]
    const { room, id, chat, transport } = await answering({
      onUnclaimedStream: ({ firstChunk }) => {
        const isOurs = chat.status === 'ready' && isContinuedReplyStart({ firstChunk, messages: chat.messages })
        if (isOurs) queueMicrotask(() => void chat.resumeStream())
        return isOurs
      }
    })
    // Without answers to its pings the transport would take the peer for dead during the long wait
    // and dial again.
    room.answersPings = true
    await room.stream(id, 3, { type: 'tool-input-available', toolCallId: 'a', toolName: 'update' }, 'done')
    room.isStreaming = false
    // The history shows the call as approved but without an output, so a reply to it can still be
    // expected.
    room.readHistory = async () => [rowsOf('Q')[0]!, { id: 'm1', role: 'assistant', content: [{ type: 'TEXT', text: 'Half' }, ...decided] }]
    const data = { a: { type: 'tool_approved', tool_name: 'update', modified_args: null } } as const
    transport.sendDeferredToolResponse({ type: 'deferred_tool_response', agent_name: 'crm', data })
    await room.resume()
    await pass(delay)
    // The start chunk names no message, so the reply has to be recognised from the decided call at
    // the end of the chat.
    await room.stream('next', 0, { type: 'start' }, ...opening(', done').slice(1), 'done')
    expect([room.texts, chat.status]).toEqual([['Q', 'Half, done'], 'ready'])
  })

  test('a message in the middle of a reply takes over when its own reply begins', async () => {
    const { room, transport } = await answering()
    const id = await transport.sendMidTurnMessage({ message: { id: 'u', role: 'user', parts: [{ type: 'text', text: 'Also' }] } })
    // Only one follow-up can be queued, so a second is refused until this one has taken over or
    // failed with the turn.
    expect([room.heard.at(-1)?.payload?.mid_turn, transport.canSendMidTurn()]).toEqual([true, false])
    await room.stream(id, 0, ...opening('Second', 'm3'), 'done')
    // The first frame of the follow-up ended the running turn. The engine gets the new stream only
    // when it resumes.
    await room.resume()
    // "Also" is missing because the message went straight to the transport, past the engine that
    // keeps the list.
    expect(room.texts).toEqual(['Q', 'Half', 'Second'])
  })

  test('a message in the middle of a reply that the room refuses waits with its error until the reply has ended', async () => {
    const { room, id, chat, transport } = await answering()
    const refused = await transport.sendMidTurnMessage({ message: { id: 'u', role: 'user', parts: [{ type: 'text', text: 'Also' }] } })
    // The frame carries the follow-up's id, so the error is written into that waiting stream and
    // the running reply goes on.
    await room.send({ ...failure('{"message":"Busy"}'), stream_id: refused, seq: 0 })
    // A new socket repeats a queued follow-up only while its stream is open. This one was closed
    // by the refusal, hence the count of 1 below.
    await room.hangUp()
    await pass(2000)
    await room.stream(id, 3, more(' and whole'), 'done')
    expect([room.texts, chat.status, transport.hasPromotedMidTurnStream()]).toEqual([['Q', 'Half and whole'], 'ready', true])
    await room.resume()
    expect([chat.error?.message, room.heard.filter(({ payload }) => payload?.mid_turn).length]).toEqual(['Busy', 1])
  })

  test('a reply that has ended before its page takes it up is whole', async () => {
    // The callback claims the stream but resumes nothing, so the reply is complete before the
    // engine asks for it. The stream has to keep its chunks until then.
    const { room, id } = await answering({ onUnclaimedStream: () => true })
    await room.stream(id, 3, 'done')
    await room.stream('later', 0, ...opening('Second', 'm3'), 'done')
    await room.resume()
    expect([room.texts, room.dials.length]).toEqual([['Q', 'Half', 'Second'], 1])
  })
})

describe('the connection', () => {
  test('a room that cannot be reached is dialled five times', async () => {
    const { room, chat } = open()
    room.isReachable = false
    await room.ask('Q')
    await pass(60_000)
    expect([chat.error?.message, room.dials.length]).toEqual(["Couldn't connect. Please try again.", 5])
  })

  // Both codes lead to new dials first, and the turn fails when these are used up. The timer count
  // of 0 shows that no retry or heartbeat outlives the turn.
  test.each([1006, 4409])('a room that closes with %i and stays away ends the turn', async (code) => {
    const { room, chat } = await answering()
    room.isReachable = false
    await room.hangUp(code)
    await pass(60_000)
    expect([chat.error?.message, vi.getTimerCount()]).toEqual(['Connection lost. Your message may be incomplete. Please try again.', 0])
  })

  test('a silent peer is left after two missed pongs, and the question goes out again until its answer begins', async () => {
    const { room } = open()
    const id = await room.ask('Q')
    await pass(60_000)
    // The pong resets the count. Another 60 s of silence are then survived, and the 30 s after
    // that bring the second dial.
    await room.send('pong')
    await pass(60_000)
    expect(room.dials).toHaveLength(1)
    await pass(30_000)
    await room.stream(id, 0, ...opening('A'))
    await room.hangUp()
    await pass(2000)
    const questions = room.heard.flatMap(({ payload }) => payload?.message_request_id ?? [])
    // The second socket repeats the question, since no answer had begun. The third does not,
    // because the opening had arrived by then.
    expect([room.dials.length, questions]).toEqual([3, [id, id]])
  })

  test("a new chat's room is dialled while its question is typed, and left when nobody goes on", async () => {
    const { room, transport } = open({ getChatId: () => null, isNewChatPreOpenEnabled: () => true })
    const create = vi.spyOn(ChatService, 'createChatApiV1ChatPost')
    // The reply echoes the request body, so the created chat keeps the id that the client
    // proposed, whose room is already dialled.
    create.mockImplementation((async ({ body }: { body: object }) => ({ data: body })) as never)
    transport.prepareNewChat()
    await pass(60_000)
    expect(transport.isConnected()).toBe(false)
    transport.prepareNewChat()
    await pass()
    await room.ask('Q')
    // The first dial was closed unused and the second one serves the question, so there is no
    // third. The ping right behind the question checks that a socket opened in advance is still
    // alive.
    expect([room.dials.length, room.heard.slice(-2).map(({ type }) => type)]).toEqual([2, ['user_message', 'ping']])
  })

  test('a chat that is closed while it is being created dials nothing', async () => {
    const onChatCreated = vi.fn()
    const { room, transport } = open({ getChatId: () => null, onChatCreated })
    vi.spyOn(ChatService, 'createChatApiV1ChatPost').mockImplementation((async () => {
      // Disposing inside the request puts the close between the creation and the dial, where the
      // transport has to check again whether its turn still stands.
      transport.dispose()
      return { data: { chat_id: 'c1' } }
    }) as never)
    await room.ask('Q')
    expect([room.dials, onChatCreated.mock.calls, room.chat.status]).toEqual([[], [], 'ready'])
  })
})

describe('the credential', () => {
  test('a refresh that throws counts as none', async () => {
    const refreshAuthToken = vi.fn(() => Promise.reject(new Error('Offline')))
    const { room, chat } = await answering({ refreshAuthToken })
    await room.send(EXPIRED)
    await pass(1500)
    expect([chat.error?.message, refreshAuthToken.mock.calls.length]).toEqual([
      'Your session expired. Please refresh the page to continue.',
      3
    ])
  })

  test("a refreshed one does not hide the owner's next", async () => {
    let own = 'first'
    const { room } = await answering({ getAuthToken: () => own, refreshAuthToken: async () => 'refreshed' })
    await room.send(EXPIRED)
    // The owner's credential has changed since the refresh, so the next dial must prefer it to the
    // refreshed one.
    own = 'newest'
    await room.hangUp()
    await pass(2000)
    expect(room.dials.map(({ url }) => url.searchParams.get('session'))).toEqual(['first', 'refreshed', 'newest'])
  })
})

describe('a stop', () => {
  const stopsIn = (room: PlayedRoom) => room.heard.filter(({ type }) => type === 'stop')

  test('ends the turn when the room has ended the run, and not before', async () => {
    const { room, id, chat, stop } = await answering()
    room.answersPings = true
    await stop()
    // Stays below the 20 s after which an unconfirmed stop ends the turn locally.
    await pass(10_000)
    await room.stream(id, 3, more(' more'))
    expect([chat.status, stopsIn(room)]).toEqual(['streaming', [{ type: 'stop', stream_id: id }]])
    await room.stream(id, 4, 'done')
    expect([room.texts, chat.status]).toEqual([['Q', 'Half more'], 'ready'])
    await room.hangUp()
    await pass(60_000)
    expect([stopsIn(room).length, vi.getTimerCount()]).toEqual([1, 0])
  })

  test('is written again when its socket only looked open', async () => {
    const { room, id, chat, stop } = await answering()
    await stop()
    // The room answers no pings yet, so the stop's check finds the socket dead and dials again.
    // The stop is then written a second time.
    await pass(2500)
    room.answersPings = true
    await pass()
    expect([room.dials.length, stopsIn(room).length, chat.status]).toEqual([2, 2, 'streaming'])
    await room.stream(id, 3, 'done')
    expect(chat.status).toBe('ready')
  })

  test('that no room confirms ends the turn after 20 s, and is still heard before the next question', async () => {
    const onStopUnconfirmed = vi.fn()
    const { room, id, chat, stop } = await answering({ onStopUnconfirmed })
    room.isReachable = false
    await room.hangUp()
    await stop()
    await pass(19_000)
    expect(chat.status).toBe('streaming')
    await pass(1000)
    expect([chat.status, chat.error, onStopUnconfirmed.mock.calls]).toEqual(['ready', undefined, [[true]]])
    expect(room.logged.map(({ message }) => message)).toContain('Stop not confirmed by server; ended stream locally')

    room.isReachable = room.answersPings = true
    room.heard.length = 0
    await room.ask('Q2')
    await pass(10_000)
    // The room sends the old run from its start.
    await room.stream(id, 0, ...opening('Half'), 'done')
    expect(room.heard.map(({ type }) => type).filter((type) => type !== 'ping')).toEqual(['stop', 'user_message'])
    expect(stopsIn(room)).toEqual([{ type: 'stop', stream_id: id }])
    expect([room.texts, onStopUnconfirmed.mock.calls]).toEqual([
      ['Q', 'Half', 'Q2'],
      [[true], [false]]
    ])
  })

  test('whose run has ended unnoticed is settled by asking the room', async () => {
    const { room, chat, stop } = await answering()
    room.answersPings = true
    // No last frame will come, so only the room's answer about its status can end this turn.
    room.isStreaming = false
    await stop()
    await pass(5000)
    expect([room.texts, chat.status]).toEqual([['Q', 'Half'], 'ready'])
  })

  test('of a question that has yet to begin is for whatever the room does, and for the run by name should it begin all the same', async () => {
    const { room, chat, stop } = open()
    room.answersPings = true
    const id = await room.ask('Q')
    await stop()
    // No stream has begun, so the stop can name none. The first frame of the run supplies the name
    // for the second stop.
    expect(stopsIn(room)).toEqual([{ type: 'stop' }])
    await room.stream(id, 0, ...opening('Late'))
    expect(stopsIn(room).slice(1)).toEqual([{ type: 'stop', stream_id: id }])
    await room.stream(id, 3, 'done')
    expect(chat.status).toBe('ready')
  })

  test('from before an outage leaves the next question alone', async () => {
    const { room, chat, stop } = open()
    room.answersPings = true
    await room.ask('Q')
    room.isReachable = false
    await room.hangUp()
    await stop()
    await pass(20_000)
    expect(chat.status).toBe('ready')

    room.isReachable = true
    room.heard.length = 0
    await room.ask('Q2')
    await pass(10_000)
    const next = room.heard.findLast(({ payload }) => payload)!.payload!.message_request_id
    // A stop without a name would hit whatever runs. Repeated on this new socket it would end Q2,
    // so only the question may be repeated.
    await room.hangUp()
    await pass(10_000)
    await room.stream(next, 0, ...opening('A'), 'done')
    expect(room.heard.map(({ type }) => type).filter((type) => type !== 'ping')).toEqual(['stop', 'user_message', 'user_message'])
    expect([room.texts.slice(-2), chat.status]).toEqual([['Q2', 'A'], 'ready'])
  })

  test('of a reply without a name goes out before the next question only', async () => {
    const { room, transport, stop } = await answering()
    room.answersPings = true
    await room.stream(room.heard.at(-1)!.payload!.message_request_id, 3, 'done')
    // A resumed turn that has received nothing knows no stream id, so its stop has no name either.
    await room.resume()
    room.isReachable = false
    await room.hangUp()
    await stop()
    await pass(20_000)
    room.isReachable = true
    room.heard.length = 0
    await room.ask('Q2')
    await pass(10_000)
    await room.hangUp()
    await pass(10_000)
    const heard = room.heard.map(({ type }) => type).filter((type) => type !== 'ping')
    expect([heard, transport.isConnected()]).toEqual([['stop', 'user_message', 'user_message'], true])
  })

  test('names its stream, also when a resync has cleared the cursor', async () => {
    const { room, id, stop } = await answering()
    room.readHistory = async () => rowsOf('Q', 'Half')
    await room.send(resync('gap_detected'))
    await stop()
    expect(stopsIn(room)).toEqual([{ type: 'stop', stream_id: id }])
  })

  test('arrives when the credential could not be renewed at first', async () => {
    const { room, stop } = await answering({ refreshAuthToken: async () => null })
    await room.send(EXPIRED)
    // The stop falls into the running recovery. It stays owed when that fails, and goes out on a
    // later socket.
    await stop()
    await pass(6000)
    expect(stopsIn(room)).toHaveLength(1)
  })

  test('takes a question back that the room has not heard of', async () => {
    const { room, transport, chat } = open()
    room.isReachable = false
    await room.ask('Q')
    // The question was never written to a socket, so the turn ends at once and true tells the
    // caller that it can be taken back.
    expect(transport.requestUserStop()).toBe(true)
    await pass()
    expect([chat.status, room.heard]).toEqual(['ready', []])
  })
})

describe('a resync', () => {
  test.each([true, undefined])('after the fourth gap does not take half an answer for the whole (streaming: %s)', async (isStreaming) => {
    const { room, id, chat } = await answering()
    room.isStreaming = isStreaming
    room.readHistory = async () => rowsOf('Q', 'Half and')
    // Number 9 is ahead of the cursor each time. The fourth gap gives the cursor up, and -1 asks
    // for the reply from its start.
    for (let gap = 0; gap < 4; gap++) await room.stream(id, 9, more('?'))
    expect([chat.status, room.dials.at(-1)?.url.searchParams.get('last_seq')]).toEqual(['streaming', '-1'])
    // The replay begins at 0 and replaces the text taken from the history, so "Half" is not
    // doubled.
    await room.stream(id, 0, ...opening('Half'), more(' and whole'), 'done')
    expect(room.texts).toEqual(['Q', 'Half and whole'])
  })

  test('that finds another reply running ends the turn from the history and follows that reply', async () => {
    const { room } = await answering()
    room.readHistory = async () => rowsOf('Q', 'Half and whole', 'Q2', 'Sec')
    await room.send(resync('stream_mismatch'))
    await room.stream('other', 0, ...opening('Second', 'm3'), 'done')
    expect(room.texts).toEqual(['Q', 'Half and whole', 'Q2', 'Second'])
  })

  test.each(['a new question', 'the close of the chat'])('has no say after %s', async (event) => {
    const { room, id, stop, transport } = await answering()
    let arrive = (_rows: BackendChatMessage[]) => {}
    // Holds the history back until arrive is called, so that the rows come after the event.
    room.readHistory = () => new Promise((resolve) => (arrive = resolve))
    await room.send(resync('gap_detected'))
    if (event === 'a new question') {
      await stop()
      await room.stream(id, 3, 'done')
      await room.ask('Q2')
    } else transport.dispose()
    const before = [room.texts, room.dials.length]
    arrive(rowsOf('Stale'))
    await pass()
    expect([room.texts, room.dials.length]).toEqual(before)
  })

  test('is served three times for each question, and then given up', async () => {
    const { room, id, chat } = await answering()
    for (let times = 0; times < 3; times++) await room.send(resync('gap_detected'))
    await room.stream(id, 0, ...opening('Half'), 'done')
    // A new question resets the count, so three more resyncs are served and the fourth fails the
    // turn.
    await room.ask('Q2')
    for (let times = 0; times < 3; times++) await room.send(resync('gap_detected'))
    expect(chat.status).toBe('submitted')
    await room.send(resync('gap_detected'))
    expect(chat.error?.message).toBe('Connection lost. Your message may be incomplete. Please try again.')
  })

  test('that cannot read the history leaves the messages', async () => {
    const { room, chat } = await answering()
    room.readHistory = () => Promise.reject(new Error('500'))
    await room.send(resync('gap_detected'))
    expect([room.texts, chat.error?.message]).toEqual([['Q', 'Half'], 'Connection lost. Your message may be incomplete. Please try again.'])
  })

  test('ends a turn whose run has died without a last frame', async () => {
    const { room, chat } = await answering()
    room.isStreaming = false
    room.readHistory = async () => rowsOf('Q', 'Half and no more')
    // The pongs keep the socket alive, so that the silence of the reply, not of the peer, makes
    // the transport ask about the run.
    for (let beat = 0; beat < 5; beat++) await pass(30_000).then(() => room.send('pong'))
    expect([room.texts, chat.status]).toEqual([['Q', 'Half and no more'], 'ready'])
  })
})

test('a stall is logged as one span, which only content closes', async () => {
  const { room } = open()
  const id = await room.ask('Q')
  await pass(7000)
  // Usage data is a chunk but no content, so the span stays open until the answer arrives.
  await room.stream(id, 0, { type: 'data-llm-call-usage', data: {} })
  await pass(2000)
  await room.stream(id, 1, ...opening('A'))
  const spans = room.logged.filter(({ message }) => message === 'Stall span')
  expect(spans).toMatchObject([{ phase: 'open' }, { phase: 'update' }, { phase: 'close', closeReason: 'content', chunksDuringGap: 2 }])
  expect(new Set(spans.map(({ gapId }) => gapId)).size).toBe(1)
  // The session value is part of the dialled address and must not reach the log.
  expect(JSON.stringify(room.logged)).not.toContain('cookie')
})
