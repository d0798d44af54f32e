/*
 * Drives a fake recorder, or the cache directly, and reads the lines back through the hook as a
 * view would. The cache lives at module level and outlasts each view, so the tests unmount and
 * mount views to see what stays.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import { FakeRecorder } from '../testing/fake-recorder.tsx'
import { appendEntry, clearLiveEntries, getLiveEntries } from './live-entry-cache.ts'
import { useLiveTranscriptEntries } from './use-live-transcript-entries.ts'

/** A text that ends in "…" is a partial. */
function speech(text: string, second: number, { track = 1 } = {}): RealtimeTranscriptEvent {
  // The second doubles as the window number, so "Hello…" and "Hello." at second 1 share a window
  // and the final replaces the partial.
  return {
    segment: { id: text, speaker: 'Bob', text, startTime: second * 1000, endTime: second * 1000 + 900, isHost: false, words: [] },
    isPartial: text.endsWith('…'),
    window: { streamId: 's', providerEpoch: 0, track: track ? 1 : 0, windowSequence: second }
  }
}

function watch(meetingId: string) {
  return renderHook(() => useLiveTranscriptEntries(meetingId).entries.map(({ text }) => text))
}

async function record() {
  const app = new FakeRecorder()
  await app.openPage()
  app.begin('m', 'session')
  return { app, say: (...said: Parameters<typeof speech>) => act(async () => app.send('onRealtimeTranscript', speech(...said))) }
}

// Entries would otherwise leak into the next test, which uses the same meeting ids.
afterEach(clearLiveEntries)

it('shows what the recording store took, in the recorded meeting alone, and keeps the finals', async () => {
  const { app, say } = await record()
  const [view, other] = [watch('m'), watch('other')]
  await say('Hello…', 1)
  await say('Hello.', 1)
  await say('Hi…', 2, { track: 0 })
  expect(view.result.current).toEqual(['Hello.', 'Hi…'])
  expect(other.result.current).toEqual([])

  // "Hi…" is still a partial when the recording ends, so it goes and the final stays.
  act(() => app.end('onRecordingEnded'))
  expect(view.result.current).toEqual(['Hello.'])
  view.unmount()
  const later = watch('m')
  expect(later.result.current).toEqual(['Hello.'])
  // Clearing notifies the mounted view, which empties without being mounted again.
  act(clearLiveEntries)
  expect(later.result.current).toEqual([])
})

it('follows what is said while no view is open', async () => {
  const { say } = await record()
  const view = watch('m')
  await say('We would…', 1)
  view.unmount()
  await say('We would like that.', 1)
  await say('Good.', 2, { track: 0 })
  expect(watch('m').result.current).toEqual(['We would like that.', 'Good.'])
})

it('draws nothing in a hidden window, and catches up when it is shown', async () => {
  const { say } = await record()
  const view = watch('m')
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  await say('Hello.', 1)
  expect(view.result.current).toEqual([])
  hidden.mockRestore()
  // Lifting the mock fires no event, so the view still shows its old lines until this one makes it
  // read the cache again.
  act(() => void document.dispatchEvent(new Event('visibilitychange')))
  expect(view.result.current).toEqual(['Hello.'])
})

it('keeps the twenty meetings that were spoken in last', () => {
  for (let meeting = 0; meeting < 20; meeting++) appendEntry(`m${meeting}`, speech('One.', 1))
  // A second line moves m0 to the end of the order, which leaves m1 as the oldest. m20 then makes
  // 21 meetings, and m1 is the one dropped.
  appendEntry('m0', speech('Two.', 2))
  appendEntry('m20', speech('One.', 1))
  expect(['m0', 'm1', 'm2', 'm20'].map((id) => getLiveEntries(id).length)).toEqual([2, 0, 1, 1])
})
