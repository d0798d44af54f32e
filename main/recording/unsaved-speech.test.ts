/*
 * Checks that a finished sentence outlives both the app and a failing disk until its own account
 * reports it saved. Sentences go in through begin and add, and noteSaved takes them out. A second
 * UnsavedSpeech on the same folder plays the next start of the app: it shares no memory with the
 * first, so what it returns came from the files. An instance reads the folder once, at its first
 * use, so files must be in place before it is asked.
 */
import { mkdtempSync, readdirSync, renameSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { UnsavedSpeech } from './unsaved-speech.ts'

// Spying keeps the real file calls working, yet lets the full-disk test replace writeFileSync for
// a while.
vi.mock('node:fs', { spy: true })

const DAY = 24 * 60 * 60_000
const recording = {
  account: 'ann',
  windowId: 'window',
  meetingId: 'meeting',
  meetingTitle: 'Demo',
  startedAt: Date.now(),
  recordingMode: 'adhoc',
  sessionId: 'session',
  sessionBeganMs: 0
} as const

let folder: string
let speech: UnsavedSpeech

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'unsaved-speech-'))
  speech = new UnsavedSpeech(() => folder)
})

/**
 * The start time doubles as the window's sequence number, so equal arguments name the same window
 * again and a test can report a sentence saved without having kept it.
 */
function sentence(streamId: string, startTime: number) {
  const word = { text: 'Hello', start_timestamp: startTime, end_timestamp: startTime + 1, confidence: 1 }
  const segment = { id: '1', speaker: 'Me', text: 'Hello.', startTime, endTime: startTime + 1, isHost: true, words: [word] }
  return { segment, isPartial: false, window: { streamId, providerEpoch: 0, track: null, windowSequence: startTime } }
}

it('brings back in their order and with their numbers the sentences that nobody has saved, under the session they belong to', () => {
  // Starts 2, 10 and 1 get positions 1, 2 and 3, so sorting by start time would fail here.
  const said = [2, 10, 1].map((startTime) => sentence('../a', startTime))
  const current = speech.begin({ ...recording, sessionId: null })
  for (const one of said) speech.add(current, one)
  // Binding a first session does not renumber, so positions 2 and 3 remain once the first sentence
  // is saved.
  speech.bindSession(current, 'session')
  speech.noteSaved(said[0]!.window, 'ann')
  speech.noteSaved(sentence('unknown', 1).window, 'ann')
  writeFileSync(join(folder, 'cut-off.json'), '{"recording":')

  const later = new UnsavedSpeech(() => folder)
  expect(later.latestOf('ben')).toBeUndefined()
  expect(later.allOf('ben')).toEqual([])
  const place = {
    windowId: 'window',
    meetingId: 'meeting',
    meetingTitle: 'Demo',
    startedAt: recording.startedAt,
    sessionId: 'session',
    sessionBeganMs: 0
  }
  const origin = { ...place, isAbandoned: true, isOnDisk: true }
  expect(later.allOf('ann')).toEqual(
    [1, 2].map((index) => ({ ...said[index], origin: { ...origin, receipt: said[index]!.window, position: index + 1 } }))
  )
  // Two unsaved sentences and the cut-off file, which is skipped but not deleted.
  expect(readdirSync(folder)).toHaveLength(3)
})

it('offers the rest of every recording at once, with a session or without, however old the clock makes it', () => {
  for (const days of [3, 400, 1, 2]) {
    const old = speech.begin({
      ...recording,
      windowId: `${days}`,
      startedAt: Date.now() - days * DAY,
      sessionId: days === 2 ? null : `${days} days`
    })
    speech.add(old, sentence(`stream-${days}`, 1))
  }
  const later = new UnsavedSpeech(() => folder)
  expect(later.allOf('ann').map(({ origin }) => origin?.sessionId)).toEqual(['400 days', '3 days', null, '1 days'])
  expect(later.latestOf('ann')?.sessionId).toBe('1 days')
  later.noteSaved(sentence('stream-1', 1).window, 'ann')
  // The recording of two days ago is newer but has no session, so latestOf passes over it.
  expect(later.latestOf('ann')?.sessionId).toBe('3 days')
  expect(readdirSync(folder)).toHaveLength(3)
})

it('lets go of no sentence on another account’s word, nor of a file that it cannot read at the moment', () => {
  const said = sentence('a', 1)
  speech.add(speech.begin(recording), said)
  speech.noteSaved(said.window, 'ben')
  // A link to nothing is listed in the folder but fails to open, like a file that is out of reach
  // for now.
  symlinkSync(join(folder, 'out of reach'), join(folder, 'held.json'))
  expect(new UnsavedSpeech(() => folder).allOf('ann')).toHaveLength(1)
  expect(readdirSync(folder)).toContain('held.json')
})

it('tells when all of a recording is saved', async () => {
  const current = speech.begin(recording)
  await speech.whenSaved(current)
  const said = [1, 2].map((startTime) => sentence('a', startTime))
  for (const one of said) speech.add(current, one)
  let isSaved = false
  const saved = speech.whenSaved(current).then(() => (isSaved = true))
  speech.noteSaved(said[0]!.window, 'ann')
  await Promise.resolve()
  expect(isSaved).toBe(false)
  speech.noteSaved(said[1]!.window, 'ann')
  await saved
})

it('loses nothing to a full disk, says what only the memory holds, and writes it when there is room', () => {
  // Has to precede the first failed write, which sets the retry timer: a real timer would not
  // follow advanceTimersByTime.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const current = speech.begin({ ...recording, sessionId: null })
  speech.add(current, sentence('a', 1))
  // If the kept file itself were written to, this truncation would destroy it; sentence 1 must
  // still be readable afterwards.
  const write = vi.mocked(writeFileSync).mockImplementation((file) => {
    truncateSync(file as string)
    throw Object.assign(new Error('No space left on device'), { code: 'ENOSPC' })
  })
  speech.bindSession(current, 'session')
  expect(speech.add(current, sentence('a', 2)).origin?.isOnDisk).toBe(false)
  const starts = () => new UnsavedSpeech(() => folder).allOf('ann').map(({ segment, origin }) => [segment.startTime, origin?.sessionId])
  // Sentence 1 is still on disk as first written, without the session, and sentence 2 is only in
  // memory.
  expect(starts()).toEqual([[1, null]])

  write.mockReset()
  // As long as WRITE_AGAIN_MS; the one timer set at the first failure writes both sentences.
  vi.advanceTimersByTime(10_000)
  expect(starts()).toEqual([
    [1, 'session'],
    [2, 'session']
  ])
  expect(speech.allOf('ann').map(({ origin }) => origin?.isOnDisk)).toEqual([true, true])
})

it('finishes a draft that the end of the app left behind, and drops half a one', () => {
  speech.add(speech.begin(recording), sentence('a', 1))
  const [name] = readdirSync(folder)
  // Recreates the moment at which the draft was complete but not yet renamed to its final name.
  renameSync(join(folder, name!), join(folder, `${name}.tmp`))
  writeFileSync(join(folder, 'other.json.tmp'), '{"recording":')
  expect(new UnsavedSpeech(() => folder).allOf('ann')).toHaveLength(1)
  expect(readdirSync(folder)).toEqual([name])
})

it('numbers the sentences of a session, also from 1 in one that takes the place of a lost one', () => {
  const current = speech.begin(recording)
  expect([1, 2].map((second) => speech.add(current, sentence('a', second)).origin?.position)).toEqual([1, 2])
  speech.noteSaved(sentence('a', 1).window, 'ann')
  // Replacing a session renumbers what is unsaved: sentence 2 moves to position 1, and the next
  // one added gets 2.
  speech.bindSession(current, 'successor')
  speech.add(current, sentence('a', 3))
  expect(speech.allOf('ann').map(({ origin }) => origin?.position)).toEqual([1, 2])
})

it('keeps a sentence that names no window, and tells it apart by its receipt', () => {
  const { window: _, ...said } = sentence('a', 1)
  const current = speech.begin(recording)
  // The same sentence twice: each gets a made-up window with a random stream id, so saving the
  // first by its receipt leaves the second.
  const [one] = [speech.add(current, said), speech.add(current, said)]
  speech.noteSaved(one.origin!.receipt, 'ann')
  const [left, ...others] = new UnsavedSpeech(() => folder).allOf('ann')
  expect(others).toEqual([])
  expect(left).toMatchObject({ window: null, origin: { position: 2 } })
})
