/*
 * Runs the live insights from end to end against a started backend: sentences go in through the
 * transcript service, and findings come out through the view, the reviews and the rooms. The
 * backend and its records are shared by all tests, so nearly every test records a call of its own
 * and reads only that meeting. Reading a view makes a pass at once, which is why most tests need
 * no waiting. Only the test of the rooms depends on the delayed pass and has to wait for frames.
 */
import { once } from 'node:events'
import { afterAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import {
  parseAgentView,
  parseRoomFrame,
  selectLiveInsightAgentsView,
  type AgentViewEnvelope,
  type ItemActionResult,
  type RoomFrame
} from '#packages/live-insights/index.ts'
import { addMeeting } from '../meetings/new-meeting.ts'
import { startBackend } from '../start-backend.ts'
import { TestClient } from '../test-client.ts'

const backend = await startBackend()
afterAll(() => backend.close())
/**
 * Mara records the calls. Priya may see them but not edit them, which the tests of reviews and of
 * the rooms build on.
 */
const [mara, priya] = [new TestClient(backend), new TestClient(backend, 'priya')]
const pathOf = (meetingId: string) => `/api/v1/live_insight_agents/meetings/${meetingId}`

/**
 * The request itself makes the agents go through the transcript, so the items are up to date with
 * the last sentence said. An unknown slot key makes this throw instead of giving an empty list.
 */
async function itemsOf(meetingId: string, slotKey: string, client = mara) {
  const view = parseAgentView((await client.send('GET', `${pathOf(meetingId)}/view`)).body)
  return view!.agents.flatMap(({ slots }) => slots).find(({ key }) => key === slotKey)!.items
}

async function record() {
  const now = new Date().toISOString()
  const { id } = addMeeting(backend.records, mara.userId, { title: 'A call', starts_at: now, ends_at: now })
  const { session_id } = (await mara.call('LocalMeetingSessionService', 'startLocalMeetingSession', { body: { meeting_id: id } })).body
  // Both belong to this one call and grow with each sentence, so sentences have to be said one
  // after the other, in the order in which they are meant to be heard.
  let [seq, start_ms] = [0, 0]
  return {
    id,
    say(text: string, speaker_role: 'seller' | 'customer' = 'customer', pauseMs = 10_000) {
      // The pause comes before the sentence: with the default, the first starts at 10,000 ms and
      // the second at 20,000 ms.
      start_ms += pauseMs
      // The properties are evaluated from left to right, so seq already holds the raised number:
      // the first sentence is s1 with seq 1.
      const live_metadata = { segment_id: `s${++seq}`, speaker_role, start_ms, end_ms: start_ms + 2000, seq }
      const body = { reference_id: session_id, reference_id_type: 'local', text, speaker: 'Dana', language: 'en', live_metadata } as const
      return mara.call('TranscriptService', 'attachTextToTranscript', { body })
    },
    view: (query = '') => mara.send<AgentViewEnvelope>('GET', `${pathOf(id)}/view${query}`),
    // Unless a test says otherwise, the device reports the number of the last sentence said, which
    // means that nothing is still on its way.
    capture: async (action: string, last_seq = seq, client = mara) =>
      (await client.send('POST', `${pathOf(id)}/capture`, { recording_session_id: session_id, action, last_seq })).status,
    end: () => mara.call('LocalMeetingSessionService', 'endLocalMeetingSession', { body: { session_id } })
  }
}

function visit(meetingId: string, cookie: string) {
  // Only the first "http" is replaced, so an origin with https would become wss.
  const socket = new WebSocket(`${backend.origin.replace('http', 'ws')}/parties/meeting_insights/${meetingId}?session=${cookie}`)
  const frames: (RoomFrame | null)[] = []
  socket.on('message', (data: Buffer) => frames.push(parseRoomFrame(data.toString())))
  // The listener for the close is set up at once, so a refusal right after the upgrade is not
  // missed, even if a test awaits it much later.
  return { frames, closed: once(socket, 'close').then(([code]) => code as number) }
}

// Each row gives a sentence of the buyer, the slot it belongs to, the expected state and the
// values of the fields in their order. A list within the list is a field that can hold several
// people. Names said in lower case are expected with a capital, and "Dana" is the speaker,
// expected where the buyer speaks for themselves.
it.each([
  ['We have a budget of fifty five thousand dollars.', 'budget', 'confirmed', ['fifty five thousand dollars']],
  ['Yes we have forty thousand euros for this year.', 'budget', 'confirmed', ['forty thousand euros']],
  ['We could pay fifteen k a year.', 'budget', 'confirmed', ['fifteen k']],
  ['It has to stay below our limit of eight hundred a month.', 'budget', 'confirmed', ['eight hundred a month']],
  ["I'll run it by my vp rachel.", 'decision', 'confirmed', [['Rachel']]],
  ['The decision is not mine it is up to our c f o.', 'decision', 'confirmed', [['Our c f o']]],
  ["I don't know our budget yet.", 'budget', 'buyer_unknown', []],
  ["I'd rather not say what the budget is.", 'budget', 'declined', []],
  ['I decide that together with our CFO.', 'decision', 'confirmed', [['Dana']]],
  ['Helen signed the contract not me.', 'decision', 'confirmed', [['Helen']]],
  ['We need a planner for the night shift.', 'need', 'confirmed', ['Dana']],
  ['We need a planner, our budget is twenty thousand euros.', 'need', 'confirmed', ['Dana']],
  ['It has to be running by the end of the month.', 'timing', 'confirmed', ['the end of the month']],
  ["I'll send you our numbers on Friday.", 'next_step', 'confirmed', ['Dana', 'Friday', true]],
  ['Wednesday at ten works for me.', 'next_step', 'confirmed', ['Dana', 'Wednesday', true]],
  ['Anything above that goes to george our chief executive.', 'decision', 'confirmed', [['George']]],
  ['I sent it to Steven, he is our new finance director and has the final word.', 'decision', 'confirmed', [['Steven']]]
])('finds "%s" for the slot %s', async (quote, slot, state, values) => {
  const call = await record()
  await call.say(quote)
  const fields = values.map((value) => ({ value }))
  const [item, ...others] = await itemsOf(call.id, slot)
  // Arrays have to agree in length here, so an empty list of values demands an item without
  // fields, and the empty rest demands that the sentence made no second item in the slot.
  expect({ item, others }).toMatchObject({ item: { state, fields }, others: [] })
  expect(item?.evidence).toEqual([{ quote, end_ms: 10_000 }])
})

it.each([
  ['could you bring a customer who runs hotels.', 'question', 'Could you bring a customer who runs hotels.'],
  ['If it does not work with our clocks we cannot buy it.', 'objection', 'If it does not work with our clocks we cannot buy it.']
])('lists "%s" in the words of the buyer, with what we replied', async (text, slot, summary) => {
  const call = await record()
  await call.say(text)
  await call.say('I will find that out for you.', 'seller')
  const fields = [{ value: 'Dana' }, { value: 'I will find that out for you.' }]
  // A null state marks an entry of a feed. Such an entry starts as open, since nobody has reviewed
  // it yet.
  expect(await itemsOf(call.id, slot)).toMatchObject([{ state: null, summary, fields, review_status: 'open' }])
})

it('takes small talk and a budget neither for a need nor for an objection, and a question’s own answer for our reply', async () => {
  const call = await record()
  await call.say('Hi, no problem, so I looked at your quote.')
  await call.say('Half of them do not have a smart phone.')
  await call.say('It has to stay below our limit of eight hundred a month.')
  // "Needs" and "would like" also occur in this sentence and the next, yet both speak of the
  // budget and must not show up as needs.
  await call.say('Our budget needs to be approved by the board.')
  await call.say('We would like to keep it below eighteen thousand euros for the whole year.')
  await call.say('Is there a minimum term?')
  await call.say('No.', 'seller')
  await call.say('Then I would like to see a contract.')
  await call.say('I will send it over today.', 'seller')
  expect(await itemsOf(call.id, 'need')).toMatchObject([{ summary: 'Then I would like to see a contract.' }])
  expect(await itemsOf(call.id, 'objection')).toEqual([])
  expect(await itemsOf(call.id, 'question')).toMatchObject([{ fields: [{ value: 'Dana' }, { value: 'No.' }] }])
})

it('answers nothing with what was said minutes later, and gives our promises not as the buyer’s words', async () => {
  const call = await record()
  await call.say('Is there a minimum term?')
  await call.say('Your app crashes every morning.')
  // The last argument replaces the usual pause of ten seconds: the sentence before starts at
  // 20,000 ms, this one at 260,000 ms.
  await call.say('I will call you tomorrow.', 'seller', 240_000)
  await call.say("I'm back on Thursday.")
  const replies = [await itemsOf(call.id, 'question'), await itemsOf(call.id, 'objection')]
  expect(replies).toMatchObject([[{ fields: [{ value: 'Dana' }] }], [{ fields: [{ value: 'Dana' }] }]])
  expect(replies.flat().flatMap(({ fields }) => fields)).toHaveLength(2)
  // A promise of the seller does count as a next step, but its evidence stays empty, since the
  // words are not the buyer's.
  expect(await itemsOf(call.id, 'next_step')).toMatchObject([{ summary: 'I will call you tomorrow.', evidence: [] }])
  expect(await itemsOf(call.id, 'timing')).toEqual([])
})

it('takes back what a seller said of others, once the buyer speaks and it proves to be no news of theirs', async () => {
  const call = await record()
  await call.say('Most of our customers have a budget of 20,000 euros.', 'seller')
  // Called for its effect: this pass stores the supposed budget. Without it there would be no item
  // that the next sentence could take back.
  await itemsOf(call.id, 'budget')
  await call.say('That is good to know.')
  // The pass deletes an item that it no longer finds as long as its review is open. One that
  // somebody had reviewed would stay.
  expect(await itemsOf(call.id, 'budget')).toEqual([])
  await call.say('I will check with our engineers and tell you by Thursday.', 'seller')
  // The engineers are the seller's own, so they are not part of how the buyer decides.
  expect(await itemsOf(call.id, 'decision')).toEqual([])
})

// Each row gives the seller's question, the buyer's answer, the slot and the expected summary.
// Answers such as "Karen does." mean something only together with the question. Where the answer
// names nobody, the whole sentence becomes the summary, as with "We have to decide by Christmas."
it.each([
  ['So who decides in the end.', 'That would be martin our finance director.', 'decision', 'Martin'],
  ['I understand and who decides in the end.', 'Karen does.', 'decision', 'Karen'],
  ['Who signs that?', 'Not me, that lands on the desk of Ngozi Eze in Lisbon.', 'decision', 'Ngozi Eze'],
  ['Who signs that?', 'We have to decide by Christmas.', 'decision', 'We have to decide by Christmas.'],
  ['Who has the last word?', 'Only Ngozi.', 'decision', 'Ngozi'],
  ['What would that be worth to you?', 'We could pay nine grand.', 'budget', 'Nine grand'],
  ['Who signs that?', 'It goes to somebody in Lisbon first.', 'decision', 'It goes to somebody in Lisbon first.'],
  ['When would you like to start?', 'Before the summer.', 'timing', 'Before the summer'],
  ['And the deadline.', 'Our answers have to be in by the twelfth of february.', 'timing', 'Twelfth of february'],
  ['What is your budget?', 'Forty thousand dollars.', 'budget', 'Forty thousand dollars']
])('takes no question for a finding, but its answer: %s', async (question, answer, slot, summary) => {
  const call = await record()
  await call.say(question, 'seller')
  // Read before the answer is given, to show that the question alone makes no item.
  expect(await itemsOf(call.id, slot)).toEqual([])
  await call.say(answer)
  expect(await itemsOf(call.id, slot)).toMatchObject([{ summary, evidence: [{ quote: answer }] }])
})

it('moves the version by one for each change, takes a review only of the version seen, and lets the buyer outweigh it', async () => {
  const call = await record()
  await call.say('I guess your budget is 20,000 euros.', 'seller')
  // The version is read rather than assumed, and the later expectations count from it.
  const version = Number((await call.view()).body.sync?.view_version)
  await call.say('Nice weather today.')
  // Small talk changes neither an item nor the progress, so the version stays. The 204 also needs
  // the call to be live, which it is, as its session has not ended.
  expect((await call.view(`?since_view_version=${version}`)).status).toBe(204)

  const [guess] = await itemsOf(call.id, 'budget')
  const review = (action: string, expected_version: number, client = mara) =>
    client.send<ItemActionResult>('POST', `${pathOf(call.id)}/items/${guess!.id}/actions`, { action, expected_version })
  // The review raises the version of the item from 1 to 2 and that of the view by one. Both
  // refusals below are compared with the same values, which shows that a refused review moves
  // neither.
  const after = { view_version: String(version + 1), item: { state: 'confirmed', actions: ['reopen'], version: 2 } }
  expect(guess?.state).toBe('inferred')
  expect((await review('resolve', 1)).body).toMatchObject({ ok: true, ...after })
  // Version 1 is outdated after the first review, so this fails before the action is looked at.
  // The next one names the right version and fails because of its action.
  expect((await review('dismiss', 1)).body).toMatchObject({ error: 'version_conflict', ...after })
  expect((await review('restore', 2)).body).toMatchObject({ error: 'invalid_transition', ...after })
  // Priya gets the item without any actions, and her attempt is refused even though its version
  // and action would fit.
  expect([(await review('reopen', 2, priya)).status, (await itemsOf(call.id, 'budget', priya))[0]?.actions]).toEqual([403, []])

  await call.say('That fits your budget well.', 'seller')
  // The summary is still the same, so the review carries over and the guess goes on counting as
  // confirmed.
  expect(await itemsOf(call.id, 'budget')).toMatchObject([{ summary: '20,000 euros', state: 'confirmed' }])

  const quote = 'No, we have 30,000 euros approved.'
  await call.say(quote)
  expect(await itemsOf(call.id, 'budget')).toMatchObject([
    { id: guess!.id, summary: '30,000 euros', review_status: null, evidence: [{ quote }] }
  ])
})

it('settles once the sentences that the device has numbered are there, and refuses heartbeats after the end', async () => {
  const call = await record()
  // The cursor lies far ahead of any version reached here. A live call would answer it with an
  // empty 204, so this works only after the end of the session.
  const analysis = async () => (await call.view('?since_view_version=99')).body.sync?.analysis_state
  expect([await call.capture('heartbeat'), await call.capture('heartbeat', 0, priya)]).toEqual([204, 404])
  // Reports one numbered sentence while none is saved yet. That gap of 1 against 0 is what keeps
  // the analysis running after the end.
  await call.capture('pause', 1)
  await call.end()
  expect([await call.capture('heartbeat'), await analysis()]).toEqual([409, 'running'])
  await call.say('Goodbye.')
  // The sentence gets number 1 and closes the gap. As the last report was a pause, the state is
  // caught up and not yet completed.
  expect(await analysis()).toBe('caught_up')
  await call.capture('finish')
  // Comes too late to count: after a finish the pause is not stored, so the state stays completed.
  await call.capture('pause')
  expect(await analysis()).toBe('completed')
})

it('announces changes in the room to those who may see the meeting, for as long as they may', async () => {
  const call = await record()
  const { secret } = backend.realtimeSessions.issue({ userId: priya.userId })
  // A secret that was never issued ends as an expired session, while a valid one for an unknown
  // meeting ends as lost access.
  expect(await Promise.all([visit(call.id, 'stale').closed, visit('nothing', secret).closed])).toEqual([4401, 4404])
  // Makes the first version of the view before the visit, so that the announced change is version
  // 2.
  await call.view()
  const room = visit(call.id, secret)
  // The page has to be admitted before the next sentence is said, or it could miss the
  // announcement.
  await vi.waitFor(() => expect(room.frames).toHaveLength(1), 20_000)
  await call.say('We need a planner.')
  await vi.waitFor(() => expect(room.frames).toHaveLength(2), 20_000)
  // The change alone does not reach the room. The connection stays open until the next frame is
  // due, and only then is the access checked.
  backend.records.of('meeting').change(call.id, { is_private: true })
  await call.say('We need it soon.')
  // The announcement that follows the second sentence is not delivered. The page gets the notice
  // of its lost access instead, and then the close code.
  expect(await room.closed).toBe(4404)
  expect(room.frames).toMatchObject([{ type: 'ready' }, { type: 'agent_view.changed', view_version: '2' }, { type: 'access_revoked' }])
})

it('has views of the past meetings', async () => {
  // This meeting is already among the records once the backend has started, so nothing is recorded
  // here. The request for its view makes the pass that fills it.
  const { id } = backend.records.of('meeting').find(({ title }) => title === 'Tidewell Logistics: pilot check-in')!
  const view = selectLiveInsightAgentsView(parseAgentView((await mara.send('GET', `${pathOf(id)}/view`)).body))
  expect(view).toMatchObject({
    isLive: false,
    agents: [{ settledCount: 4 }, { open: [{ slotKey: 'question' }, { slotKey: 'objection' }] }]
  })
})
