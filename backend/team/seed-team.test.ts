/*
 * Checks that a second seeding repairs an incomplete account without undoing a rename.
 */
import { expect, it } from 'vitest'
import type { AccountRecord } from '../storage/object-records.ts'
import { Records } from '../storage/records.ts'
import { seedTeam } from './seed-team.ts'
import { stableId } from './stable-id.ts'

it('gives older data the fields that it lacks, and keeps what was changed in it', async () => {
  const records = await Records.open()
  seedTeam(records)
  const id = stableId('tidewell')
  // This stands for a record from an older data folder: renamed, and without technology_list,
  // which the second run has to add.
  records.of('account').put({ id, display_name: 'Tidewell Group' } as AccountRecord)
  seedTeam(records)
  expect(records.of('account').get(id)).toMatchObject({ display_name: 'Tidewell Group', technology_list: ['SAP', 'Slack'] })
})
