import type { Recordings } from '../recordings/recordings.ts'
import type { Records } from '../storage/records.ts'

/** What the objects of a list are made from. */
export interface ListParts {
  records: Records
  recordings: Recordings
}
