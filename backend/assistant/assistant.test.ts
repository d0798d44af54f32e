/*
 * Asks the assistant questions against a backend that is started anew for each test, and checks
 * the text, citations, files and waiting approvals that come back. `ask` plays one turn and
 * returns an `answer` function, which plays the next turn with a decision on the tool calls that
 * wait. Most expectations rest on the records a new backend starts with, so a change to those
 * names, amounts or sentences shows up here. Tests that need certain words or times first store
 * their own meetings or change the records.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { getHitlRequests, type ChatChunk, type DeferredToolAnswer, type TranscriptCitation } from '#packages/chat-core/model/index.ts'
import type { AssistantTurn } from '../chat/assistant-turn.ts'
import { addMeeting, noteOfMeeting } from '../meetings/new-meeting.ts'
import { writeViewContent } from '../notes/view-content.ts'
import { startBackend, type Backend } from '../start-backend.ts'
import type { UserRecord } from '../storage/object-records.ts'
import { stableId } from '../team/stable-id.ts'
import { assistant } from './assistant.ts'
import { stageOf } from './wording.ts'

let backend: Backend
// Vitest runs the returned function after the test, so each backend is closed before the next test
// starts its own.
beforeEach(async () => {
  backend = await startBackend()
  return () => backend.close()
})

/**
 * Takes the first meeting with a transcript whose title holds the word, in the same case. The `!`
 * hides a miss from the compiler, so a mistyped word fails at `.id`.
 */
const meetingOf = (word: string) =>
  backend.records.of('meeting').find(({ title, has_transcript }) => !!has_transcript && title.includes(word))!
/**
 * Looks the deal up at each call, so a test that calls it again after a change sees the new stage
 * and amount.
 */
const dealOf = (word: string) => backend.records.of('pipeline').get(stableId(`deal ${word}`))!

/**
 * The defaults are a main chat with no open meeting, no history and no answered tool calls. `turn`
 * is spread last, so whatever a test passes wins over them.
 */
function ask(question: string, turn: Partial<AssistantTurn> = {}) {
  const user = backend.records.of('user').get(stableId('mara')) as UserRecord
  const files = new Map<string, string>()
  const defaults = { parts: backend, user, kind: 'chat' as const, meetingId: null, page: null, answered: [], history: [], textOffset: 0 }
  // Spreading runs the generator to its end. The skills work only while their chunks are being
  // read, so this is also what makes a change to the records happen, even for a caller that
  // ignores the result.
  const chunks: ChatChunk[] = [...assistant({ ...defaults, question, writeFile: (path, content) => files.set(path, content), ...turn })]
  const waiting = chunks.flatMap(getHitlRequests)
  // `text` leaves out deltas with a `parentToolCallId`, so words written inside a tool call do not
  // count as the assistant's own answer.
  return {
    chunks,
    files,
    waiting,
    text: chunks.map((chunk) => (chunk.type === 'text-delta' && !chunk.parentToolCallId ? chunk.delta : '')).join(''),
    citations: chunks.flatMap((chunk) => (chunk.type === 'data-citation' ? (chunk.data as TranscriptCitation) : [])),
    // Repeats the same question with the same turn settings and gives one answer to all the calls
    // that wait. `answered` is replaced and not extended: after a second proposal only the calls
    // of that second turn are sent.
    answer: (answer: DeferredToolAnswer) =>
      ask(question, { ...turn, answered: waiting.map(({ toolCallId, toolName, input = {} }) => ({ toolCallId, toolName, input, answer })) })
  }
}

// Each row is a question, a word from the title of the open meeting or null, and a pattern for the
// answer. `^` pins the opening words, which tell the skills apart; `[^]*` also crosses line ends;
// `(?![^]*X)` demands that X appears nowhere. The sums come from the stored deals: the two in
// discovery are worth 132,000 and 18,000, together the €150,000 expected. When a rule is added or
// moved, a row that fails here shows which question it took from another skill.
test.each([
  ['Help me prepare for my meetings today.', null, /You have \d+ meeting[^]*You meet/],
  ['Summarize my last call and give me action items.', null, /Tidewell[^]*Action items[^]*Marcus/],
  ['What did my customer care most about in our last meeting?', null, /Tidewell[^]*My concern is the second warehouse/],
  ['What can Ask Kiroa do?', null, /no language model/],
  ['Summarize this meeting.', 'Kestrel', /Kestrel[^]*Key points/],
  ['Pull out the decisions and action items from this meeting.', 'Pellworth', /Action items[^]*lawyer/],
  ['What did the customer care about most in this meeting?', 'Kestrel', /We need single sign-on/],
  ['Draft a follow-up based on this meeting.', 'Oakrow', /Hi Helen and Luis,[^]*said: “I'll send[^]*works council/],
  ['Draft a follow-up email based on this meeting.', 'Northmoor', /Subject:\*\* Our call on [^]*by Friday/],
  ['Draft a follow-up email to Susan.', 'Oakrow', /Hi Susan,/],
  ['write an email to luis and susan about the offer', 'Oakrow', /Hi Luis and Susan,/],
  ["Draft a follow-up to Oakrow about Rob's question", 'Oakrow', /Hi Helen and Luis,/],
  ['Help me prepare for this meeting.', 'Kestrel', /Piotr Zielinski[^]*€132,000/],
  ['Summarize this meeting.', null, /^I found no recorded meeting/],
  ['Which deals are in discovery?', null, /^2 deals, worth €150,000/],
  ['What did Tidewell say last time?', null, /Tidewell[^]*My concern is the second warehouse/],
  ['List my meetings', null, /\| \[Tidewell/],
  ['Where is the data stored?', null, /Kestrel[^]*Frankfurt/],
  ['What did Rob say about the lawyer?', null, /\*\*Rob Tanner:\*\* I will check the notice period with our lawyer/],
  ['Research Northmoor', null, /690 employees[^]*€61,000[^]*theatre/],
  ['Who has the zeppelin?', 'Kestrel', /^My plain rules found nothing on that in this meeting/],
  ['Where is the data stored?', 'Oakrow', /^(?![^]*(Kestrel|Frankfurt))/],
  ['What does Northmoor want?', 'Pipeline', /^I can only quote[^]*Pipeline review[^]*Northmoor wants to renew/],
  ['What do I have to do?', 'Pellworth', /^I can only quote[^]*I'll send you the two-year offer/],
  ['When do we talk again?', 'Oakrow', /^I can only quote[^]*week after next/],
  ['Sing me a shanty', null, /^My plain rules found nothing on that/],
  ['Who decides?', 'Kestrel', /^I can only quote[^]*Piotr decides/],
  ['Who makes the decision at Oakrow?', null, /works council has to agree/],
  ["What is Pellworth's budget?", null, /18,000 euros approved/],
  ['When does Tidewell decide?', null, /the end of the month/],
  ['What did they ask?', 'Kestrel', /where the data is stored/],
  ['What did they ask about the second warehouse?', 'Tidewell', /My concern is the second warehouse/],
  ['What did I promise?', null, /two-year offer/],
  ['Which deals are at risk?', null, /My concern is the second warehouse/],
  ['What is our biggest deal?', null, /^1 deal, worth €132,000/],
  ["What are Priya's deals?", null, /^3 deals, worth €198,000/],
  ['How many deals does Tomas have?', null, /^2 deals, worth €123,500/],
  ['Who is our contact at Tidewell?', null, /Dana Whitlock, Operations Director/],
  ['Who is Helen?', null, /^Helen Marsh, Head of People/],
  ['Which deals have we won?', null, /^I found no such deal/],
  ['Did we lose any deals?', null, /^I found no such deal/],
  ['Who do I meet today?', null, /^You have \d+ meetings? today/],
  ['What is the smallest deal?', null, /^1 deal, worth €18,000/],
  ['Who owns the Kestrel deal?', null, /Priya Nair/],
  ["What is Helen's phone number?", null, /^Helen Marsh, .*\+12025550103/],
  ['Who attended this call?', 'Kestrel', /Aisha Rahman/],
  ['What did the customer say about zeppelins?', null, /^My plain rules found nothing on that/],
  ['Thank you!', null, /^You are welcome/],
  ["Who is the customer's contact?", null, /^Tidewell|^\[Tidewell/],
  ['What do they need?', 'Kestrel', /We need single sign-on/],
  ['What is the risk here?', 'Tidewell', /My concern is the second warehouse/],
  ['What does the customer worry about?', 'Tidewell', /My concern is the second warehouse/],
  ['Who talked about the works council?', null, /^I can only quote[^]*Oakrow[^]*works council/],
  ['Who talked most?', null, /^Who spoke in \[Tidewell/],
  ['Who did I talk to?', 'Tidewell', /which took 30 minutes:[^]*Dana Whitlock/],
  ['What did we agree?', 'Pellworth', /^From[^]*two-year offer/],
  ['Will the deal close this year?', 'Pellworth', /^(?![^]*Kestrel)[^]*Pellworth: night bakery/],
  ['Which deals are late?', null, /^I found no such deal/],
  ['Which customer has the most employees?', null, /^6 customers:[^]*---[^|]*\|\n\| \[Kestrel/],
  ['Which customers have I not talked to lately?', null, /^6 customers:[^]*---[^|]*\|\n\| \[Haldane/],
  ['What is new at Oakrow?', null, /^(?![^]*Tidewell)[^]*shift swaps/],
  ['What do I need to know about Oakrow?', null, /1,?200 employees[^]*Helen Marsh/],
  ['How did the call with Pellworth go?', null, /Key points[^]*18,000 euros/]
])('%s', (question, meeting, answer) => {
  // Null stays null here, which means that no meeting is open.
  expect(ask(question, { meetingId: meeting && meetingOf(meeting).id }).text).toMatch(answer)
})

// The second column is the full list of quoted passages in the order they were spoken, so one
// passage too many fails as well as one too few. "I" takes only the asking user's own promise,
// while "the next steps" takes those of all three speakers. The budget row expects nothing,
// although a price of 300 euros was named: a colleague said it, not the customer.
test.each([
  ['What do I have to do next?', ["I'll call you tomorrow."]],
  ['What are the next steps?', ['I will ask our engineer.', "I'll call you tomorrow.", 'I will show Karen the logs.']],
  ['Who decides?', ['My boss signs that.']],
  ['What is the problem?', ['The login is broken.', 'Support never called back.', 'We lost two days of data.']],
  ['What is the problem with the login?', ['The login is broken.']],
  ['What is their budget?', []]
])('of one call, each question has its own passages: %s', (question, passages) => {
  const { id } = addMeeting(backend.records, stableId('mara'), { title: 'A call', has_transcript: true })
  // The keys are the sentences and the values their speakers. An object keeps such keys in the
  // order written, which is the order of speech here. The same sentence could not stand twice.
  const lines = {
    'The login is broken.': 'Ada',
    'Support never called back.': 'Ada',
    'I will ask our engineer.': 'Priya Nair',
    'We lost two days of data.': 'Ada',
    'Our planner costs 300 euros.': 'Priya Nair',
    'My boss signs that.': 'Ada',
    "I'll call you tomorrow.": 'Mara Lindqvist',
    'I will show Karen the logs.': 'Ada'
  }
  // The outer `entries` adds the index, which spaces the sentences five seconds apart: index 6
  // starts at second 30. It also makes the ids differ.
  for (const [index, [text, speaker]] of Object.entries(lines).entries()) {
    const start_timestamp = new Date(index * 5000).toISOString()
    backend.records
      .of('transcript_sentence')
      .put({ id: `r/${index}`, meeting_id: id, text, speaker, speaker_user_id: null, start_timestamp })
  }
  // Matches only lines of the form `- **speaker:** words` and captures the words, so the sentences
  // around the quotes do not matter.
  const quoted = ask(question, { meetingId: id }).text.matchAll(/^- \*\*.*?:\*\* (.*)$/gm)
  expect([...quoted].map(([, text]) => text)).toEqual(passages)
})

test('never denies what was said: without a sure answer it quotes what comes closest, or says that its rules found nothing', () => {
  // Stores a meeting that starts now, with its lines a minute apart. The speaker has no name and
  // no user, so the rules have only the words to go by. The sentence ids are built from the title,
  // so each title may be used once in a test.
  const hold = (title: string, ...lines: string[]) => {
    const started_at = new Date().toISOString()
    const { id } = addMeeting(backend.records, stableId('mara'), { title, has_transcript: true, started_at })
    for (const [index, text] of lines.entries()) {
      const start_timestamp = new Date(Date.now() + index * 60_000).toISOString()
      backend.records
        .of('transcript_sentence')
        .put({ id: `${title}/${index}`, meeting_id: id, text, speaker: 'Speaker 1', speaker_user_id: null, start_timestamp })
    }
    return id
  }
  const contract = hold('Contract', 'Helen signed the contract not me.', 'Please call me next tuesday.')
  const outage = hold('Outage', 'The app crashed three times this morning.', 'Tell me when it is fixed.')
  const answer = (question: string, meetingId: string | null) => ask(question, { meetingId }).text
  // The same question goes to both meetings: signing a contract comes near to deciding, and a
  // crash does not, so the second meeting must yield nothing further down.
  expect(answer('Who decides?', contract)).toMatch(/^I can only quote[^]*Helen signed/)
  expect(answer('What does Helen do?', contract)).toMatch(/^I found no plain answer[^]*Helen signed/)
  expect(answer('What do they want from us?', contract)).toMatch(/^I can only quote[^]*call me/)
  expect(answer('What do they want from us?', outage)).toMatch(/^I found no plain answer[^]*crashed[^]*fixed/)
  expect(answer('Who decides?', outage)).toMatch(/^My plain rules found nothing/)
  // The question is about customers in general, so it must find the outage even while the other
  // meeting is open. Both meetings start now, which is what lets "today" cover them.
  for (const place of [contract, null]) {
    expect(answer('Which customers complained today?', place)).toMatch(/^I can only quote(?![^]*Tidewell)[^]*Outage[^]*crashed/)
  }
})

// Ranking goes by how many words of the question a meeting shares, and the date only settles a
// tie.
test('begins with the meeting that comes closest, and with the last one only where that comes as close', () => {
  // The asking user is put on the attendee list, and each meeting holds a single sentence, so its
  // rank depends on that sentence alone.
  const hold = (title: string, text: string, started_at: string) => {
    const fields = { title, has_transcript: true, started_at, attendee_user_id_list: [stableId('mara')] }
    const { id } = addMeeting(backend.records, stableId('mara'), fields)
    const said = { text, speaker: 'Ida', speaker_user_id: null, start_timestamp: started_at }
    backend.records.of('transcript_sentence').put({ id: `${title}/1`, meeting_id: id, ...said })
  }
  hold('Older', 'The zeppelin hangar needs a new roof.', new Date(Date.now() - 60_000).toISOString())
  hold('Newer', 'We saw a zeppelin and a roof.', new Date().toISOString())
  // Collects the titles after "From [" in the order of the answer. `\w+` stops at the first space,
  // so the titles must be single words.
  const meetingsIn = (question: string) => Array.from(ask(question).text.matchAll(/^From \[(\w+)/gm), ([, title]) => title)
  // The older sentence has the roof, the zeppelin and the hangar, the newer one lacks the hangar:
  // three words against two, so the older comes first.
  expect(meetingsIn('What was said about the roof of the zeppelin hangar?')).toEqual(['Older', 'Newer'])
  // Naming the last call narrows the search to it, though the other one fits better.
  expect(meetingsIn('What was said about the roof of the zeppelin hangar in the last call?')).toEqual(['Newer'])
  // Both sentences share just the one word, so they tie and only the newer is quoted.
  expect(meetingsIn('What was said about the zeppelin?')).toEqual(['Newer'])
})

test('a time in a question is that of the deals and meetings in the answer', () => {
  // Only `Date` is faked, so the backend's timers go on running. The time has no zone and is
  // therefore local: noon on a Wednesday wherever the test runs. The backend was started before
  // this line, under the real clock, so the test sets the dates it asks about itself.
  vi.useFakeTimers({ now: new Date('2031-05-14T12:00'), toFake: ['Date'] })
  // Registered at once, so the real clock comes back even when an expectation below fails.
  onTestFinished(() => void vi.useRealTimers())
  const closings = { tidewell: '2031-05-31', oakrow: '2031-06-01', pellworth: '2031-04-30', kestrel: '2031-05-01' }
  // The dates lie on both sides of the two month ends, so a period that is a day too long or too
  // short changes the counts below.
  for (const [word, expected_close_date] of Object.entries(closings))
    backend.records.of('pipeline').change(dealOf(word).id, { expected_close_date })
  // This deal would close this month too, but it is won already and must not be counted among
  // those to come.
  backend.records.of('pipeline').change(dealOf('kestrel').id, { stage_id: stableId('stage Closed won') })
  // One deal is left for this month, the one on its last day. The open meeting belongs to another
  // customer and must not narrow the question.
  expect(ask('Which deals close this month?', { meetingId: meetingOf('Oakrow').id }).text).toMatch(/^1 deal, worth €48,000/)
  expect(ask('Which deals close next month?').text).toMatch(/^1 deal[^]*Oakrow/)
  // With no deal in the period, the answer says so and still lists the open ones, the earliest
  // closing date first.
  expect(ask('Which deals close next year?').text).toMatch(
    /^None of these deals is expected to close next year[^]*Pellworth[^]*Tidewell[^]*Oakrow/
  )

  // Any two timed events of the user will do, since both get a new title and time. All-day events
  // are left out because the calendar answers skip them.
  const [event, other] = backend.records
    .of('user_calendar_event')
    .all()
    .filter(({ user_id, is_all_day_event }) => user_id === stableId('mara') && !is_all_day_event)
  backend.records
    .of('user_calendar_event')
    .change(event!.id, { title: 'Friday talk', starts_at: new Date('2031-05-16T09:00').toISOString() })
  backend.records
    .of('user_calendar_event')
    .change(other!.id, { title: 'Monday talk', starts_at: new Date('2031-05-19T09:00').toISOString() })
  // The other talk is on the Monday after, so this also checks that the week ends before it.
  expect(ask('What do I have this week?').text).toMatch(/^You have 1 meeting this week:[^]*Friday, May 16, 9:00 AM: .*Friday talk/)
  expect(ask('Which calls are on Monday?').text).toMatch(/^You have 1 meeting on Monday:[^]*Monday talk/)
  expect(ask('When is my next meeting?').text).toContain('Friday talk')
  // A part of the day counts as the whole day, and an empty list ends the sentence with a full
  // stop instead of a colon.
  expect(ask('Am I free this afternoon?').text).toBe('You have 0 meetings today.')

  // Both meetings move to the week before, one day apart. The later one is expected first.
  backend.records.of('meeting').change(meetingOf('Tidewell').id, { started_at: new Date('2031-05-07T09:00').toISOString() })
  backend.records.of('meeting').change(meetingOf('Pellworth').id, { started_at: new Date('2031-05-08T09:00').toISOString() })
  expect(ask('Summarize my calls last week').text).toMatch(/^2 recorded meetings last week:[^]*Pellworth[^]*Tidewell/)
  expect(ask('What did customers say last week?').text).toMatch(/^2 recorded meetings last week:/)
  // Recorded meetings lie in the past, so a coming week has none, and the answer names the period
  // instead of falling back on older ones.
  expect(ask('Summarize my calls next week').text).toBe('0 recorded meetings next week.')
})

test('quotes the words of a note, not their markup', () => {
  const { id } = noteOfMeeting(backend.records, meetingOf('Kestrel').id)!
  const view = backend.records.of('note_view').find(({ note_id, is_default }) => note_id === id && is_default === true)!
  // Holds three kinds of markup: a link, bold text and a table. The question's word is in the
  // sentence and in one row of the table.
  writeViewContent(
    backend.records,
    view.id,
    'See [the](https://prices.test) **zeppelin** list\n\n| Plan | Price |\n| --- | --- |\n| Zeppelin | 40 |'
  )
  // The link shrinks to its label, the bold marks go, and the cells of the row are joined by a
  // comma. `$` without the `m` flag matches only the end of the answer, so the table's other rows
  // may not follow.
  expect(ask('Anything about a zeppelin?').text).toMatch(/- From the notes: See the zeppelin list\n- From the notes: Zeppelin, 40$/)
})

test('a citation covers the line that quotes it, counted in code points after the earlier text', () => {
  const { id } = meetingOf('Kestrel')
  const start_timestamp = new Date().toISOString()
  // Each emoji is one code point but two UTF-16 units, so a count by `length` would put the spans
  // after it two too far. The brackets test that quoted words are escaped.
  for (const text of ['🎉🎉 The zeppelin is [here](x)', 'A second zeppelin']) {
    backend.records
      .of('transcript_sentence')
      .put({ id: text, meeting_id: id, text, speaker: 'Aisha', speaker_user_id: null, start_timestamp })
  }
  // An offset of 5 says that five characters of the message were written before this text.
  const { text, citations } = ask('Anything about a zeppelin?', { textOffset: 5 })
  // The spans count from the start of the whole message, so five filler characters stand in for
  // the earlier text. `Array.from` splits by code point, which `slice` on the string itself would
  // not do.
  const cited = citations.map(({ citing_span }) =>
    Array.from(`12345${text}`).slice(citing_span.start_index, citing_span.end_index).join('')
  )
  expect(cited.map((line) => line.trim())).toEqual(['- **Aisha:** 🎉🎉 The zeppelin is \\[here\\](x)', '- **Aisha:** A second zeppelin'])
  // The source keeps the sentence alone, without the bullet, the speaker or the escaping that the
  // answer adds.
  expect(citations[1]?.source_text).toMatchObject([{ content: 'A second zeppelin' }])
})

test("somebody else's private meeting is never quoted, and quick questions know only their own", () => {
  // `as const` keeps `kind` a literal, as the type of the turn requires.
  const quick = { kind: 'meeting_qa', meetingId: meetingOf('Oakrow').id } as const
  expect(ask('What did I miss?', quick).text).toContain('three dates')
  // The word was said in another customer's meeting, which the main chat finds but a quick
  // question must not.
  expect(ask('Anything about Frankfurt?', quick).text).toContain('plain rules found nothing')
  // Nothing waits for approval, because the rule for changing deals is refused in a quick
  // question.
  expect(ask('Move Oakrow to Pilot', quick).waiting).toEqual([])
  expect(ask("Who is the customer's contact?", quick).text).toContain('Helen Marsh')
  // This contact belongs to another customer. The main chat may give a phone number, a quick
  // question may not.
  expect(ask("What is Dana's phone number?", quick).text).not.toContain('+1')
  // From here on the meeting is private. Neither a search in the main chat nor opening the meeting
  // itself may bring its words back.
  backend.records.of('meeting').change(meetingOf('Kestrel').id, { is_private: true })
  expect(ask('Anything about Frankfurt?').text).toContain('plain rules found nothing')
  expect(ask('Summarize this meeting.', { meetingId: meetingOf('Kestrel').id }).text).not.toContain('Kestrel')
})

test('a deal changes only by approval, after the open points were asked back and a refusal was heard', () => {
  // The form in which answers to several questions arrive: one line each, with the question and
  // its answer parted by a tab. The assistant drops everything up to the tab and adds the rest to
  // the first question, which then names both the deal and the stage.
  const output = 'Which deal do you mean?\tOakrow: all 14 homes\nWhich stage should it move to?\tPilot'
  const proposal = ask('Move a deal to another stage.').answer({ type: 'external_tool_result', tool_name: 'ask_user_input', output })
  expect(proposal.waiting).toMatchObject([{ input: { stage: 'Pilot' } }])
  // A refusal without a reason ends the matter. It leaves the records as they were, so the same
  // proposal can be refused again below with a reason.
  expect(proposal.answer({ type: 'tool_denied', tool_name: '', reason: null }).text).toBe('I changed nothing.')
  // The reason names no deal, so the one from the refused proposal is carried over. `90k` is read
  // as 90,000.
  const second = proposal.answer({ type: 'tool_denied', tool_name: '', reason: 'Make it Proposal and set it to 90k' })
  // Two proposals and two refusals have passed by now, and the stage is still the first one.
  expect(stageOf(dealOf('oakrow'))).toBe('Demo')
  second.answer({ type: 'tool_approved', tool_name: '', modified_args: null })
  expect([stageOf(dealOf('oakrow')), dealOf('oakrow').amount]).toEqual(['Proposal', 90_000])
})

test('the file and the chart hold the deals as they are now', () => {
  // The name begins like a spreadsheet formula and contains quotes, the two things that the file
  // has to escape.
  backend.records.of('pipeline').change(dealOf('kestrel').id, { display_name: '=1+"1"', amount: 999_000 })
  expect(ask('Export the deals').files.get('/deals.csv')?.split('\n')[1]).toMatch(/^"'=1\+""1""","Discovery","999000"/)
  // The chart adds up the amounts by stage: 999,000 for this deal and 18,000 for the other one in
  // discovery.
  const content = expect.stringContaining('{"label":"Discovery","value":1017000}') as unknown
  expect(ask('Chart the deals').chunks).toContainEqual(expect.objectContaining({ input: expect.objectContaining({ content }) as unknown }))
})
