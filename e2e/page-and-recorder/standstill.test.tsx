import { beforeEach, expect, it, vi } from 'vitest'
import { pass, PlayedComputer } from './played-computer.tsx'
import { microphone as mic } from './scripted-microphone.ts'

vi.mock('#main/transcription/create-recording-provider.ts', () => import('./scripted-microphone.ts'))

const SECOND = 1000
const MINUTE = 60 * SECOND

let computer: PlayedComputer
beforeEach(async () => {
  computer = await PlayedComputer.start()
})

it.each<[string, () => Promise<void>]>([
  ['Stop', () => computer.press('stop')],
  ['Stop, twice', () => computer.press('stop').then(() => computer.press('stop'))],
  ['Stop, and logs out', () => computer.press('stop').then(() => computer.pressLogOut())],
  ['Log out', () => computer.pressLogOut()],
  ['Take notes', () => computer.pressTakeNotes('next')],
  ['Stop and "Take notes"', () => computer.press('stop').then(() => computer.pressTakeNotes('next'))],
  ['Stop and "New note"', () => computer.press('stop').then(() => computer.pressNewNote())]
])('keeps what was said while the app stood still, whose user then presses %s', async (buttons, press) => {
  await computer.open('/meetings/call')
  await computer.press('start')
  mic.say('Hello')
  await pass(SECOND)
  await computer.standStill(async () => {
    mic.say('The last word')
    await press()
  })
  mic.say('To the next customer')
  await pass(MINUTE)
  const { call, ...others } = computer.transcripts
  expect([call, Object.values(others)]).toEqual([['Hello', 'The last word'], /note/.test(buttons) ? [['To the next customer']] : []])
})

it.each(['Resume', 'Take notes'])(
  'records when "%s" takes a Stop back while the app stands still, before anything was saved',
  async (button) => {
    const start = () => (button === 'Resume' ? computer.press('start') : computer.pressTakeNotes('call'))
    computer.delays.set('/start', 3 * SECOND)
    await computer.open('/meetings/call')
    await start()
    await computer.standStill(async () => {
      mic.say('Hello')
      await computer.press('stop')
      await start()
    })
    await pass(SECOND)
    expect(computer.recordedMeeting.status).toBe('starting')
    mic.say('Back again')
    await pass(MINUTE)
    expect([computer.transcripts, mic.isOpen, computer.recordedMeeting.status]).toEqual([
      { call: ['Hello', 'Back again'] },
      true,
      'recording'
    ])
  }
)

it.each([0, 100, 1000])('saves what was said for a start of %i ms whose user logs out while the app stands still', async (ms) => {
  computer.delays.set('/start', ms)
  await computer.open('/meetings/call')
  await computer.press('start')
  await computer.standStill(async () => {
    mic.say('Hello')
    await computer.pressLogOut()
  })
  await pass(MINUTE)
  expect([computer.transcripts, mic.isOpen, computer.openSessions]).toEqual([{ call: ['Hello'] }, false, []])
})

it('records nothing of a press that is taken back while the app stands still', async () => {
  const { starts } = mic
  computer.delays.set('/start', 3 * SECOND)
  await computer.open('/meetings/call')
  await computer.press('start')
  await computer.standStill(() => computer.press('stop'))
  await pass(MINUTE)
  expect([mic.starts - starts, mic.isOpen, computer.isOver, computer.openSessions]).toEqual([0, false, false, []])
})
