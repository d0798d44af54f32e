/*
 * Opens the browser pages over HTTP, as a browser does without signing in, and looks for text in
 * the HTML they return. The tests share one backend with its sample data, so a test that needs
 * special content adds its own meeting. Shares are made through the API as Mara; the pages are
 * then read by anybody.
 */
import { afterAll, expect, it } from 'vitest'
import type { CreateMeetingShareBody } from '#packages/openapi-client/operations/index.ts'
import { addMeeting } from '../meetings/new-meeting.ts'
import { typedViewOf } from '../meetings/typed-notes.ts'
import { writeSummary } from '../meetings/write-summary.ts'
import { writeViewContent } from '../notes/view-content.ts'
import { startBackend } from '../start-backend.ts'
import { stableId } from '../team/stable-id.ts'
import { TestClient } from '../test-client.ts'

const backend = await startBackend()
afterAll(() => backend.close())
const mara = new TestClient(backend)
const meetings = backend.records.of('meeting')
const past = meetings.find(({ title }) => title === 'Tidewell Logistics: pilot check-in')!

async function open(path: string) {
  const response = await fetch(backend.origin + path, { headers: { accept: 'text/html' } })
  return { status: response.status, text: await response.text() }
}

/**
 * Without limits, the share is public, has no end and includes the summary. A test passes only the
 * limit it is about, which replaces the default. The result is the path of the shared page.
 */
async function share(meeting_id: string, limits: Partial<CreateMeetingShareBody> = {}): Promise<string> {
  const whole = { authorized_emails: null, include_ai_content: true, start_offset: null, end_offset: null, expires_at: null }
  const body = { meeting_id, access_type: 'PUBLIC', notify_recipient: false, ...whole, ...limits } as const
  return `/public/meeting/shares/${(await mara.call('MeetingService', 'createMeetingShare', { body })).body.id}`
}

it('shows a meeting, and every record that it leads to', async () => {
  const { text } = await open(`/meetings/${past.id}`)
  for (const heading of ['Summary', 'Notes', 'Transcript']) expect(text).toContain(`<h2>${heading}</h2>`)
  const links = [...text.matchAll(/<a href="([^"]+)">([^<]+)</g)]
  // The first part of each path tells the kind of record, so this proves that all three kinds are
  // linked before the loop opens each link.
  expect(new Set(links.map(([, path]) => path!.split('/')[1]))).toEqual(new Set(['contacts', 'accounts', 'opportunities']))
  // The name is compared as it stands in the HTML, escaped in the link and in the heading alike.
  for (const [, path, name] of links) expect((await open(path!)).text).toContain(`<h1>${name}</h1>`)
})

it('shares what was said, without the team’s notes, and only as far as the share allows', async () => {
  const { text } = await open(await share(past.id))
  expect(text).toContain('<h2>Summary</h2>')
  expect(text).toContain('<h2>Transcript</h2>')
  // The shared page may hold no notes, no links to records and no part of the summary that comes
  // from the notes.
  expect(text).not.toMatch(/<h2>Notes|<a |From the notes|Marcus \(procurement\)/)
  expect(text).toContain('<h3>From the call</h3>')
  expect((await open(await share(past.id, { include_ai_content: false }))).text).not.toContain('<h2>Summary</h2>')
  // An end in the past and a list of addresses both close the link. A participant's name would
  // show that the meeting was drawn all the same.
  for (const limits of [{ expires_at: '2020-01-01T00:00:00Z' }, { authorized_emails: ['dana@tidewell.example'] }])
    expect((await open(await share(past.id, limits))).text).not.toContain('Dana Whitlock')
})

it('shares nothing that was typed, neither as the title nor under another heading of the summary', async () => {
  const { id } = addMeeting(backend.records, mara.userId, { title: 'Untitled meeting', account_id_list: [] })
  // Typing into an untitled meeting also gives it its title, so the same words now stand in the
  // notes, the title and, after writeSummary, the summary.
  writeViewContent(backend.records, typedViewOf(backend.records, id)!.id, 'Our floor is forty thousand')
  writeSummary(backend.records, meetings.get(id)!)
  const summary = backend.records.of('note_view').find(({ content }) => !!content?.startsWith('## From the notes'))!
  // With the heading renamed, the typed words can no longer be recognised by it. A shared page
  // that merely cut out the part called 'From the notes' would show them.
  writeViewContent(backend.records, summary.id, summary.content!.replace('## From the notes', '### Mine'))
  // Makes sure that the title really holds the typed words; otherwise the check below would prove
  // nothing about titles.
  expect(meetings.get(id)?.title).toBe('Our floor is forty thousand')
  expect((await open(await share(id))).text).not.toContain('forty thousand')
})

it('shows a note’s tables, numbered lists and ticked items', async () => {
  const { id } = addMeeting(backend.records, mara.userId, { title: 'Sites' })
  const notes = '| Site | People |\n| --- | --- |\n| Leeds | 40 |\n\n3. Visit\n4. Offer\n\n- [x] Book'
  writeViewContent(backend.records, typedViewOf(backend.records, id)!.id, notes)
  // The templates put line breaks and indents between tags. Removing them lets the expected HTML
  // be written in one piece.
  const text = (await open(`/meetings/${id}`)).text.replaceAll(/>\s+</g, '><')
  expect(text).toContain('<tr><th><p>Site</p></th><th><p>People</p></th></tr><tr><td><p>Leeds</p></td><td><p>40</p></td></tr>')
  expect(text).toContain('<ol start="3"><li><p>Visit</p></li><li><p>Offer</p></li></ol>')
  expect(text).toMatch(/<input type="checkbox" disabled checked/)
})

it('names a private meeting to its participants only, and a deleted one to nobody', async () => {
  const body = { title: 'Secret <script>', origin_platform: 'DESKTOP' } as const
  const { meeting_id } = (await mara.call('MeetingService', 'createAdhocMeeting', { body })).body
  // Linked to the account, so that the account's page would list the meeting if it were not
  // private.
  meetings.change(meeting_id, { is_private: true, account_id_list: [stableId('tidewell')] })
  const page = `/meetings/${meeting_id}`
  // Three ways to come across it: with no reader named, as Tomas, who does not take part, and
  // through the account's page.
  for (const path of [page, `${page}?as=${stableId('tomas')}`, `/accounts/${stableId('tidewell')}`])
    expect((await open(path)).text).not.toContain('Secret')
  // Mara created the meeting and may read it. Her title also shows that markup in a title is
  // escaped.
  expect((await open(`${page}?as=${mara.userId}`)).text).toContain('<h1>Secret &lt;script&gt;</h1>')

  // The share is made while the meeting still exists, so the 404 below comes from the deletion and
  // not from a missing share.
  const link = await share(meeting_id)
  await mara.call('MeetingService', 'deleteMeeting', { path: { meeting_id } })
  for (const path of [page, link]) expect(await open(path)).toMatchObject({ status: 404, text: expect.stringContaining('deleted') })
})
