/*
 * Renders the full row as a signed-in user sees it and checks what stands in the place of the
 * video, how the sprite is played, and what a failed track writes to the console. The tests go
 * through the row, so the time text, the thumbnail and the reading of the track are exercised
 * together.
 */
import { screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { fakeReplies, renderSignedIn } from '../../../../base/testing/signed-in-page.tsx'
import { PastMeetingRow } from './past-meeting-row.tsx'

/**
 * Built from local time, so the row prints 9:00 in whichever time zone the tests run. The fixed
 * past day keeps "Today" out of the text.
 */
const at = (minute: number, second = 0) => new Date(2020, 0, 5, 9, minute, second).toISOString()
const video = {
  pre_signed_vtt_url: 'https://files.example/track?signature=secret',
  pre_signed_sprite_url: 'data:,sprite',
  pre_signed_preview_thumbnail_url: 'data:,still'
}

function show(fields: Partial<Meeting>) {
  fakeReplies({})
  const data = { id: 'm', title: 'Demo', is_recorded: true, starts_at: at(0), ends_at: at(30), ...fields }
  renderSignedIn(<PastMeetingRow meeting={{ data }} onClick={() => {}} onPrivacyUpdated={() => {}} />)
}

// The expected text joins the tile, the title and the line below it without spaces. A null ends_at
// empties the time line. The phone call lasts 4 minutes 40 seconds and is cut to 4.
it.each<[Partial<Meeting>, string]>([
  [{ started_at: at(5), ended_at: at(42) }, 'RecordingDemoJan 5, 9:05 AM to 9:42 AM'],
  [{ meeting_platform: 'phone', started_at: at(5), ended_at: at(9, 40) }, 'Phone callDemoJan 5, 9:05 AM (4min)'],
  [{ is_recorded: false, is_no_show: true, ends_at: null }, 'Not recordedDemoNo show'],
  [
    { ...video, processing_status: 'ANALYSIS_SKIPPED_QUOTA_EXCEEDED_AI_CREDITS', ends_at: null },
    'Analysis blockedWaiting for AI creditsDemo'
  ]
])('says what there is in place of a video: %#', (fields, text) => {
  show(fields)
  expect(screen.getAllByRole('button')[0]!.textContent).toBe(text)
})

it('rests on the middle frame and plays the others under the pointer', async () => {
  // The carriage returns, the index line and the setting after the end time check that the parser
  // copes with them.
  const cue = (index: number) =>
    `${index}\r\n00:0${index}:00.000 --> 00:0${index}:59.000 line:0\r\nsprite.jpg#xywh=${index * 160},0,160,90\r\n`
  vi.stubGlobal('fetch', async () => new Response(['WEBVTT\r\n', ...[0, 1, 2].map(cue)].join('\r\n')))
  show(video)
  const { style } = await screen.findByTestId('meeting-thumbnail-frame')
  // The cues run from 0 to 179 seconds, so the middle is 89.5 and lies in cue 1, at x = 160.
  expect([style.backgroundPosition, style.transform]).toEqual(['-160px 0px', 'scale(0.55)'])
  await userEvent.hover(screen.getByTestId('meeting-thumbnail-picture'))
  expect(screen.queryByAltText('Meeting thumbnail')).toBeNull()
  // Hovering starts on frame 1, which is also the frame at rest, so only a tick of the timer can
  // bring up x = 320.
  await waitFor(() => expect(style.backgroundPosition).toBe('-320px 0px'), { timeout: 30_000 })
  await userEvent.unhover(screen.getByTestId('meeting-thumbnail-picture'))
  screen.getByAltText('Meeting thumbnail')
})

it('keeps the signature of a track that fails out of the console', async () => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 403, statusText: 'Forbidden' }))
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Registered before the checks, so the console is restored even if one of them fails.
  onTestFinished(() => logged.mockRestore())
  show(video)
  await waitFor(() => expect(logged).toHaveBeenCalled())
  expect(logged.mock.lastCall).toEqual([
    'Error fetching or parsing VTT file:',
    'Error: Failed to fetch VTT https://files.example/track: 403 Forbidden'
  ])
})
