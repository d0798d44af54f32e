/*
 * Mounts the observer hook on a page of a fake recorder, lets the recorder hear something and then
 * asks the stale-summary store about meeting m1. The cases differ in what the hook knows of the
 * summary: the time it was written, a request still open, or only that the recording is already
 * being processed.
 */
import { expect, it } from 'vitest'
import { FakeRecorder, pass } from '../testing/fake-recorder.tsx'
import { useRecordingStore } from '../state/recording-store.ts'
import { isSummaryStale, useStaleSummaryStore } from './stale-summary-store.ts'
import { useSummaryGenerationStore } from './summary-generation-store.ts'
import { useStaleSummaryCaptureObserver } from './use-stale-summary-capture-observer.ts'

const isStale = (summarizedAt: string) => isSummaryStale(useStaleSummaryStore.getState(), 'm1', summarizedAt)

it('marks a summary as stale once a resumed recording hears more, before it ends', async () => {
  const app = new FakeRecorder()
  app.summarizedAt = 'Monday'
  await app.openPage(useStaleSummaryCaptureObserver)
  app.record()
  await pass(100)
  expect(isStale('Monday')).toBe(false)
  app.say('More')
  await pass(100)
  expect(isStale('Monday')).toBe(true)
})

// No time of a summary is set here, so the mark rests on the open request alone. It has to hold
// for a summary written at any time, hence the arbitrary text in the last check.
it('marks the summary that is only being written while its meeting is recorded again, though nobody looks at it', async () => {
  const app = new FakeRecorder()
  await app.openPage(useStaleSummaryCaptureObserver)
  useSummaryGenerationStore.getState().markRequested('m1')
  app.record()
  app.say('More')
  await pass(100)
  app.end('onRecordingEnded')
  await pass(100)
  expect(isStale('whenever it was written')).toBe(true)
})

it('marks a summary as stale when what was said before a Stop is written down after it', async () => {
  const app = new FakeRecorder()
  await app.openPage(useStaleSummaryCaptureObserver)
  app.record()
  // Processing begins before the first words arrive, so the hook marks the summary for any time.
  useRecordingStore.getState().setProcessingStarted()
  app.say('The end')
  await pass()
  app.end('onRecordingEnded')
  await pass(100)
  expect(isStale('whenever it was written')).toBe(true)
})
