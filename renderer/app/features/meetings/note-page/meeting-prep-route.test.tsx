/*
 * Drives the redirect from a meeting's prep address against a faked desktop bridge. The answers to
 * the note lookup and to the creation are variables, so a test can swap them between renders. The
 * mocked Navigate prints its target path, and the tests read the destination off the screen. What
 * is posted to any address but the two lists is collected in `created`.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import type { ApiFetchRequest } from '#packages/openapi-client/operations/index.ts'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { MeetingPrepRoute } from './meeting-prep-route.tsx'

vi.mock('@tanstack/react-router', async (original) => ({
  ...(await original()),
  useParams: () => ({ meetingId: 'm' }),
  Navigate: ({ to, params }: { to: string; params?: { noteId: string } }) => <p>{to.replace('$noteId', params?.noteId ?? '')}</p>
}))

const meeting = {
  data: {
    id: 'm',
    title: 'Demo',
    starts_at: '2026-03-05T12:00',
    invitee_contact_id_list: ['b', 'a'],
    attendee_contact_id_list: ['a', 'c']
  },
  related_records: { dca__meeting__to__pipeline: [{ data: { id: 'p' } }] }
}
let noteLookup: ReturnType<typeof answer>
let creation: ReturnType<typeof answer>
let created: unknown[]

beforeEach(() => {
  noteLookup = answer(200, { list_data: [] })
  creation = answer(200, { id: 'new' })
  created = []
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const apiFetch = async ({ url, body }: ApiFetchRequest) => {
    if (url.endsWith('/notes/_list')) return noteLookup
    if (url.endsWith('/meetings/_list')) return answer(200, { list_data: [meeting] })
    created.push(JSON.parse(body!))
    return creation
  }
  vi.stubGlobal('desktopBridge', { apiFetch })
})
// The query client is shared by the whole module, so a note lookup left in its cache would answer
// the next test.
afterEach(() => {
  cleanup()
  queryClient.clear()
  vi.unstubAllGlobals()
})

it('makes one note for a meeting that has none, about the same records', async () => {
  // Strict mode runs effects twice on mount, which would show up here as a second creation.
  render(<MeetingPrepRoute />, { reactStrictMode: true })
  await screen.findByText('/notes/new')
  // Contact a was both invited and present but is listed once, and account_ids is absent because
  // the meeting has no accounts.
  expect(created).toEqual([
    { title: 'Demo notes - Mar 5, 2026', note_html: '<p></p>', meeting_ids: ['m'], contact_ids: ['b', 'a', 'c'], pipeline_ids: ['p'] }
  ])
})

it('takes neither an earlier visit’s answer nor a failure to mean that there is no note', async () => {
  creation = answer(500, {})
  render(<MeetingPrepRoute />)
  await screen.findByText('/events')
  // This unmounts the page but leaves the query cache, so the next render starts out with the
  // empty list of this visit.
  cleanup()

  noteLookup = answer(500, {})
  render(<MeetingPrepRoute />)
  const tryAgain = await screen.findByRole('button', { name: 'Try again' })
  noteLookup = answer(200, { list_data: [{ data: { id: 'old' } }] })
  await userEvent.click(tryAgain)
  await screen.findByText('/notes/old')
  expect(created).toHaveLength(1)
})
