import { screen } from '@testing-library/react'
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

/** The meetings whose recordings a start has ended, as the page's notices name them. */
const endedByStart = () => computer.notices.map((notice) => /^Recording ended: (.*?)It made way/.exec(notice)?.[1] ?? notice)

it.each<[what: string, prepare: () => unknown]>([
  ['runs', () => pass(SECOND)],
  ['is only starting', () => {}],
  [
    'lacks a connection',
    async () => {
      computer.setOnline(false)
      await pass(20 * SECOND)
      for (const close of screen.queryAllByRole('button', { name: 'Close toast' })) close.click()
    }
  ],
  [
    'waits for its microphone',
    async () => {
      await pass(SECOND)
      mic.unplug()
      await pass(5 * SECOND)
    }
  ]
])('names the recording that a start ends while it %s, and leads back to it', async (_, prepare) => {
  await computer.pressTakeNotes('first')
  await prepare()
  await computer.pressNewNote()
  await pass(500)
  expect(endedByStart()).toEqual(['first'])
  screen.getByRole('button', { name: 'View meeting' }).click()
  await pass(500)
  expect([computer.path, endedByStart()]).toEqual(['/meetings/first', []])
})

it('names each recording of a row of starts, until it is recorded again', async () => {
  await computer.pressTakeNotes('first')
  await pass(SECOND)
  for (const meeting of ['second', 'third']) await computer.pressTakeNotes(meeting)
  await pass(SECOND)
  expect(endedByStart().sort()).toEqual(['first', 'second'])
  await computer.pressTakeNotes('first')
  await pass(SECOND)
  expect(endedByStart().sort()).toEqual(['second', 'third'])
})

it.each<[what: string, end: () => Promise<unknown>]>([
  ['its user has stopped it', () => computer.press('stop')],
  ['its call is over', () => computer.setInCall(false).then(() => pass(10 * SECOND))],
  ['the same one is pressed again', () => computer.pressTakeNotes('first')]
])('names no recording when a start has not ended it: %s', async (_, end) => {
  await computer.setInCall(true)
  await computer.pressTakeNotes('first')
  await pass(MINUTE)
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, 20 * SECOND))
  await end()
  if (!mic.isOpen) await computer.pressTakeNotes('second')
  await pass(MINUTE)
  expect([mic.isOpen, endedByStart()]).toEqual([true, []])
})

it.each(['New note', 'Take notes'])('leaves a recording that still ends alone when the next one, by "%s", is stopped', async (button) => {
  await computer.pressTakeNotes('first')
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, 20 * SECOND))
  await (button === 'New note' ? computer.pressNewNote() : computer.pressTakeNotes('second'))
  expect(computer.recordedMeeting).toMatchObject({ status: 'starting', title: button === 'New note' ? 'Untitled meeting' : 'second' })
  await pass(3 * SECOND)
  const isExplained = () => document.body.textContent.includes('The last recording is still finishing')
  expect(isExplained()).toBe(true)
  await computer.press('stop')
  expect([isExplained(), endedByStart(), computer.recordedMeeting.status]).toEqual([false, ['first'], 'none'])
  await computer.pressTakeNotes('first')
  await pass(SECOND)
  // Its last words belong there.
  expect(computer.openSessions).toContain('first')
  expect(computer.requests).not.toContain('end')
  await pass(MINUTE)
  expect([mic.isOpen, computer.recordedMeeting]).toMatchObject([true, { status: 'recording', meetingId: 'first' }])
})

it('leaves the session of words that are just being written down open, whatever is pressed meanwhile', async () => {
  computer.setOnline(false)
  await computer.pressTakeNotes('first')
  mic.say('First')
  await pass(SECOND)
  await computer.press('stop')
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, 20 * SECOND))
  computer.setOnline(true)
  await pass(10 * SECOND)
  computer.delays.set('/start', 3 * SECOND)
  for (const meeting of ['second', 'third']) await computer.pressTakeNotes(meeting)
  await pass(SECOND)
  expect(computer.openSessions).toContain('first')
  await pass(MINUTE)
  expect([computer.recordedMeeting, computer.openSessions]).toMatchObject([{ status: 'recording', meetingId: 'third' }, ['third']])
})

it('says in one notice what becomes of a new note that was stopped without a connection', async () => {
  computer.setOnline(false)
  await computer.pressNewNote()
  mic.say('Kept')
  await pass(20 * SECOND)
  await computer.press('stop')
  await pass(SECOND)
  expect(screen.getAllByRole('alert').map(({ textContent }) => textContent)).toEqual([
    'What was said is kept. It is written down once the connection is back.DiscardStart meeting'
  ])
  await computer.pressDiscard()
  expect(screen.getByRole('alert').textContent).toContain('Nothing is being recorded')
})

it('says that the next meeting is heard while the last one ends, though the connection is gone', async () => {
  await computer.pressTakeNotes('first')
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, 5 * SECOND))
  computer.setOnline(false)
  await computer.pressNewNote()
  await pass(SECOND)
  expect([mic.isOpen, computer.recordedMeeting.status]).toEqual([true, 'starting'])
  await pass(10 * SECOND)
  expect([mic.isOpen, computer.recordedMeeting.status, computer.waitsFor]).toEqual([true, 'starting', 'connection'])
})

it('says that the next meeting is heard while the start of the last one is given up', async () => {
  mic.firstStream = new Promise(() => {})
  computer.delays.set('/end', 3 * SECOND)
  await computer.pressTakeNotes('first')
  await computer.pressTakeNotes('second')
  await pass(SECOND)
  expect([mic.isOpen, computer.recordedMeeting]).toMatchObject([true, { status: 'starting', title: 'second' }])
})
