/*
 * Checks on a fake clock when MissingBots gives up a notetaker and what it then writes into the
 * notes. Each test opens its own records, adds a meeting, moves the time on and reads the default
 * document of the meeting's note. The fake clock must be set before the meeting is made, since its
 * start is counted from Date.now().
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { readViewContent, writeViewContent } from '../notes/view-content.ts'
import { Records } from '../storage/records.ts'
import { MissingBots } from './missing-bots.ts'
import { addMeeting } from './new-meeting.ts'
import { typedIn, typedViewOf } from './typed-notes.ts'

it('tells in the notes, two minutes after the start, that no notetaker came, and leaves what was typed', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const records = await Records.open()
  const starts_at = new Date(Date.now() + 60_000).toISOString()
  const { id } = addMeeting(records, 'mara', { title: 'Call', starts_at, is_bot_enabled: true, has_active_bot: true })
  const view = typedViewOf(records, id)!
  writeViewContent(records, view.id, 'Ask about the price')

  // A backend that starts anew still waits for it.
  const bots = new MissingBots(records)
  onTestFinished(() => bots.stop())
  // The start is 60 seconds ahead and the patience 120, so the notice is due at 180. After 170
  // seconds nothing may have changed, and 11 more pass the mark.
  vi.advanceTimersByTime(170_000)
  expect(readViewContent(records, view.id)).toBe('Ask about the price')
  vi.advanceTimersByTime(11_000)
  expect(readViewContent(records, view.id)).toMatch(/^Ask about the price\n\nThe notetaker did not get into this call/)
  expect(records.of('meeting').get(id)).toMatchObject({ is_bot_enabled: false, has_active_bot: false })
  // The notice stands in the document but does not count as typed, or it could end up in a title
  // or a summary.
  expect(typedIn(records, id)).toEqual(['Ask about the price'])
})

it('waits for a meeting in two months, and tells once, however often it was asked', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const records = await Records.open()
  const bots = new MissingBots(records)
  onTestFinished(() => bots.stop())
  const day = 24 * 60 * 60_000
  // Sixty days are more than one timer can wait, so the wait is made of parts: 24, 24, then 12
  // days and two minutes.
  const meeting = addMeeting(records, 'mara', { title: 'Call', starts_at: new Date(Date.now() + 60 * day).toISOString() })
  const view = typedViewOf(records, meeting.id)!
  bots.expect(meeting)
  vi.advanceTimersByTime(60 * day)
  expect(readViewContent(records, view.id)).toBe('')
  // The first round passes the two minutes and writes the notice. Each later one ends a wait begun
  // by the expect before it, and must find the notice there already.
  for (let time = 0; time < 3; time++) {
    vi.advanceTimersByTime(130_000)
    bots.expect(meeting)
  }
  expect(readViewContent(records, view.id).match(/notetaker/g)).toHaveLength(1)
})
