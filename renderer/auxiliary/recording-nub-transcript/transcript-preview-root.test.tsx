/*
 * Renders the live transcript preview against a stubbed bridge and checks what the user reads.
 * State can arrive by a push or as the answer to a request; the test sends both, the answer last
 * and empty, and expects the pushed state to stay.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { NubTranscriptState } from '#shared/windows/live-transcript.ts'
import { TranscriptPreviewRoot } from './transcript-preview-root.tsx'

function said(track: number, speaker: string, text: string, timestampMs: number, isFinal = true) {
  return { speaker, text, timestampMs, isFinal, window: { streamId: 's', providerEpoch: 0, track, windowSequence: timestampMs } }
}

it('shows the turns of the talk and its worst trouble, whatever a late first answer says', async () => {
  // Both are filled in only once the component subscribes and asks, so the test decides which of
  // the two arrives first.
  let push: (state: Partial<NubTranscriptState>) => void = () => {}
  let answer: (state: null) => void = () => {}
  vi.stubGlobal('recordingNubTranscriptAPI', {
    getState: () => new Promise((resolve) => (answer = resolve)),
    onState: (listener: typeof push) => ((push = listener), () => {})
  })
  vi.stubGlobal('reportError', vi.fn())
  render(<TranscriptPreviewRoot />)
  const entries = [
    said(0, 'Ann', 'Hello. ', 1000),
    said(0, 'Ann', 'How are you?', 2000),
    said(1, 'Ann', 'Fine.', 125_000),
    said(1, 'Ann', 'and you', 126_000, false),
    said(1, '', 'hm', 127_000, false)
  ]
  // 3,660,000 ms is 61 minutes, so the header's timer reads about 1:01:00.
  const state = { recordingId: 'w', title: 'Demo', startedAt: Date.now() - 3_660_000, entries, isQuiet: true } as NubTranscriptState
  act(() => push(state))
  // The request resolves with null after the push; had it replaced the pushed state, the list
  // would be empty.
  await act(async () => answer(null))
  expect(screen.getAllByRole('listitem').map((turn) => turn.textContent)).toEqual([
    'You · 0:01Hello. How are you?',
    'Ann · 2:05Fine. and you',
    'Others · 2:07hm'
  ])
  expect(screen.getByRole('timer').textContent).toMatch(/^1:0[01]:\d\d$/)
  // The time is that of the last final entry, 125,000 ms or 2:05, not of the unfinished ones at
  // 126,000 and 127,000.
  expect(screen.getByRole('status').textContent).toBe('Quiet since 2:05 · still listening')
  // The state is still quiet here too, so this also proves that an error outranks both other
  // conditions.
  act(() => push({ ...state, isReconnecting: true, hasError: true }))
  expect(screen.getByRole('status').textContent).toBe('Transcription interrupted')
})
