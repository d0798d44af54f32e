/*
 * Checks that a click landing right after a recording has ended does not start a new note, while a
 * later click does. Fake timers let the test step over the short time in which clicks are ignored.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { TooltipProvider } from '#packages/ui/index.ts'
import type { NubSnapshot } from '#shared/windows/recording-nub.ts'
import { NubWidget } from './nub-widget.tsx'

const recording: NubSnapshot = { mode: 'recording', edge: 'right', meetingId: 'm1', title: 'Demo', startedAt: 0, status: 'recording' }

it('takes a press that was meant for the recording for no new note when that has just ended', () => {
  vi.useFakeTimers()
  const createNote = vi.fn()
  vi.stubGlobal('recordingNubAPI', { createNote })
  const draw = (snapshot: NubSnapshot) => (
    <TooltipProvider>
      <NubWidget snapshot={snapshot} isPointerPresent />
    </TooltipProvider>
  )
  const { rerender } = render(draw(recording))
  rerender(draw({ mode: 'idle', edge: 'right' }))
  // The change of mode closes the widget and hides its buttons from assistive technology, so the
  // query has to include hidden ones.
  const press = () => act(() => screen.getByRole('button', { name: 'New note', hidden: true }).click())
  press()
  expect(createNote).not.toHaveBeenCalled()
  // One second is taken to outlast the time in which the mode counts as just changed.
  act(() => void vi.advanceTimersByTime(1000))
  press()
  expect(createNote).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
