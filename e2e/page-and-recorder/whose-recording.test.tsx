/*
 * Plays whole days of a user against a played computer and checks which words end up in which
 * meeting. A test steers the computer (buttons, pages, calls, connection, backend), the scripted
 * microphone (what is said, whether it is plugged in, how long a recording takes to end) and the
 * clock, which `pass` moves on. The order matters: an obstacle such as a hanging backend is set
 * before the press that shall meet it, and time has to pass before a retry can show. Mostly
 * `transcripts` is the proof, sentences by meeting, often together with whether the microphone is
 * open. 'Private' is speech that may turn up in no transcript.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { recordingService } from '#main/recording/recording-service.ts'
import { pass, PlayedComputer } from './played-computer.tsx'
import { microphone as mic } from './scripted-microphone.ts'

// Vitest lifts this call above the imports, so the recording service already gets the scripted
// microphone when it loads. The factory answers with the same module that `mic` is imported from;
// with a second copy the tests would steer a microphone that nobody records from.
vi.mock('#main/transcription/create-recording-provider.ts', () => import('./scripted-microphone.ts'))

/**
 * Durations are in milliseconds, as `Date.now()` and `setTimeout` count them, so a `MINUTE` is
 * 60000.
 */
const SECOND = 1000
const MINUTE = 60 * SECOND

let computer: PlayedComputer
// The start is awaited, so that no test presses a button on a computer that is still starting.
beforeEach(async () => {
  computer = await PlayedComputer.start()
})

/** Somebody speaks, and a moment later it is saved. */
async function say(text: string): Promise<void> {
  mic.say(text)
  // This second belongs to the timing of the tests: a `say` followed by 44 s makes 45 s between
  // two sentences. Where no time may go by while somebody speaks, tests call `mic.say` directly.
  await pass(SECOND)
}

it('records nothing that is said after a call whose microphone was unplugged, and goes on in the call', async () => {
  await computer.setInCall(true)
  await computer.pressTakeNotes('call')
  await say('Hello')
  mic.unplug()
  // A whole minute without a microphone, while the call goes on, must not end the recording: it
  // still belongs to this call.
  await pass(MINUTE)
  mic.isPluggedIn = true
  await pass(10 * SECOND)
  await say('Back in the call')
  expect(computer.transcripts).toEqual({ call: ['Hello', 'Back in the call'] })

  // The microphone goes first and the call second, so at the end of the call there is no open
  // microphone to close. What has to end here is the wait for one; otherwise plugging it in would
  // open it on a private talk.
  mic.unplug()
  await computer.setInCall(false)
  mic.isPluggedIn = true
  await pass(MINUTE)
  await say('Private')
  // A closed microphone alone could be a pause between two attempts. Only together with nothing
  // being waited for does it show that the recording is over.
  expect([computer.waitsFor, mic.isOpen]).toEqual([undefined, false])
  // The next customer's call is none of this meeting's.
  await computer.setInCall(true)
  await pass(10 * SECOND)
  await say('Another call')
  expect(computer.transcripts).toEqual({ call: ['Hello', 'Back in the call'] })
})

it('keeps the words for a new note from the press on, whatever else wants to record', async () => {
  await computer.pressTakeNotes('old')
  // The old recording now waits for a microphone, so two recordings want it when it comes back:
  // this one and the note.
  mic.unplug()
  await pass(SECOND)
  computer.backend = 'silence'
  await computer.pressNewNote()
  mic.isPluggedIn = true
  await say('For the new note')
  // Long enough for attempts to fail while the backend is silent. The words have to outlast them
  // and still stand before 'More'.
  await pass(20 * SECOND)
  computer.backend = 'answers'
  await pass(SECOND)
  await say('More')
  expect(computer.transcripts).toEqual({ 'note-1': ['For the new note', 'More'] })
})

it('turns from a new note to the call that is wanted right after it, whichever the backend answers first', async () => {
  // The note's meeting is answered after 1 s, the question for the call after 3 s. So the answer
  // for the note arrives while the call is still undecided, and it must not win the recording
  // back.
  computer.delays.set('_create_adhoc', SECOND).set('active_local_session', 3 * SECOND)
  await computer.pressNewNote()
  await computer.pressTakeNotes('call')
  await pass(10 * SECOND)
  await say('In the call')
  expect(computer.transcripts).toEqual({ call: ['In the call'] })
})

it.each(['Stop', 'another recording'])('does not record a note that is only read, after %s', async (what) => {
  computer.setOnline(false)
  await computer.pressNewNote()
  const note = computer.path
  // The start of the note gets time to fail and to be waiting for a connection. That waiting start
  // is what Stop or the other recording has to end for good.
  await pass(15 * SECOND)
  if (what === 'Stop') await computer.press('stop')
  await computer.open('/')
  computer.setOnline(true)
  // Here nobody stops the note itself. The call takes its place and is stopped in turn, which must
  // not hand the recording back to the note.
  if (what !== 'Stop') {
    await computer.pressTakeNotes('call')
    await computer.press('stop')
  }
  await pass(MINUTE)
  await computer.open(note)
  await pass(10 * SECOND)
  await say('Private')
  // The path is compared too, so that the closed microphone is shown on the note's own page, the
  // place where a leftover wish to record would strike.
  expect([computer.path, mic.isOpen, computer.transcripts]).toEqual(['/meetings/note-1', false, {}])
  // The counterproof: the note can still be recorded, but it takes a press.
  await computer.press('start')
  await say('Wanted')
  expect(computer.transcripts).toEqual({ 'note-1': ['Wanted'] })
})

it('keeps what is said for the next note while the last recording ends, though that is stopped again', async () => {
  await computer.pressTakeNotes('first')
  // The function given to a promise runs at once, so `end` is the real resolver by the next
  // statement. The empty function is only a start value for the type checker. Until `end()` is
  // called, the first recording stays in its ending.
  let end = () => {}
  mic.lastWords = new Promise<void>((resolve) => (end = resolve))
  await computer.press('stop')
  await computer.pressNewNote()
  // Said without letting time pass, while the first recording still ends and the note has not
  // begun.
  mic.say('For the next')
  await computer.open('/')
  await computer.open('/meetings/first')
  // Pressed on the page of the first meeting, so this Stop is meant for a recording that is ending
  // anyway. It must not reach the note that waits behind it, which the next sentence proves.
  await computer.press('stop')
  mic.say('Also for the next')
  end()
  await pass(SECOND)
  expect(computer.transcripts).toEqual({ 'note-1': ['For the next', 'Also for the next'] })
})

it('keeps the words of a new note for as long as its backend hangs, shows that on other pages, and can be stopped', async () => {
  computer.backend = 'silence'
  await computer.pressNewNote()
  await say('First')
  await pass(5 * MINUTE)
  await computer.open('/')
  // Seen from another page, the note counts as 'starting' and not as 'none': its words are being
  // kept although the backend has said nothing for five minutes.
  expect(computer.recordedMeeting).toMatchObject({ status: 'starting', title: 'Untitled meeting' })
  computer.backend = 'answers'
  await pass(SECOND)
  await say('Last')
  expect(computer.transcripts).toEqual({ 'note-1': ['First', 'Last'] })

  await computer.press('stop')
  computer.backend = 'silence'
  await computer.pressNewNote()
  await pass(MINUTE)
  await computer.press('stop')
  // Looked at before and again after the backend answers, because a late answer to the note's
  // start could open the microphone once more.
  expect([mic.isOpen, computer.recordedMeeting.status]).toEqual([false, 'none'])
  computer.backend = 'answers'
  await pass(MINUTE)
  expect([mic.isOpen, computer.transcripts['note-2']]).toEqual([false, undefined])
})

it.each([
  ['a deleted meeting', 404, 'NOT_FOUND', 'does not exist any more'],
  ['a conflict', 409, 'CONFLICT', 'recorded elsewhere']
])('gives a recording up when the backend refuses to go on with %s, and says why', async (_, status, type, why) => {
  await computer.pressTakeNotes('call')
  // Losing the microphone is the way to a second start: going on asks the backend again, and that
  // request can be refused.
  mic.unplug()
  await pass(SECOND)
  computer.refusals.set('/start', [status, type])
  mic.isPluggedIn = true
  await pass(MINUTE)
  expect(computer.notices).toEqual([expect.stringContaining(why)])
  // Copies the count as it is now. If it is the same after five more minutes, no attempt has
  // opened the microphone even for a moment, which `isOpen` alone would miss.
  const { openings } = mic
  await pass(5 * MINUTE)
  expect([mic.openings, mic.isOpen]).toEqual([openings, false])
})

it('goes on by itself after a failure of the backend that passes', async () => {
  await computer.pressTakeNotes('call')
  mic.unplug()
  await pass(SECOND)
  // Unlike the 404 and 409 above, a 503 says nothing about the meeting, so the recording keeps
  // trying. The refusal stays for a minute, so more than the first attempt can meet it.
  computer.refusals.set('/start', [503, 'UNAVAILABLE'])
  mic.isPluggedIn = true
  await pass(MINUTE)
  computer.refusals.clear()
  await pass(MINUTE)
  await say('On again')
  expect(computer.transcripts).toEqual({ call: ['On again'] })
})

// The limit lies somewhere between the two rows: ten minutes are a pause in a meeting, three hours
// are its end. The test does not fix the exact value.
it.each([
  [10, true],
  [180, false]
])('after %i minutes with the lid closed a recording goes on: %s', async (minutes, goesOn) => {
  await computer.pressTakeNotes('call')
  computer.sleep(minutes * MINUTE)
  await pass(20 * SECOND)
  expect(mic.isOpen).toBe(goesOn)
})

it('keeps a Stop that is pressed while the backend hangs', async () => {
  computer.backend = 'silence'
  await computer.pressTakeNotes('call')
  // The start has been hanging for 12 s when Stop comes. It is checked at once, after 40 s and
  // after the backend is back, since each of these moments could revive the start.
  await pass(12 * SECOND)
  await computer.press('stop')
  expect([mic.isOpen, computer.recordedMeeting.status]).toEqual([false, 'none'])
  await pass(40 * SECOND)
  expect([mic.isOpen, computer.waitsFor]).toEqual([false, undefined])
  computer.backend = 'answers'
  await pass(20 * SECOND)
  await say('Private')
  expect(computer.transcripts).toEqual({})
})

it('leaves a new note alone when the backend refuses to go on with the recording before', async () => {
  await computer.pressTakeNotes('old')
  mic.unplug()
  await pass(SECOND)
  // The refusal takes 5 s and the note is pressed 3 s after the microphone is back. So the answer
  // for the old recording comes in when the note is already being heard, and it may end only the
  // old one.
  computer.delays.set('/start', 5 * SECOND)
  computer.refusals.set('/start', [404, 'NOT_FOUND'])
  mic.isPluggedIn = true
  await pass(3 * SECOND)
  await computer.pressNewNote()
  await say('For the new note')
  await pass(3 * SECOND)
  // Cleared 4 s after the press, because the refusal holds for each start, the note's own
  // included. The 20 s that follow leave room for another attempt.
  computer.refusals.clear()
  await pass(20 * SECOND)
  expect(computer.transcripts).toEqual({ 'note-1': ['For the new note'] })
})

it('takes the notice of a refusal away when the meeting is recorded again', async () => {
  await computer.pressTakeNotes('call')
  mic.unplug()
  await pass(SECOND)
  computer.refusals.set('/start', [409, 'CONFLICT'])
  mic.isPluggedIn = true
  await pass(MINUTE)
  expect(computer.notices).toHaveLength(1)
  computer.refusals.clear()
  // The press is what clears the notice. It said that the meeting is not recorded, which would be
  // wrong from here on.
  await computer.press('start')
  await say('On again')
  expect([computer.transcripts, computer.notices]).toEqual([{ call: ['On again'] }, []])
})

// The call ends 4 s after the microphone is back. A start of 3 s can be answered just before that,
// one of 12 s is still under way, and neither may leave a recording behind.
it.each([3, 12])('records nothing when its call ends while it is being resumed, which takes %i s', async (seconds) => {
  await computer.setInCall(true)
  await computer.pressTakeNotes('call')
  await say('Hello')
  mic.unplug()
  await pass(MINUTE)
  computer.delays.set('/start', seconds * SECOND)
  mic.isPluggedIn = true
  await pass(4 * SECOND)
  await computer.setInCall(false)
  await pass(MINUTE)
  await say('Private')
  expect(computer.transcripts).toEqual({ call: ['Hello'] })
})

it('waits for no call with a meeting at the table, though the one before was a call', async () => {
  await computer.setInCall(true)
  await computer.pressTakeNotes('call')
  mic.unplug()
  await pass(MINUTE)
  mic.isPluggedIn = true
  // Time enough for the call's recording to be resumed. It is then stopped before the call ends,
  // so its tie to a call could be carried over to the next meeting.
  await pass(3 * MINUTE)
  await computer.press('stop')
  await computer.setInCall(false)
  await computer.pressTakeNotes('table')
  await say('In person')
  // With no call going on, a recording that waited for one would stay silent after the microphone
  // is back, and 'Goes on' would be lost.
  mic.unplug()
  await pass(SECOND)
  mic.isPluggedIn = true
  await pass(20 * SECOND)
  await say('Goes on')
  expect(computer.transcripts).toEqual({ table: ['In person', 'Goes on'] })
})

it('takes what was said in a call for a new note whose backend hangs, and nothing that is said after the call', async () => {
  await computer.setInCall(true)
  computer.backend = 'silence'
  await computer.pressNewNote()
  await say('In the call')
  await pass(2 * MINUTE)
  await computer.setInCall(false)
  await pass(MINUTE)
  // Checked before the backend has answered at all: the end of the call closes the microphone by
  // itself, without a meeting to refer to. The sentence from the call is kept all the same.
  expect(mic.isOpen).toBe(false)
  await say('Private')
  computer.backend = 'answers'
  await pass(MINUTE)
  await say('Private, too')
  expect(computer.transcripts).toEqual({ 'note-1': ['In the call'] })
})

it('keeps what was said without a connection over a night, and records nothing of the next morning', async () => {
  computer.setOnline(false)
  await computer.pressNewNote()
  await say('At the customer')
  // 14 hours. The sleep ends the recording but not the keeping of its words, so the connection
  // that comes back delivers 'At the customer' and opens nothing.
  computer.sleep(14 * 60 * MINUTE)
  await pass(20 * SECOND)
  computer.setOnline(true)
  await pass(20 * SECOND)
  await say('Private')
  await pass(MINUTE)
  expect([mic.isOpen, computer.transcripts]).toEqual([false, { 'note-1': ['At the customer'] }])
})

it('keeps what was said without a connection when its call ends first, and takes nothing of the next call', async () => {
  await computer.setInCall(true)
  computer.setOnline(false)
  await computer.pressTakeNotes('first')
  await say('First customer')
  await pass(MINUTE)
  await computer.setInCall(false)
  await pass(5 * MINUTE)
  // The next call begins while the first one's words still wait. A start that asked only whether
  // some call is on would take this one for its own.
  await computer.setInCall(true)
  await say('Next customer')
  computer.setOnline(true)
  await pass(MINUTE)
  expect([mic.isOpen, computer.transcripts]).toEqual([false, { first: ['First customer'] }])
})

it('keeps what was said without a connection when a headset is plugged out and in', async () => {
  computer.setOnline(false)
  await computer.pressNewNote()
  await say('Before')
  // Two things are missing at once, the microphone and the backend. The gap must neither drop the
  // first sentence nor split the note in two.
  mic.isPluggedIn = false
  await pass(20 * SECOND)
  mic.isPluggedIn = true
  await pass(20 * SECOND)
  await say('After')
  computer.setOnline(true)
  await pass(20 * SECOND)
  expect(computer.transcripts).toEqual({ 'note-1': ['Before', 'After'] })
})

it('leaves the next call alone when the headset was pulled out right after the last one', async () => {
  await computer.setInCall(true)
  await computer.pressTakeNotes('first')
  await say('First customer')
  await pass(MINUTE)
  // No time passes between the end of the call and the pulled headset. The loss of the microphone
  // could be taken for an interruption of the call, to be made good at the next chance.
  await computer.setInCall(false)
  mic.unplug()
  await pass(5 * MINUTE)
  mic.isPluggedIn = true
  // The headset is back 3 s before the next call begins, so a recording that still waited would
  // find both a microphone and a call.
  await pass(3 * SECOND)
  await computer.setInCall(true)
  await pass(20 * SECOND)
  await say('Next customer')
  expect([mic.isOpen, computer.transcripts]).toEqual([false, { first: ['First customer'] }])
})

it('records nothing after a long sleep, though somebody speaks at once', async () => {
  await computer.pressTakeNotes('call')
  computer.sleep(180 * MINUTE)
  // The first sign after waking is sound from the microphone, before any time has passed. It must
  // not count as proof that the recording simply went on; the length of the sleep decides.
  mic.emit('provider:audio-level', { level: 0.5, rmsLevel: 0.5, peakLevel: 0.5, dbLevel: -6 })
  await pass(20 * SECOND)
  expect(mic.isOpen).toBe(false)
})

it('records a new note after all, though it was stopped while its backend hung, and makes no second meeting', async () => {
  computer.backend = 'silence'
  await computer.pressNewNote()
  await pass(12 * SECOND)
  await computer.press('stop')
  await say('Private')
  // The same note is wanted again while the request for its meeting still hangs, so the press has
  // to join that request instead of sending another.
  await computer.pressStartMeeting()
  await say('Wanted')
  computer.backend = 'answers'
  await pass(SECOND)
  await say('More')
  expect(computer.transcripts).toEqual({ 'note-1': ['Wanted', 'More'] })
  // The transcript alone could not show a second, empty meeting. The list of requests does.
  expect(computer.requests.filter((request) => request === '_create_adhoc')).toHaveLength(1)
})

// `as const` keeps the exact strings as types, so that 'silence' and 'unreachable' are accepted
// for `computer.backend`.
it.each([
  ['a new note', 'silence', 'note-1'],
  ['a new note', 'unreachable', 'note-1'],
  ['a call', 'silence', 'call'],
  ['a call', 'unreachable', 'call']
] as const)(
  'writes down what was said for %s until a Stop, though the backend was in %s, and opens no microphone for that',
  async (what, backend, id) => {
    computer.setOnline(false)
    computer.backend = backend
    await (what === 'a call' ? computer.pressTakeNotes('call') : computer.pressNewNote())
    await say('Before the stop')
    await pass(20 * SECOND)
    await computer.press('stop')
    // Taken right after the Stop. The same number at the end shows that the kept words were
    // written down from memory, without opening a microphone.
    const { openings } = mic
    await say('Private')
    expect([mic.isOpen, computer.isOver]).toEqual([false, true])
    await pass(5 * MINUTE)
    computer.setOnline(true)
    await pass(MINUTE)
    await say('Private, too')
    expect([computer.transcripts, mic.openings, computer.waitsFor]).toEqual([{ [id]: ['Before the stop'] }, openings, undefined])
    // A session had to be opened to write the words down, so it has to be closed as well, though
    // nobody is there to press Stop for it.
    expect([computer.openSessions, computer.recordedMeeting.status]).toEqual([[], 'none'])
  }
)

it('keeps what was said for one meeting while the next is recorded, whether or not there is a connection', async () => {
  computer.setOnline(false)
  await computer.pressNewNote()
  await say('First')
  await computer.pressTakeNotes('second')
  await say('Second')
  await pass(MINUTE)
  await computer.press('stop')
  await computer.pressTakeNotes('third')
  await say('Third')
  computer.setOnline(true)
  await pass(20 * SECOND)
  await say('Third, online')
  // Back online, the running recording comes first: the words for 'note-1' and 'second' still wait
  // and are missing here. They follow within a minute after the Stop.
  expect(computer.transcripts).toEqual({ third: ['Third', 'Third, online'] })
  await computer.press('stop')
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ 'note-1': ['First'], second: ['Second'], third: ['Third', 'Third, online'] })
})

it('records the next meeting at once while the gateway keeps what was said for the last one waiting', async () => {
  computer.setOnline(false)
  await computer.pressTakeNotes('first')
  await say('First')
  await computer.press('stop')
  // A promise that never settles plays a gateway that hangs. Putting a settled one in its place
  // later helps only those who ask from then on; whoever waits for the old one goes on waiting.
  mic.firstStream = new Promise(() => {})
  computer.setOnline(true)
  await pass(10 * SECOND)
  mic.firstStream = Promise.resolve()
  await computer.pressTakeNotes('second')
  await say('Second')
  // One second after the words, 'second' is complete and 'first' has nothing yet. So the new
  // meeting did not queue behind the one that hangs.
  expect(computer.transcripts).toEqual({ second: ['Second'] })
  await computer.press('stop')
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ first: ['First'], second: ['Second'] })
})

it.each(['first', 'second'])('records the %s meeting at once while hours of the first are written down, and loses none', async (next) => {
  const words = Array.from({ length: 30 }, (_, index) => `Sentence ${index}`)
  computer.setOnline(false)
  await computer.pressTakeNotes('first')
  for (const text of words) await say(text)
  await computer.press('stop')
  // Slow reading keeps the writing busy, so that the press after 3.5 minutes comes in the middle
  // of it. Set back to 0 below, it lets the rest finish quickly.
  mic.readingMs = MINUTE
  computer.setOnline(true)
  await pass(3.5 * MINUTE)
  await computer.pressTakeNotes(next)
  await pass(MINUTE)
  expect(computer.recordedMeeting).toMatchObject({ status: 'recording', meetingId: next })
  mic.readingMs = 0
  await say('Now')
  await computer.press('stop')
  await pass(MINUTE)
  // The order is compared as well. If the first meeting is resumed, 'Now' has to stand behind all
  // 30 earlier sentences, although it was said while some of them were still unwritten.
  expect(computer.transcripts).toEqual(next === 'first' ? { first: [...words, 'Now'] } : { first: words, second: ['Now'] })
  expect(computer.openSessions).toEqual([])
})

it('shows that a note is heard whose meeting the backend did not make, and writes earlier words down after it', async () => {
  computer.setOnline(false)
  await computer.pressTakeNotes('first')
  await say('First')
  await computer.press('stop')
  // The writing of the first meeting is held up for five minutes, so the new note meets two
  // obstacles: an ending that takes long and a backend that fails to make its meeting.
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, 5 * MINUTE))
  computer.refusals.set('_create_adhoc', [500, 'INTERNAL'])
  computer.setOnline(true)
  await computer.pressNewNote()
  await pass(MINUTE)
  // Open, 'starting' and waiting for a 'connection' together: the note is heard, but its words
  // have nowhere to go yet.
  expect([mic.isOpen, computer.recordedMeeting.status, computer.waitsFor]).toEqual([true, 'starting', 'connection'])
  mic.lastWords = Promise.resolve()
  await computer.press('stop')
  await pass(10 * MINUTE)
  expect(computer.transcripts).toEqual({ first: ['First'] })
})

it('throws away what was said for a stopped recording when its user says so', async () => {
  computer.setOnline(false)
  await computer.pressNewNote()
  await say('Not for others')
  await computer.press('stop')
  await computer.pressDiscard()
  // Looked at while still offline. The words are gone with the press, and not only once the
  // backend could be asked.
  expect(computer.waitsFor).toBeUndefined()
  computer.setOnline(true)
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({})
})

it('goes on when its user resumes a meeting right after its call, in which the headset was out', async () => {
  await computer.setInCall(true)
  await computer.pressTakeNotes('call')
  await say('Hello')
  mic.unplug()
  await pass(MINUTE)
  // The call ends while the headset is out, which ends the wait for it. The press afterwards is a
  // new wish that is not bound to the call.
  await computer.setInCall(false)
  mic.isPluggedIn = true
  await pass(SECOND)
  await computer.press('start')
  await say('Afterwards')
  // A minute more, so that a late check for the end of the call would have its chance to close the
  // microphone again.
  await pass(MINUTE)
  await say('Still there')
  expect(computer.transcripts).toEqual({ call: ['Hello', 'Afterwards', 'Still there'] })
})

// A meeting that never had a microphone waits for one, but not for long: after one minute it
// begins, after ten it has been given up. The limit lies between.
it.each([
  [1, true],
  [10, false]
])('begins a recording that had no microphone when there is one after %i minutes: %s', async (minutes, begins) => {
  mic.isPluggedIn = false
  await computer.pressTakeNotes('call')
  await pass(minutes * MINUTE)
  mic.isPluggedIn = true
  await pass(20 * SECOND)
  await say('Somebody')
  expect(computer.transcripts).toEqual(begins ? { call: ['Somebody'] } : {})
})

it('writes the end of a call down at its time that ended without a connection', async () => {
  await computer.setInCall(true)
  await computer.pressTakeNotes('outage-in-call')
  await pass(30 * SECOND)
  await say('With a connection')
  computer.backend = 'unreachable'
  mic.isGatewayThere = false
  // Taken before `say`, which itself lets a second pass.
  const saidAt = Date.now()
  await say('Without')
  await computer.setInCall(false)
  // The page asks the backend again before the main process looks.
  await pass(33 * SECOND)
  computer.backend = 'answers'
  mic.isGatewayThere = true
  await pass(2 * MINUTE)
  expect([computer.transcripts, computer.openSessions]).toEqual([{ 'outage-in-call': ['With a connection', 'Without'] }, []])
  // Written down more than 30 s later, the sentence still has to carry the time at which it was
  // said. Were it missing, the difference would be NaN, which is less than nothing, and the test
  // would fail.
  expect(Math.abs(computer.datedAt.Without! - saidAt)).toBeLessThan(SECOND)
})

it('calls nothing missing that was said for a meeting resumed without a connection', async () => {
  await computer.pressTakeNotes('again')
  await say('Before')
  computer.setOnline(false)
  await say('Without')
  await computer.press('stop')
  await pass(5 * SECOND)
  // Resumed while still offline, so two stretches of the same meeting wait: 'Without' from before
  // the Stop and 'Offline' from after it. Both have to be in place before 'After' follows.
  await computer.pressTakeNotes('again')
  const saidAt = Date.now()
  await say('Offline')
  await pass(30 * SECOND)
  computer.setOnline(true)
  await pass(20 * SECOND)
  await say('After')
  expect([computer.transcripts, computer.notices]).toEqual([{ again: ['Before', 'Without', 'Offline', 'After'] }, []])
  expect(Math.abs(computer.datedAt.Offline! - saidAt)).toBeLessThan(100)
})

it('writes the end of a recording down at its time that was stopped without a connection, also while the next meeting is recorded', async () => {
  await computer.pressTakeNotes('outage')
  await say('With a connection')
  computer.setOnline(false)
  const saidAt = Date.now()
  await say('Without')
  await computer.press('stop')
  await pass(5 * MINUTE)
  expect([mic.isOpen, computer.isOver]).toEqual([false, true])
  // The note is pressed while 'Without' still waits, so the end of the old meeting and the running
  // note share the connection that comes back, and neither may get the other's words.
  await computer.pressNewNote()
  await say('Next')
  computer.setOnline(true)
  await pass(20 * SECOND)
  await computer.press('stop')
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ outage: ['With a connection', 'Without'], 'note-1': ['Next'] })
  expect(Math.abs(computer.datedAt.Without! - saidAt)).toBeLessThan(100)
  expect(computer.openSessions).toEqual([])
})

it('goes on in the same recording when a Stop is taken back while the backend hangs', async () => {
  computer.backend = 'silence'
  await computer.pressTakeNotes('call')
  await say('Before')
  await computer.press('stop')
  await say('Private')
  // The backend has not yet heard of the Stop, nor of the start. The three sentences go into one
  // meeting, and only what was said between Stop and start is left out.
  await computer.press('start')
  await say('After')
  computer.backend = 'answers'
  await pass(20 * SECOND)
  await say('On')
  expect([computer.transcripts, computer.recordedMeeting.status]).toEqual([{ call: ['Before', 'After', 'On'] }, 'recording'])
})

it('goes on when a Stop is taken back while the gateway hangs', async () => {
  mic.firstStream = new Promise(() => {})
  await computer.pressTakeNotes('call')
  await say('Before')
  await computer.press('stop')
  await say('Private')
  mic.firstStream = Promise.resolve()
  await computer.press('start')
  // Both states are right here: waiting for the connection or already recording. The status counts
  // only if nothing is waited for, and `stringMatching` reads its string as a regular expression,
  // so either word fits.
  expect([mic.isOpen, computer.waitsFor ?? computer.recordedMeeting.status]).toEqual([true, expect.stringMatching('connection|recording')])
  await say('After')
  await pass(20 * SECOND)
  await say('On')
  expect([computer.transcripts, computer.recordedMeeting.status]).toEqual([{ call: ['Before', 'After', 'On'] }, 'recording'])
})

/** Answers with the way to end the writing. */
function holdLastWords(): () => void {
  // Does by hand what a timer does in other tests: the recording stays in its ending until the
  // caller says so. Calling the answer twice does no harm, as a promise settles once.
  let end = () => {}
  mic.lastWords = new Promise<void>((resolve) => (end = resolve))
  return end
}

it.each(['New note', 'Take notes'])('stops "%s" though the words of an earlier recording are just being written down', async (button) => {
  computer.setOnline(false)
  await computer.pressTakeNotes('first')
  await say('First')
  await computer.press('stop')
  const end = holdLastWords()
  computer.setOnline(true)
  await pass(10 * SECOND)
  // Set only after the first meeting had 10 s to begin its writing. The Stop comes one second
  // after the press, so a start of 3 s cannot have been answered by then.
  computer.delays.set('/start', 3 * SECOND)
  await (button === 'New note' ? computer.pressNewNote() : computer.pressTakeNotes('second'))
  await say('Second')
  await computer.press('stop')
  await say('Private')
  end()
  await pass(MINUTE)
  await say('Private, too')
  // The ids differ between the two buttons, so only the words are compared. `String` joins a
  // meeting's sentences with commas: a stray one would give 'Second,Private', which is not in the
  // expected set.
  expect([mic.isOpen, new Set(Object.values(computer.transcripts).map(String))]).toEqual([false, new Set(['First', 'Second'])])
})

it('loses nothing, and shows that it records, when a meeting is resumed while its earlier words are written down in vain', async () => {
  computer.setOnline(false)
  await computer.pressTakeNotes('call')
  await say('One')
  await computer.press('stop')
  const end = holdLastWords()
  computer.delays.set('/start', 2 * SECOND)
  computer.setOnline(true)
  // Half a second less than a start takes. The gateway disappears while the session for the kept
  // words is still being opened, so the writing begins and then fails.
  await pass(1.5 * SECOND)
  mic.isGatewayThere = false
  await pass(5 * SECOND)
  await computer.press('start')
  await say('Two')
  // The failed writing ends after the resumed recording has begun to keep 'Two'. Its end must not
  // take the new recording along, and 'One' has to be kept for another try.
  end()
  await pass(10 * SECOND)
  computer.setOnline(true)
  await pass(30 * SECOND)
  await say('Three')
  expect([mic.isOpen, computer.recordedMeeting.status]).toEqual([true, 'recording'])
  expect(computer.transcripts).toEqual({ call: ['One', 'Two', 'Three'] })
})

it.each(['microphone', 'connection'])(
  'takes nothing that is said for a new note into the last meeting, which had no %s, though the backend refuses the note',
  async (lacked) => {
    if (lacked === 'connection') computer.setOnline(false)
    await computer.pressTakeNotes('last')
    await say('Last customer')
    if (lacked === 'microphone') mic.unplug()
    await pass(15 * SECOND)
    // What the last meeting lacked comes back just before the note is pressed, so it could resume
    // at the very moment when the note is wanted. It would then hear the next customer.
    mic.isPluggedIn = true
    computer.setOnline(true)
    computer.refusals.set('_create_adhoc', [500, 'INTERNAL'])
    await computer.pressNewNote()
    await pass(SECOND)
    await say('Next customer')
    await pass(20 * SECOND)
    await say('Next customer, too')
    await computer.press('stop')
    await pass(MINUTE)
    // The note has no meeting and was stopped, so its words appear nowhere. An empty place is
    // right here; a sentence under 'last' would be the wrong customer's.
    expect([computer.transcripts, computer.openSessions]).toEqual([{ last: ['Last customer'] }, []])
  }
)

it('turns to the call whose notice is pressed last, while the start for another one hangs and while a recording ends', async () => {
  computer.backend = 'silence'
  await computer.pressTakeNotes('first')
  await say('First')
  await pass(5 * SECOND)
  await computer.pressTakeNotes('second')
  await say('Second')
  computer.backend = 'answers'
  await pass(30 * SECOND)
  // The second recording cannot end while 'third' and 'fourth' are pressed one after the other.
  // Each press is followed by a sentence that belongs to the call pressed last.
  const end = holdLastWords()
  for (const call of ['third', 'fourth']) {
    await computer.pressTakeNotes(call)
    await say(call)
  }
  end()
  await pass(SECOND)
  await computer.press('stop')
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ first: ['First'], second: ['Second'], third: ['third'], fourth: ['fourth'] })
})

it('names the meeting whose words wait, and discards no others', async () => {
  computer.setOnline(false)
  for (const meeting of ['first', 'second']) {
    await computer.pressTakeNotes(meeting)
    await say(meeting)
    await computer.press('stop')
  }
  await pass(2 * SECOND)
  // The open page's own come first.
  expect(document.body.textContent).not.toContain('first')
  await computer.pressDiscard()
  await pass(2 * SECOND)
  expect(document.body.textContent).toContain('What was said is kept · first')
  computer.setOnline(true)
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ first: ['first'] })
})

it('records the third meeting when it is pressed just as the second one begins', async () => {
  await computer.pressTakeNotes('first')
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, SECOND))
  await computer.pressNewNote()
  // About 100 ms before the first recording has ended, so the third press falls into the change to
  // the note. The new promise then gives the note's own ending a second, too.
  await pass(900)
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, SECOND))
  await computer.pressTakeNotes('third')
  await pass(2 * SECOND)
  await say('Hello')
  // One open session: the note may have got as far as opening one, and it must not be left behind.
  expect([computer.transcripts, computer.openSessions]).toEqual([{ third: ['Hello'] }, ['third']])
})

it('leaves the session of words that wait open while the next meeting waits, too', async () => {
  await computer.pressTakeNotes('first')
  await say('One')
  mic.setGatewayThere(false)
  computer.refusals.set('/start', [503, 'UNAVAILABLE'])
  await say('Two')
  await computer.pressTakeNotes('second')
  await say('Three')
  await pass(MINUTE)
  // The session of 'first' stays open because 'Two' still has to go into it. 'second' has none, as
  // its start is refused, and is the one that waits for a connection.
  expect([computer.openSessions, computer.waitsFor]).toEqual([['first'], 'connection'])
  mic.setGatewayThere(true)
  computer.refusals.clear()
  await pass(MINUTE)
  await computer.press('stop')
  await pass(MINUTE)
  expect([computer.transcripts, computer.openSessions]).toEqual([{ first: ['One', 'Two'], second: ['Three'] }, []])
})

it.each([true, false])('keeps the words for a new note when the backend is back but not ready, stopped: %s', async (isStopped) => {
  computer.setOnline(false)
  await computer.pressNewNote()
  await say('At the customer')
  await pass(15 * SECOND)
  if (isStopped) await computer.press('stop')
  // The connection is back before the backend is ready. A 503 at this moment must not count as a
  // final answer, or the words of the outage would be thrown away.
  computer.refusals.set('_create_adhoc', [503, 'UNAVAILABLE'])
  computer.setOnline(true)
  await pass(10 * SECOND)
  computer.refusals.clear()
  await pass(5 * MINUTE)
  expect([computer.transcripts, computer.notices]).toEqual([{ 'note-1': ['At the customer'] }, []])
})

it('dates what was said without a connection in its order and with its distances, and what follows later', async () => {
  computer.setOnline(false)
  await computer.pressTakeNotes('call')
  for (const text of ['One', 'Two', 'Three']) {
    await say(text)
    await pass(44 * SECOND)
  }
  await computer.press('stop')
  computer.setOnline(true)
  await pass(20 * SECOND)
  await computer.press('start')
  await say('Four')
  const { One, Two, Three, Four } = computer.datedAt as Record<'One' | 'Two' | 'Three' | 'Four', number>
  // The distances are exact, 44 s of silence plus the second in `say`, although all three
  // sentences are written down together. 'Four' was said live and must not be dated before them.
  expect([Two - One, Three - Two, Four > Three]).toEqual([45 * SECOND, 45 * SECOND, true])
})

it('keeps the words for a note whose meeting the backend refuses after an outage until somebody opens it', async () => {
  computer.setOnline(false)
  await computer.pressNewNote()
  await say('At the customer')
  await pass(MINUTE)
  await say('Later')
  // A refusal like this one does not pass by waiting. The recording ends, but its words stay and
  // wait for the 'meeting' instead of the connection.
  computer.refusals.set('_create_adhoc', [402, 'PAYMENT_REQUIRED'])
  computer.setOnline(true)
  await pass(MINUTE)
  expect([mic.isOpen, computer.isOver, computer.waitsFor]).toEqual([false, true, 'meeting'])
  const note = computer.path
  computer.refusals.clear()
  // They keep no others waiting.
  computer.setOnline(false)
  await computer.pressTakeNotes('call')
  await say('In the call')
  await computer.press('stop')
  computer.setOnline(true)
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ call: ['In the call'] })
  // Opening the note is enough to have its meeting made and its words written down. The microphone
  // stays closed, since reading is no wish to record.
  await computer.open(note)
  await pass(20 * SECOND)
  expect([mic.isOpen, computer.waitsFor]).toEqual([false, undefined])
  expect(computer.transcripts).toEqual({ call: ['In the call'], 'note-1': ['At the customer', 'Later'] })
})

it.each([2, 8])('records the meeting that its user turns back to while its last words take %i s', async (seconds) => {
  await computer.pressTakeNotes('first')
  await say('First')
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, seconds * SECOND))
  await computer.pressTakeNotes('second')
  await say('Wrong button')
  // One second after the switch, so the first meeting is still ending in both rows. With 2 s its
  // ending is over at about 'First again', with 8 s only during the 20 s that follow.
  await computer.pressTakeNotes('first')
  await say('First again')
  await pass(20 * SECOND)
  await say('Still first')
  mic.lastWords = Promise.resolve()
  await computer.press('stop')
  // Kept before `say` lets time pass, so that it shows the microphone at the moment of the Stop
  // and not a second later.
  const isOpen = mic.isOpen
  await say('Private')
  await pass(5 * MINUTE)
  expect([isOpen, computer.transcripts, computer.openSessions]).toEqual([
    false,
    { first: ['First', 'First again', 'Still first'], second: ['Wrong button'] },
    []
  ])
})

it('records a meeting that is started again while its last words are written down', async () => {
  await computer.pressTakeNotes('first')
  await say('First')
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, 3 * SECOND))
  await computer.press('stop')
  await computer.pressTakeNotes('first')
  await say('Again')
  await pass(20 * SECOND)
  await say('Still')
  expect([mic.isOpen, computer.transcripts]).toEqual([true, { first: ['First', 'Again', 'Still'] }])
})

it('keeps a call that was left for the next one while the backend took no words', async () => {
  await computer.pressTakeNotes('first')
  // Only the writing of words fails; meetings can still be started. So each of the three meetings
  // has words that wait when the next one is pressed.
  computer.refusals.set('_attach_text', [503, 'UNAVAILABLE'])
  await say('First')
  await pass(SECOND)
  await computer.pressTakeNotes('second')
  await say('Second')
  await pass(2 * SECOND)
  await computer.pressTakeNotes('third')
  await say('Third')
  await pass(MINUTE)
  await say('Still third')
  computer.refusals.clear()
  await computer.press('stop')
  await pass(10 * MINUTE)
  // Kept words can arrive after later ones, so the test fixes their dates and not their order of
  // arrival. `sort` changes the arrays in place, and these are what the next line compares.
  for (const sentences of Object.values(computer.transcripts)) sentences.sort((a, b) => computer.datedAt[a]! - computer.datedAt[b]!)
  expect(computer.transcripts).toEqual({ first: ['First'], second: ['Second'], third: ['Third', 'Still third'] })
})

it('hears a call whose start the backend cannot answer yet', async () => {
  await computer.pressTakeNotes('first')
  await say('First')
  // The backend cannot say whether the call has a session. The microphone opens without that
  // answer, and 'Second' is kept until it comes.
  computer.refusals.set('active_local_session', [503, 'UNAVAILABLE'])
  await pass(2 * SECOND)
  await computer.pressTakeNotes('second')
  await say('Second')
  computer.refusals.clear()
  await pass(MINUTE)
  expect([mic.isOpen, computer.transcripts]).toEqual([true, { first: ['First'], second: ['Second'] }])
})

it('goes on with a new note that its user comes back to while its first start still runs', async () => {
  for (const request of ['/start', '_create_adhoc']) computer.delays.set(request, 3 * SECOND)
  await computer.pressTakeNotes('first')
  await say('First')
  await pass(10 * SECOND)
  // The note is pressed at 0 s, 'first' again at 3 s and the note once more at 5 s, while the
  // first ending takes 4 s and each request 3 s. So the answers to the note's first start can
  // arrive after its user has left it, or come back.
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, 4 * SECOND))
  await computer.pressNewNote()
  await say('Note')
  await pass(2 * SECOND)
  const note = computer.path
  await computer.pressTakeNotes('first')
  await say('First again')
  await pass(SECOND)
  await computer.open(note)
  await computer.press('start')
  await say('Back')
  await pass(30 * SECOND)
  await say('Still there')
  await computer.press('stop')
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ first: ['First', 'First again'], 'note-1': ['Note', 'Back', 'Still there'] })
})

it.each(['second', 'first', 'new note'])(
  'records nothing after a Stop on the nub while the start of the %s waits for the last words',
  async (next) => {
    await computer.pressTakeNotes('first')
    await say('First')
    mic.lastWords = new Promise((resolve) => setTimeout(resolve, 4 * SECOND))
    // Only a stopped meeting can be started again, so this row needs a Stop first. In the other
    // two the press itself ends the first recording.
    if (next === 'first') await computer.press('stop')
    await (next === 'new note' ? computer.pressNewNote() : computer.pressTakeNotes(next))
    await pass(SECOND)
    // Goes straight to the service, without a button of the page. It is not awaited: it may need
    // the last words to end, and these need the clock that only the next `pass` moves.
    void recordingService.stopRecording()
    await pass(SECOND)
    expect(mic.isOpen).toBe(false)
    await pass(10 * SECOND)
    await say('Private')
    await pass(MINUTE)
    // All sentences of all meetings in one list, so that a word under an unexpected id would show
    // as well.
    expect([mic.isOpen, Object.values(computer.transcripts).flat()]).toEqual([false, ['First']])
  }
)

it('can be stopped when a meeting is recorded again while its last words are written down', async () => {
  await computer.pressTakeNotes('call')
  await say('First')
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, 4 * SECOND))
  await computer.press('stop')
  await computer.pressTakeNotes('call')
  await say('Again')
  // Three seconds before the first ending is over, so this Stop meets a recording that is heard
  // but has not begun at the backend. 'Again' was said before it and is kept.
  await computer.press('stop')
  const isOpen = mic.isOpen
  await say('Private')
  await pass(MINUTE)
  expect([isOpen, mic.isOpen, computer.transcripts]).toEqual([false, false, { call: ['First', 'Again'] }])
})

it('records a meeting that is started again after a Stop on the nub, though its first start still runs', async () => {
  computer.delays.set('/start', 5 * SECOND)
  await computer.pressTakeNotes('call')
  void recordingService.stopRecording()
  await say('Private')
  expect([mic.isOpen, computer.recordedMeeting.status]).toEqual([false, 'none'])
  // The first start is answered after 5 s, this press comes after about one. The late answer
  // belongs to a start that was stopped, and must neither end the new one nor stand in its way.
  await computer.pressTakeNotes('call')
  await say('Again')
  await pass(20 * SECOND)
  await say('Still')
  expect([mic.isOpen, computer.transcripts]).toEqual([true, { call: ['Again', 'Still'] }])
})

it.each(['Take notes', 'Resume'])('keeps what is said after "%s" while the backend cannot end the last session', async (button) => {
  await computer.pressTakeNotes('call')
  await say('First')
  computer.refusals.set('/end', [503, 'UNAVAILABLE'])
  await computer.press('stop')
  // The backend can now neither end the old session nor say whether one is open, so nothing tells
  // the new start what it will find. It has to keep the words until both are answered.
  computer.refusals.set('active_local_session', [503, 'UNAVAILABLE'])
  await (button === 'Resume' ? computer.press('start') : computer.pressTakeNotes('call'))
  await say('Again')
  await pass(5 * SECOND)
  computer.refusals.clear()
  await pass(MINUTE)
  await say('Still')
  expect([mic.isOpen, computer.transcripts, computer.notices]).toEqual([true, { call: ['First', 'Again', 'Still'] }, []])
})

it('turns to the note that is wanted just when the recording of another one begins', async () => {
  await computer.pressTakeNotes('first')
  await say('First')
  const endsAt = Date.now() + 4 * SECOND
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, 4 * SECOND))
  await computer.press('stop')
  await computer.pressNewNote()
  await say('Second')
  // The page has not heard of it yet.
  await pass(endsAt - Date.now())
  await computer.pressNewNote()
  await say('Third')
  await pass(MINUTE)
  await say('Still third')
  await computer.press('stop')
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ first: ['First'], 'note-1': ['Second'], 'note-2': ['Third', 'Still third'] })
})

it('shows that a new note is heard while its backend is slow, also when another meeting was recorded', async () => {
  await computer.pressTakeNotes('call')
  computer.delays.set('_create_adhoc', 3 * SECOND)
  await computer.pressNewNote()
  // No time is let pass after the press, so this is what the user sees at once, long before the 3
  // s of the backend are over.
  expect([mic.isOpen, computer.recordedMeeting]).toMatchObject([true, { status: 'starting', title: 'Untitled meeting' }])
})

it('records nothing after a call that ends while its start waits for the last words of another one', async () => {
  await computer.setInCall(true)
  await computer.pressTakeNotes('first')
  await say('First')
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, 80 * SECOND))
  await computer.press('stop')
  await computer.pressTakeNotes('second')
  // With the second in `say`, the call ends 71 s into an ending of 80 s. The start of 'second' is
  // still waiting then, and when its turn comes 9 s later it may write down what was said but open
  // nothing.
  await pass(70 * SECOND)
  await say('Second')
  await computer.setInCall(false)
  // The next customer's call could follow at once.
  await pass(2 * MINUTE)
  await say('Private')
  expect([mic.isOpen, computer.transcripts]).toEqual([false, { first: ['First'], second: ['Second'] }])
})
