/*
 * Mounts the line and the folded row of one recording against a fake upload api, and checks their
 * texts, their handling of events and what they report. The two components call the hook
 * separately, so each has its own state and subscription while sharing one availability query.
 * Tests steer them through the api's answers, through emitted events and through clicks in the
 * line.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, cleanup, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MeetingVideoUploadState } from '#shared/media/meeting-video-upload.ts'
import type { DesktopSession } from '../../../base/session/desktop-session.ts'
import { SessionProvider } from '../../../base/session/session-provider.tsx'
import { MeetingVideoUploadControl } from './meeting-video-upload-control.tsx'
import { MeetingVideoUploadSummary } from './meeting-video-upload-summary.tsx'
import type { UploadApi } from './use-meeting-video-upload.ts'

type State = MeetingVideoUploadState
let reported: object[]

beforeEach(() => {
  reported = []
  vi.stubGlobal('desktopBridge', { platform: 'win32' })
  // Keeps just the fields that the tests compare, so the meeting id sent with each report plays no
  // part.
  window.__kiroaAnalyticsSink = { capture: (name, { action, outcome, reason }) => void reported.push({ name, action, outcome, reason }) }
})
afterEach(() => {
  // Unmounts first, while the bridge and the sink that the components use are still in place.
  cleanup()
  vi.unstubAllGlobals()
  delete window.__kiroaAnalyticsSink
})

/** The line and the folded row of one recording, side by side. */
function show(answers: Partial<UploadApi> = {}) {
  const listeners = new Set<Parameters<UploadApi['onEvent']>[0]>()
  const api: UploadApi = {
    isAvailable: async () => true,
    getState: async () => ({ status: 'not-uploaded' }),
    start: async () => ({ status: 'uploading', uploadedBytes: 0, totalBytes: 0 }),
    pause: async () => ({ status: 'paused' }),
    onEvent: (listener) => (listeners.add(listener), () => void listeners.delete(listener)),
    ...answers
  }
  const subject = { meetingId: 'm', sessionId: 's', api }
  // A new client for each call keeps one test's availability answer, fresh for ten minutes, out of
  // the next. Without retries a rejected check counts as fetched at once, which the offline case
  // waits for.
  render(
    <QueryClientProvider client={new QueryClient({ defaultOptions: { queries: { retry: false } } })}>
      <SessionProvider session={{ organization_id: 'acme', user: { id: 'ann' } } as DesktopSession}>
        <div data-testid="line">
          <MeetingVideoUploadControl {...subject} mediaSummary="720p" />
        </div>
        <MeetingVideoUploadSummary {...subject}>
          {({ status, action }) => (
            <div data-testid="row">
              {status}
              {action}
            </div>
          )}
        </MeetingVideoUploadSummary>
      </SessionProvider>
    </QueryClientProvider>
  )
  // Running the listeners inside act applies the state updates, so a test may read the texts
  // directly after emitting.
  return { listeners, emit: (state: State, sessionId = 's') => act(() => listeners.forEach((listener) => listener({ sessionId, state }))) }
}
/**
 * textContent puts no space between elements, hence expected texts such as "yetUpload to Kiroa",
 * where a button follows the status.
 */
const texts = () => ['line', 'row'].map((place) => screen.getByTestId(place).textContent)
/**
 * Looks in the line alone, because the row shows a button of the same name.
 */
const press = async (name: string) => userEvent.click(await within(screen.getByTestId('line')).findByRole('button', { name }))
const patiently = { timeout: 20_000 }

// Each case gives a state, then the line's text, then the row's. 999 of 1000 bytes is 99.9 percent
// and must read 99. A meeting that has a video gets no retry button, and an unreadable file drops
// the claim that the recording is still saved.
it.each<[State, string, string]>([
  [{ status: 'not-uploaded' }, 'Saved on this computer only · not in Kiroa yetUpload to Kiroa', 'Only on this computerUpload to Kiroa'],
  [
    { status: 'uploading', uploadedBytes: 0, totalBytes: 0 },
    'Uploading to Kiroa · 0% · saved on this computerPause',
    'Uploading to Kiroa · 0%Pause'
  ],
  [
    { status: 'uploading', uploadedBytes: 999, totalBytes: 1000 },
    'Uploading to Kiroa · 99% · saved on this computerPause',
    'Uploading to Kiroa · 99%Pause'
  ],
  [{ status: 'uploaded' }, 'Saved on this computer and synced to Kiroa Open in Kiroa720p', 'Saved to Kiroa'],
  [
    { status: 'failed', reason: 'server' },
    'Upload failed — still saved on this computer The upload failed.Retry upload',
    'Upload failedRetry upload'
  ],
  [
    { status: 'failed', reason: 'meeting-has-video' },
    'Upload failed — still saved on this computer This meeting already has a video.',
    'Upload failed'
  ],
  [
    { status: 'failed', reason: 'file' },
    'Upload failed The recording file could not be read. It may have been moved or deleted.',
    'Upload failed'
  ]
])('shows %o', async (state, line, row) => {
  show({ getState: async () => state })
  await expect.poll(texts, patiently).toEqual([line, row])
})

// A plain no and a failed check must look alike: the query has settled in both, and availability
// falls back to false.
it.each([async () => false, () => Promise.reject(new Error('offline'))])(
  'offers nothing where uploads are not known to work',
  async (isAvailable) => {
    show({ isAvailable })
    await expect.poll(texts, patiently).toEqual(['Saved on this computer only', 'Only on this computer'])
  }
)

it('lets an event win over the answer to an earlier request', async () => {
  // Holds back the answers of getState and start, so that the test decides whether an event comes
  // before them.
  const waiting: ((state: State) => void)[] = []
  const later = () => new Promise<State>((resolve) => waiting.push(resolve))
  const answer = () => act(async () => waiting.splice(0).forEach((resolve) => resolve({ status: 'not-uploaded' })))
  const { emit, listeners } = show({ getState: later, start: later })
  // Both components must have subscribed, or the events below would reach nobody.
  await expect.poll(() => listeners.size, patiently).toBe(2)
  emit({ status: 'uploaded' }, 'another')
  expect(texts()).toEqual(['', ''])
  // Arrives before the held getState answer. Were "not-uploaded" to win afterwards, there would be
  // no "Resume upload" button to press.
  emit({ status: 'paused' })
  await answer()
  await press('Resume upload')
  // Now the event overtakes the answer to start, which must not turn the line back to
  // "not-uploaded".
  emit({ status: 'uploaded' })
  await answer()
  expect(texts()[0]).toContain('synced to Kiroa')
  cleanup()
  expect(listeners.size).toBe(0)
})

it('reports what the user does, and each end once', async () => {
  // The first start rejects and later ones resolve, which leads through upload, failure, retry,
  // pause and resume in one run.
  const start = vi.fn<UploadApi['start']>(async () => ({ status: 'uploading', uploadedBytes: 0, totalBytes: 0 }))
  const { emit } = show({ start: start.mockRejectedValueOnce(new Error('recording is not ready to upload')) })
  await press('Upload to Kiroa')
  await press('Retry upload')
  await press('Pause')
  await press('Resume upload')
  emit({ status: 'uploaded' })
  // The repeated end adds no report. Nor does the row, which hears both events but did not start
  // the run.
  emit({ status: 'uploaded' })
  expect(reported).toEqual([
    { name: 'meeting_video_upload_started', action: 'upload' },
    { name: 'meeting_video_upload_settled', outcome: 'failed', reason: 'server' },
    { name: 'meeting_video_upload_started', action: 'retry' },
    { name: 'meeting_video_upload_paused' },
    { name: 'meeting_video_upload_started', action: 'resume' },
    { name: 'meeting_video_upload_settled', outcome: 'uploaded' }
  ])
})
