import { beforeEach, expect, it, vi } from 'vitest'
import { recordingService } from '#main/recording/recording-service.ts'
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

it.each<[string, () => Promise<void>]>([
  ['Take notes', () => computer.pressTakeNotes('next')],
  ['Stop and "New note"', () => computer.press('stop').then(() => computer.pressNewNote())]
])('keeps what was said after "%s" out of the meeting before, though the app stood still', async (_, press) => {
  await computer.open('/meetings/call')
  await computer.press('start')
  await pass(SECOND)
  await computer.standStill(async () => {
    mic.say('Good-bye')
    await pass(SECOND)
    await press()
    await pass(SECOND)
    mic.say('To the next customer')
  })
  await pass(MINUTE)
  const { call, ...others } = computer.transcripts
  expect([call, Object.values(others)]).toEqual([['Good-bye'], [['To the next customer']]])
})

it('writes down nothing that was said after a Stop, though the app stood still', async () => {
  await computer.open('/meetings/call')
  await computer.press('start')
  await pass(SECOND)
  await computer.standStill(async () => {
    mic.say('Good-bye')
    await pass(SECOND)
    await computer.press('stop')
    await pass(SECOND)
    mic.say('What a customer')
    await pass(SECOND)
    await computer.pressTakeNotes('next')
    await pass(SECOND)
    mic.say('Hello again')
    await pass(SECOND)
    await computer.press('stop')
    await pass(SECOND)
    mic.say('What a day')
  })
  await pass(MINUTE)
  expect([computer.transcripts, mic.isOpen, computer.openSessions]).toEqual([{ call: ['Good-bye'], next: ['Hello again'] }, false, []])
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
  // Its user is still reminded of the meeting.
  expect(recordingService.recordings.findLast('call')).toBeUndefined()
})

it('records on at once when it was the microphone that stood still, also early in a recording', async () => {
  await computer.pressTakeNotes('call')
  await pass(20 * SECOND)
  // Its recorder is given up, and the device is there.
  mic.unplug()
  mic.isPluggedIn = true
  await pass(3 * SECOND)
  mic.say('Hello')
  await pass(SECOND)
  expect([computer.transcripts, computer.recordedMeeting.status]).toEqual([{ call: ['Hello'] }, 'recording'])
})
