import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import { signal } from '../../../base/testing/fake-desktop-bridge.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { appendEntry, clearLiveEntries, getLiveEntries } from './live-entry-cache.ts'
import { useLiveTranscriptEntries, useSelfSpeaker } from './use-live-transcript-entries.ts'

const transcript = signal<[RealtimeTranscriptEvent]>()
const recording = useRecordingStore.getState()

/** A text that ends in "…" is a partial. */
function speech(text: string, second: number, { track = 1, streamId = 's', speaker = 'Bob' } = {}): RealtimeTranscriptEvent {
  return {
    segment: { id: text, speaker, text, startTime: second * 1000, endTime: second * 1000 + 900, isHost: false, words: [] },
    isPartial: text.endsWith('…'),
    window: { streamId, providerEpoch: 0, track: track ? 1 : 0, windowSequence: second }
  }
}

const say = (...said: Parameters<typeof speech>) => act(async () => transcript.send(speech(...said)))

function watch(meetingId: string) {
  return renderHook(() => ({ lines: useLiveTranscriptEntries(meetingId).entries.map(({ text }) => text), self: useSelfSpeaker(meetingId) }))
}

beforeEach(() => {
  vi.stubGlobal('desktopBridge', { recording: { onRealtimeTranscript: transcript.subscribe } })
  recording.setRecordingStarted('w', 0, 'm', 'adhoc')
})
afterEach(() => {
  cleanup()
  clearLiveEntries()
  transcript.listeners.clear()
})

it('shows what the recording store took, in the recorded meeting alone, and keeps the finals', async () => {
  const [view, other] = [watch('m'), watch('other')]
  transcript.subscribe(({ segment, isPartial, window }) => recording.addTranscriptSegment(segment, isPartial, window))
  await say('Hello…', 1)
  await say('Hello.', 1)
  await say('Hello again.', 1, { streamId: 'reopened' })
  await say('Hi…', 2, { track: 0, speaker: 'Ann' })
  expect(view.result.current).toEqual({ lines: ['Hello.', 'Hi…'], self: 'Ann' })
  expect(other.result.current).toEqual({ lines: [], self: null })

  act(() => void recording.setRecordingEnded())
  expect(view.result.current.lines).toEqual(['Hello.'])
  view.unmount()
  const later = watch('m')
  expect(later.result.current).toEqual({ lines: ['Hello.'], self: 'Ann' })
  act(clearLiveEntries)
  expect(later.result.current).toEqual({ lines: [], self: null })
})

it('keeps the twenty meetings that were spoken in last', () => {
  for (let meeting = 0; meeting < 20; meeting++) appendEntry(`m${meeting}`, speech('One.', 1))
  appendEntry('m0', speech('Two.', 2))
  appendEntry('m20', speech('One.', 1))
  expect(['m0', 'm1', 'm2', 'm20'].map((id) => getLiveEntries(id).length)).toEqual([2, 0, 1, 1])
})
