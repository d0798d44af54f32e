/*
 * Checks which source titleFor takes a title from, in falling order: customer, typed line,
 * speakers, greeting, lone word. Each row makes a meeting with its own notes and, for some, two
 * spoken sentences, and compares the title that comes out.
 */
import { expect, it } from 'vitest'
import { writeViewContent } from '../notes/view-content.ts'
import { Records } from '../storage/records.ts'
import { seedTeam } from '../team/seed-team.ts'
import { stableId } from '../team/stable-id.ts'
import { titleFor } from './name-meeting.ts'
import { addMeeting } from './new-meeting.ts'
import { typedViewOf } from './typed-notes.ts'

/**
 * All rows share these records. The team must be seeded before they run, because the ids of the
 * owner and the customer have to lead to names.
 */
const records = await Records.open()
seedTeam(records)

it.each([
  ['the customer', { account_id_list: [stableId('oakrow')] }, 'Peter\nand more', null, 'Call with Oakrow Care Homes'],
  ['the first typed line', {}, 'Call with Ida :tada: :+1:\n\nBudget', 'Peter', 'Call with Ida'],
  ['whom one spoke to, where a name was typed', {}, 'Peter\n\n| Site | People |\n| --- | --- |', 'Peter Lang', 'Call with Peter Lang'],
  ['whom one greeted', {}, '', null, 'Call with Laura'],
  ['a lone word, for want of more', { account_id_list: [], owner_user_id: null }, 'Peter', undefined, 'Notes: Peter']
])('names a meeting by %s', (_, fields, notes, speaker, title) => {
  const meeting = addMeeting(records, stableId('mara'), { title: 'Untitled meeting', ...fields })
  writeViewContent(records, typedViewOf(records, meeting.id)!.id, notes)
  const sentence = { meeting_id: meeting.id, start_timestamp: new Date().toISOString() }
  // Undefined means that nothing was said. Null leaves the second speaker without a real name, so
  // that the greeting has to tell it: of "laura" and "mara" the owner is dropped, and "Laura"
  // remains.
  if (speaker !== undefined) {
    const words = { text: 'Hello laura this is mara from kiroa.', speaker: 'Speaker 1', speaker_user_id: stableId('mara') }
    records.of('transcript_sentence').put({ ...sentence, ...words, id: `${meeting.id}/1` })
    records
      .of('transcript_sentence')
      .put({ ...sentence, id: `${meeting.id}/2`, text: 'Hello.', speaker: speaker ?? 'Speaker 2', speaker_user_id: null })
  }
  expect(titleFor(records, meeting)).toBe(title)
})
