import { expect, it } from 'vitest'
import { noteOfMeeting } from '../backend/meetings/new-meeting.ts'
import { pressAndType, pressKeys } from './support/desktop.ts'
import { useRealFocus, xdotool } from './support/floating-windows.ts'
import { noteAtBackend } from './support/note-at-backend.ts'
import { openMeeting, planMeeting } from './support/planned-meeting.ts'
import { startSignedInApp } from './support/signed-in-app.ts'

const { backend, page } = await startSignedInApp()
await useRealFocus(page)

const PIXEL = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>')}`
const ENDS = {
  list: '- one\n- two',
  heading: '## two',
  quote: '> two',
  code: '```\ntwo\n```',
  table: '| one | two |\n| --- | --- |\n| one | two |',
  picture: `two\n\n![a](${PIXEL})`,
  rule: 'two\n\n---'
}
const note = () => page.locator('.ProseMirror:visible')
const type = (text: string) => xdotool('type', '--delay', 40, '--', text)

/** Opens the notes of a past meeting, which somebody has written. */
async function openNote(content: string): Promise<string> {
  const id = planMeeting(backend, 'Tidewell: prices', -60)
  backend.records.of('meeting').change(id, { is_recorded: true, meeting_status: 'ended', ended_at: new Date().toISOString() })
  const noteId = noteOfMeeting(backend.records, id)!.id
  const views = backend.records.of('note_view')
  views.change(views.find(({ note_id, is_default }) => note_id === noteId && is_default === true)!.id, { content })
  await openMeeting(page, id)
  await note().getByText('Plan').waitFor()
  return id
}

async function pressOn(text: string): Promise<void> {
  const { x, y, width, height } = (await note().getByText(text).last().boundingBox())!
  pressAndType('Kiroa Desktop', { x: x + Math.min(width, 20) / 2, y: y + height / 2 }, '')
}

async function pressBelow(): Promise<void> {
  const { x, y, height } = (await note().locator('> *').last().boundingBox())!
  pressAndType('Kiroa Desktop', { x: x + 80, y: y + height + 60 }, '')
}

const WAYS: Record<string, () => Promise<void> | void> = {
  'a click below': pressBelow,
  'a click on a word and one below': async () => {
    await pressOn('Plan')
    await pressBelow()
  },
  'Ctrl+End': async () => {
    await pressOn('Plan')
    pressKeys('ctrl+End')
  },
  Down: async () => {
    await pressOn('two')
    pressKeys('Down', 'Down')
  }
}

it.each(Object.entries(ENDS))('begins a line below a text that ends with a %s', async (_, end) => {
  const written: Record<string, string> = {}
  const ids: string[] = []
  for (const way of Object.values(WAYS)) {
    ids.push(await openNote(`Plan\n\n${end}`))
    await way()
    type('own')
    await note().getByText('own').waitFor({ timeout: 3000 }).catch(() => {})
  }
  await new Promise((r) => setTimeout(r, 1000))
  Object.keys(WAYS).forEach((way, i) => (written[way] = noteAtBackend(backend, ids[i]!).replace(PIXEL, 'PIXEL')))
  const text = `Plan\n\n${end}\n\nown`.replace(PIXEL, 'PIXEL')
  expect(written).toEqual(Object.fromEntries(Object.keys(WAYS).map((way) => [way, text])))
})
