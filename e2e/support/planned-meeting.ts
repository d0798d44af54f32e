import type { Page } from 'playwright-core'
import { addMeeting } from '../../backend/meetings/new-meeting.ts'
import type { Backend } from '../../backend/start-backend.ts'

/** Gives the first user of the backend's team a meeting of half an hour, and answers with its id. */
export function planMeeting(backend: Backend, title: string, startsInMinutes = 0): string {
  const inMinutes = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString()
  const times = { starts_at: inMinutes(startsInMinutes), ends_at: inMinutes(startsInMinutes + 30) }
  return addMeeting(backend.records, backend.records.of('user').all()[0]!.id, { title, ...times }).id
}

/** Gives a meeting a saved talk between two, with a sentence every three seconds. */
export function addLongTalk(backend: Backend, meetingId: string, sentences: number): void {
  for (let index = 0; index < sentences; index++) {
    backend.records.of('transcript_sentence').put({
      id: crypto.randomUUID(),
      meeting_id: meetingId,
      speaker: index % 5 < 2 ? 'Dana Whitfield' : 'Kofi Mensah',
      speaker_user_id: null,
      text: `This is point ${index + 1}.${' There is more to say about it.'.repeat(index % 7)}`,
      start_timestamp: new Date(Date.now() - (sentences - index) * 3000).toISOString()
    })
  }
}

export async function openMeeting(page: Page, meetingId: string): Promise<void> {
  await page.evaluate((id) => void (location.hash = `/meetings/${id}`), meetingId)
}
