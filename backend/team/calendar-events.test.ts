import { afterEach, expect, it, vi } from 'vitest'
import { Records } from '../storage/records.ts'
import { users } from './people.ts'
import { seedTeam } from './seed-team.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

/** The meetings that somebody could start and that nobody has recorded. */
function startable(records: Records, userId: string): string[] {
  return records
    .of('user_calendar_event')
    .all()
    .filter(
      ({ user_id, starts_at, ends_at }) => user_id === userId && +new Date(starts_at) <= Date.now() && Date.now() < +new Date(ends_at!)
    )
    .flatMap(({ meeting_id }) => records.of('meeting').get(meeting_id ?? '') ?? [])
    .flatMap(({ id, is_recorded }) => (is_recorded ? [] : id))
}

it('has the same meeting at hand at any hour, also while the whole team is in one', async () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.useFakeTimers({ toFake: ['Date'] })
  // A Wednesday afternoon with the team's product news, and its evening.
  for (const now of ['2026-10-21T13:10Z', '2026-10-21T18:10Z']) {
    vi.setSystemTime(now)
    const records = await Records.open(undefined)
    seedTeam(records)
    const titles = startable(records, users[0]!.id).map((id) => records.of('meeting').get(id)?.title)
    expect(titles).toContain('Haldane Plastics: getting to know each other')
  }
})

it('has a meeting for everybody to start, whenever it is started and however old its data are', async () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.useFakeTimers({ toFake: ['Date'] })
  const records = await Records.open(undefined)
  // A Monday morning, the last minute of a Saturday, the hour that the end of summer time repeats, and next year.
  for (const now of ['2026-10-19T07:40Z', '2026-10-24T21:59Z', '2026-10-25T01:30Z', '2027-03-03T03:03Z']) {
    vi.setSystemTime(now)
    seedTeam(records)
    expect(users.filter(({ id }) => startable(records, id).length === 0)).toEqual([])
  }

  const [meetingId] = startable(records, users[0]!.id)
  seedTeam(records)
  expect(startable(records, users[0]!.id)).toEqual([meetingId])
  records.of('meeting').change(meetingId!, { is_recorded: true })
  seedTeam(records)
  expect(startable(records, users[0]!.id)).toHaveLength(1)
})
