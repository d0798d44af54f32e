/*
 * Checks what becomes of a recording, and of the words already said, when the backend or the
 * transcription gateway refuses it. The tests share one pattern: set delays and refusals on the
 * played computer, press a button, speak through the scripted microphone and let time pass. They
 * then compare the microphone, the notices, the requests and the transcripts with what is
 * expected. Order matters: a refusal has to be set before the request it should meet, and a pause
 * has to outlast the delay before its outcome can be checked.
 */
import { screen } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import { pass, PlayedComputer } from './played-computer.tsx'
import { microphone as mic } from './scripted-microphone.ts'

// Vitest hoists this above the imports. The app's provider and `mic` then come from the same
// module, so setting a flag on `mic` steers what the app records with.
vi.mock('#main/transcription/create-recording-provider.ts', () => import('./scripted-microphone.ts'))

const SECOND = 1000
const MINUTE = 60 * SECOND

let computer: PlayedComputer
beforeEach(async () => {
  computer = await PlayedComputer.start()
})

it.each([
  ['Take notes', '/start', 402],
  ['Take notes', '/start', 409],
  ['New note', '/start', 403],
  ['New note', '_create_adhoc', 400]
] as const)(
  'reports a start with "%s" that is refused after some seconds at %s with %i, and keeps what was said for the next press alone',
  async (button, step, status) => {
    computer.delays.set(step, 5 * SECOND)
    computer.refusals.set(step, [status, status === 409 ? 'CONFLICT' : 'REFUSED'])
    await (button === 'New note' ? computer.pressNewNote() : computer.pressTakeNotes('call'))
    mic.say('Hello')
    await pass(10 * SECOND)
    expect([mic.isOpen, computer.waitsFor, computer.recordedMeeting.status]).toEqual([false, undefined, 'none'])
    expect(computer.notices).toEqual([expect.stringContaining('Failed to start')])
    // Taken once the refusal is in, so that the slice below holds only later requests. An empty
    // slice after five minutes means that nothing was retried without a press.
    const { length } = computer.requests
    await pass(5 * MINUTE)
    expect(computer.requests.slice(length)).toEqual([])

    computer.refusals.clear()
    // The refused step decides, not the button pressed first. A new note refused at "/start" goes
    // on with the same button as a meeting, while one refused at "_create_adhoc" still needs
    // "Start meeting".
    await (step === '/start' ? computer.press('start') : computer.pressStartMeeting())
    mic.say('Again')
    // The delay of 5 s is still set for this second start, so the pause has to be longer than
    // that.
    await pass(20 * SECOND)
    expect([Object.values(computer.transcripts), computer.waitsFor]).toEqual([[['Hello', 'Again']], undefined])
  }
)

it('reports the refusal of a new note that is started again while the main process has its meeting made', async () => {
  computer.setOnline(false)
  await computer.pressNewNote()
  mic.say('Hello')
  await pass(5 * SECOND)
  await computer.press('stop')
  computer.delays.set('_create_adhoc', 5 * SECOND)
  computer.refusals.set('_create_adhoc', [400, 'REFUSED'])
  const { length } = computer.requests
  computer.setOnline(true)
  await pass(2 * SECOND)
  await computer.pressStartMeeting()
  // Two seconds into a request that takes five, the press has opened the microphone but sent no
  // second "_create_adhoc". The refusal of that one request then has to reach the recording begun
  // in the meantime, which the next pause, up to second 7, covers.
  expect([mic.isOpen, computer.requests.slice(length)]).toEqual([true, ['_create_adhoc']])
  await pass(5 * SECOND)
  expect([mic.isOpen, computer.notices]).toEqual([false, [expect.stringContaining('Failed to start')]])
})

it('writes down for its own meeting alone what was said until a refusal, also when another is recorded first', async () => {
  computer.delays.set('/start', SECOND)
  computer.refusals.set('/start', [402, 'REFUSED'])
  await computer.pressTakeNotes('call')
  mic.say('Hello')
  await pass(2 * SECOND)
  computer.refusals.clear()
  // "next" comes first on purpose: "Hello" has to wait through another meeting's recording and
  // then stand before the later sentence of "call".
  for (const meeting of ['next', 'call']) {
    await computer.pressTakeNotes(meeting)
    mic.say(`This is the ${meeting}`)
    await pass(20 * SECOND)
    await computer.press('stop')
  }
  expect(computer.transcripts).toEqual({ next: ['This is the next'], call: ['Hello', 'This is the call'] })
})

it.each([
  ['Take notes', '/start', 402, 'Kiroa does not take it now'],
  ['New note', '/start', 403, 'Kiroa does not take it now'],
  ['New note', '_create_adhoc', 400, 'once you start a meeting']
] as const)(
  'reports a start with "%s" that is refused late at %s, keeps what was said, and asks no more',
  async (button, step, status, text) => {
    computer.delays.set(step, 25 * SECOND)
    computer.refusals.set(step, [status, 'REFUSED'])
    await (button === 'New note' ? computer.pressNewNote() : computer.pressTakeNotes('call'))
    mic.say('Hello')
    await pass(27 * SECOND)
    expect(computer.notices).toEqual([expect.stringContaining('Failed to start')])
    await pass(2 * MINUTE)
    // Unlike a refusal after 5 s, one after 25 s leaves something waiting for "meeting", and the
    // alert on the page says so. Only a press gets it going again.
    expect([mic.isOpen, computer.isOver, computer.waitsFor]).toEqual([false, true, 'meeting'])
    expect(screen.getAllByRole('alert').map(({ textContent }) => textContent)).toEqual([expect.stringContaining(text)])
    const { length } = computer.requests
    await pass(10 * MINUTE)
    expect(computer.requests.slice(length)).toEqual([])

    computer.refusals.clear()
    // The delay has to go too: at 25 s it would outlast the 20 s allowed below.
    computer.delays.clear()
    await (step === '/start' ? computer.press('start') : computer.pressStartMeeting())
    mic.say('Again')
    await pass(20 * SECOND)
    expect([Object.values(computer.transcripts), computer.waitsFor]).toEqual([[['Hello', 'Again']], undefined])
  }
)

it.each([
  ['is still on', ['The recording does not go on']],
  ['was stopped', []]
])(
  'keeps what was said without a connection when a colleague records the meeting by then, and the recording %s',
  async (state, notices) => {
    computer.setOnline(false)
    await computer.pressTakeNotes('call')
    mic.say('Hello')
    await pass(MINUTE)
    if (state === 'was stopped') await computer.press('stop')
    computer.refusals.set('/start', [409, 'CONFLICT'])
    computer.setOnline(true)
    await pass(5 * MINUTE)
    expect([mic.isOpen, computer.isOver, computer.waitsFor]).toEqual([false, true, 'turn'])
    // A notice's title and description are compared as one text, with no space between them. A
    // recording that was already stopped gets no notice.
    expect(computer.notices).toEqual(notices.map((title) => `${title}The meeting is being recorded elsewhere.`))
    computer.refusals.clear()
    // No button is pressed here: what waits for its "turn" is written down by itself once the
    // refusal is gone.
    await pass(MINUTE)
    expect(computer.transcripts).toEqual({ call: ['Hello'] })
  }
)

it('keeps what was said before when "Resume" is refused', async () => {
  computer.setOnline(false)
  await computer.pressTakeNotes('call')
  mic.say('Hello')
  await pass(MINUTE)
  await computer.press('stop')
  computer.refusals.set('/start', [409, 'CONFLICT'])
  computer.setOnline(true)
  // Pressed right after the connection is back, so the new start meets the conflict while "Hello"
  // is still unwritten.
  await computer.press('start')
  await pass(MINUTE)
  expect(mic.isOpen).toBe(false)
  computer.refusals.clear()
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ call: ['Hello'] })
})

it('keeps what was said in an outage when the gateway refuses the recording after that', async () => {
  await computer.pressTakeNotes('call')
  computer.setOnline(false)
  mic.say('Hello')
  await pass(MINUTE)
  mic.refuse()
  computer.setOnline(true)
  await pass(MINUTE)
  expect([mic.isOpen, computer.isOver, computer.notices]).toEqual([false, true, [expect.stringContaining('Resume to keep recording')]])
  mic.isRefused = false
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ call: ['Hello'] })
})

it('tries now and then whether the gateway takes what was said, when it refuses all sound', async () => {
  await computer.setInCall(true)
  computer.setOnline(false)
  await computer.pressTakeNotes('call')
  mic.say('Hello')
  await pass(MINUTE)
  await computer.setInCall(false)
  await pass(20 * SECOND)
  mic.isSoundRefused = true
  const { starts } = mic
  computer.setOnline(true)
  await pass(5 * MINUTE)
  // Between 3 and 21 starts in five minutes, or roughly one every 14 to 100 s: it neither gives up
  // nor hammers the gateway.
  expect(mic.starts - starts).toBeGreaterThan(2)
  expect(mic.starts - starts).toBeLessThan(22)
  // The summary has to wait as well. It appears only together with the transcript, once the sound
  // is taken.
  expect([computer.isOver, computer.notices, computer.summaries]).toEqual([true, [], {}])
  mic.isSoundRefused = false
  await pass(MINUTE)
  expect([computer.transcripts, computer.summaries]).toEqual([{ call: ['Hello'] }, { call: ['Hello'] }])
})

it('tries no more often when the page asks after each try for a sentence that the backend refuses', async () => {
  computer.refusals.set('_attach_text', [400, 'INVALID'])
  await computer.pressTakeNotes('call')
  mic.say('Hello')
  await pass(SECOND)
  mic.isSoundRefused = true
  mic.say('Hello again')
  const { starts } = mic
  await computer.press('stop')
  await pass(5 * SECOND)
  // At most one new start within 5 s of the Stop, even with one sentence refused by the backend
  // and another by the gateway.
  expect(mic.starts - starts).toBeLessThan(2)
})
