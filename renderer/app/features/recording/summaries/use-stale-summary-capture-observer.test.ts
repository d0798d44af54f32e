import { expect, it } from 'vitest'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { FakeRecorder, pass } from '../testing/fake-recorder.tsx'
import { isSummaryStale, useStaleSummaryStore } from './stale-summary-store.ts'
import { detectStaleSummaryAfterCapture } from './use-stale-summary-capture-observer.ts'

it.each([
  ['nothing more was said', null, false],
  ['more was saved', 200, true],
  ['more was said and cannot be saved yet', 503, true]
])('tells whether a summary is stale when %s', async (summarizedAt, status, isStale) => {
  const app = new FakeRecorder()
  await app.openPage()
  app.record()
  if (status === 503) app.backend.attach.mockReturnValue(answer(status, {}))
  if (status) app.say('More')
  app.end('onRecordingEnded')
  await Promise.all([detectStaleSummaryAfterCapture({ meetingId: 'm1', countBefore: 0, summarizedAt }), pass(20_000)])
  expect(isSummaryStale(useStaleSummaryStore.getState(), 'm1', summarizedAt)).toBe(isStale)
})
