/*
 * Checks the analysis that follows a meeting, and the summary that it writes, directly on the
 * records and without a backend. The first two tests drive `MeetingAnalysis` with a faked clock
 * and look at the meeting's status. The other two call `writeSummary` themselves and measure the
 * processor time that very long notes and sentences cost.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import * as Y from 'yjs'
import { openViewDocument } from '../notes/view-content.ts'
import { readViewLines } from '../notes/view-lines.ts'
import { Records } from '../storage/records.ts'
import { seedTeam } from '../team/seed-team.ts'
import { stableId } from '../team/stable-id.ts'
import { MeetingAnalysis } from './meeting-analysis.ts'
import { addMeeting, noteOfMeeting } from './new-meeting.ts'
import { typedViewOf } from './typed-notes.ts'
import { writeSummary } from './write-summary.ts'

it('completes a meeting whose summary can’t be written, and goes on with the others', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => log.mockRestore())
  const records = await Records.open()
  // Both are being analysed before there is a `MeetingAnalysis`, and nobody calls `begin` for
  // them. It has to find them by itself when it is created.
  const meetings = ['Damaged', 'Sound'].map((title) => addMeeting(records, stableId('mara'), { title, meeting_status: 'analyzing' }))
  for (const { id } of meetings) {
    const said = { text: 'Hello.', speaker: null, speaker_user_id: null, start_timestamp: new Date().toISOString() }
    records.of('transcript_sentence').put({ id: `${id}/1`, meeting_id: id, ...said })
  }
  // Breaks the first record so that its summary fails. The one logged error below stems from it,
  // and the second meeting must complete all the same.
  records.of('meeting').change(meetings[0]!.id, { meeting_participants: null as never })
  // As after a start of the backend.
  new MeetingAnalysis(records, 1000)
  vi.advanceTimersByTime(5000)
  expect(meetings.map(({ id }) => records.of('meeting').get(id)?.meeting_status)).toEqual(['completed', 'completed'])
  expect(log).toHaveBeenCalledOnce()
})

it('always ends with a summary, also of next to nothing, of a resumed recording, and of what was said since the last one', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const records = await Records.open()
  seedTeam(records)
  const meetings = records.of('meeting')
  const { id } = addMeeting(records, stableId('mara'), { title: 'A call', meeting_status: 'ended' })
  const say = (text: string) => {
    const start_timestamp = new Date().toISOString()
    records
      .of('transcript_sentence')
      .put({ id: `r/${text}`, meeting_id: id, text, speaker: 'Dana', speaker_user_id: null, start_timestamp })
  }
  // Looks the view up anew at each call, and gives undefined as long as there is no summary. The
  // note's default view is the one that people type in.
  const summary = () => records.of('note_view').find((view) => view.note_id === noteOfMeeting(records, id)?.id && !view.is_default)?.content
  const analysis = new MeetingAnalysis(records, 1000)

  say('Um.')
  analysis.begin(id)
  vi.advanceTimersByTime(1000)
  // The recording is resumed while the analysis is under way. The summary must still be written,
  // but the meeting must stay active and not become completed.
  meetings.change(id, { meeting_status: 'active' })
  vi.advanceTimersByTime(5000)
  expect([summary(), meetings.get(id)?.meeting_status]).toEqual(['Nothing was said that a summary could quote.', 'active'])

  say('Hello.')
  meetings.change(id, { meeting_status: 'ended' })
  analysis.begin(id)
  vi.advanceTimersByTime(3500)
  // `[^]` also matches line breaks, which a dot doesn't, so the two parts may stand on different
  // lines.
  expect(summary()).toMatch(/Nothing was said[^]*Hello\./)
  say('The login is broken.')
  // Begins again 3.5 s after the last time, when a summary without the new sentence is already
  // there. The final one must quote that sentence too.
  analysis.begin(id)
  vi.advanceTimersByTime(5000)
  expect([summary(), meetings.get(id)?.meeting_status]).toEqual([expect.stringMatching(/^## Key points[^]*login/), 'completed'])
})

it('writes a summary of thousands of lines, and writes it anew, without holding up everybody else', async () => {
  const records = await Records.open()
  const meeting = addMeeting(records, stableId('mara'), { title: 'A call' })
  const typed = openViewDocument(records, typedViewOf(records, meeting.id)!.id)
  // Neighbouring lines differ, but each of the two texts occurs 7500 times, so a line's text
  // doesn't tell its place.
  const lines = Array.from({ length: 15_000 }, (_, index) => {
    const line = new Y.XmlElement('paragraph')
    line.insert(0, [new Y.XmlText(index % 2 ? 'x' : 'y')])
    return line
  })
  typed.doc.getXmlFragment('default').insert(0, lines)
  const written = () => {
    // Processor time rather than time on the clock, so that waiting for other programs doesn't
    // count. It comes in microseconds, hence the division by 1e6.
    const before = process.cpuUsage()
    writeSummary(records, meeting)
    const view = records
      .of('note_view')
      .find(({ note_id, is_default }) => note_id === noteOfMeeting(records, meeting.id)?.id && !is_default)!
    const { doc } = openViewDocument(records, view.id)
    const { user, system } = process.cpuUsage(before)
    // On a quiet machine each takes about a second. It was minutes.
    expect((user + system) / 1e6).toBeLessThan(30)
    return doc.getXmlFragment('default').toArray().at(-1) as Y.XmlElement
  }
  expect(written().length).toBe(15_000)
  // Takes away the first 5000 of 15,000 lines. The second call therefore writes over a long
  // summary that exists already, and its list must shrink to 10,000 items.
  typed.doc.getXmlFragment('default').delete(0, 5000)
  expect(written().length).toBe(10_000)
}, 60_000)

it('quotes a line without end from the notes, and the beginning of such a sentence', async () => {
  const records = await Records.open()
  const meeting = addMeeting(records, stableId('mara'), { title: 'A call' })
  const typed = openViewDocument(records, typedViewOf(records, meeting.id)!.id)
  const line = new Y.XmlElement('paragraph')
  // 100,000 signs without a space, five times what `point` quotes of a sentence. They also look
  // like tags, which must come out as mere text.
  const endless = '<div>'.repeat(20_000)
  line.insert(0, [new Y.XmlText(endless)])
  typed.doc.getXmlFragment('default').insert(0, [line])
  const said = { text: `We need ${endless}`, speaker: 'Ida', speaker_user_id: null, start_timestamp: new Date().toISOString() }
  records.of('transcript_sentence').put({ id: 'r/1', meeting_id: meeting.id, ...said })
  const before = process.cpuUsage()
  writeSummary(records, meeting)
  // The second time there is a former summary to replace, which the first call didn't have.
  writeSummary(records, meeting)
  // On a quiet machine it takes about a second. It was minutes.
  expect(process.cpuUsage(before).user / 1e6).toBeLessThan(30)
  const view = records.of('note_view').find(({ note_id, is_default }) => note_id === noteOfMeeting(records, meeting.id)?.id && !is_default)!
  // The lines are joined with nothing between them, so the heading runs straight into the name of
  // the speaker. The spoken sentence is checked by its first 27 signs only, but the typed line
  // must be there in full.
  const [summary, notes] = readViewLines(records, view.id).join('').split('From the notes')
  expect([summary?.slice(0, 27), notes]).toEqual(['Key pointsIda: We need<div>', endless])
})
