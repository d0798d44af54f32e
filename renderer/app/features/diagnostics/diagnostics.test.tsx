/*
 * Tests the flag latch, the overlay with its dot and panel, and the check for duplicate
 * contributors. The overlay tests drive the real state and registry, which live in their modules
 * and carry over from one test to the next.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { Profiler } from 'react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { TooltipProvider } from '#packages/ui/index.ts'
import { publishDiagnosticsHud } from './diagnostics-hud.ts'
import { assembleDiagnosticPanel } from './diagnostics-panel.ts'
import { notifyDiagnosticsPanelListeners, registerDiagnosticsPanel } from './diagnostics-registry.ts'
import { InternalDiagnosticsOverlay } from './internal-diagnostics-overlay.tsx'
import { SessionBooleanFlagLatch } from './session-boolean-flag-latch.ts'

// Unmounts what was rendered, but resets neither the registry nor the published state.
afterEach(cleanup)

const contributor = (id: string, value: string) => ({
  id,
  collect: () => [{ id, title: 'Transport', rows: [{ id: 'state', label: 'state', value }] }]
})

// Each case lists the values passed in turn, then the answers. They show that undefined leaves the
// latch open, that the first boolean settles it, and that the text "true" settles it to false.
it.each([
  [
    [undefined, true, false],
    [false, true, true]
  ],
  [
    [false, true],
    [false, false]
  ],
  [
    ['true', true],
    [false, false]
  ]
])('latches %j as %j', (values, answers) => {
  const latch = new SessionBooleanFlagLatch()
  expect(values.map((value) => latch.evaluate(value))).toEqual(answers)
})

describe('the overlay', () => {
  it('shows how the transcription is doing, and opens and copies all that is known', async () => {
    vi.stubGlobal('desktopBridge', { platform: 'win32' })
    const user = userEvent.setup()
    const { container } = render(<InternalDiagnosticsOverlay />, { wrapper: TooltipProvider })
    expect(container.innerHTML).toBe('')

    act(() => publishDiagnosticsHud({ visible: true, captureActive: true, reconnecting: false, backlog: 1 }))
    await user.click(screen.getByRole('button', { name: 'Transcription diagnostics, degraded transport' }))
    // The second registration has the same id and replaces the first, so the copied text counts
    // one contributor but two ticks. The tick count starts at 0 on load, so a test that notifies
    // the registry before this one would break the expected text.
    act(() => registerDiagnosticsPanel(contributor('transcription', 'opening')))
    act(() => registerDiagnosticsPanel(contributor('transcription', 'open')))
    // Hides the dot while the panel is open; the panel must stay until it is closed.
    act(() => publishDiagnosticsHud({ visible: false, captureActive: false, reconnecting: false, backlog: 0 }))
    expect(screen.getByRole('dialog', { name: 'Internal diagnostics' }).textContent).toContain('state: open')

    await user.click(screen.getByRole('button', { name: 'Copy diagnostics' }))
    expect(screen.getByRole('button', { name: 'Diagnostics copied' }).textContent).toBe('Copied')
    // `userEvent.setup()` puts a clipboard stub in place, which is what makes reading back
    // possible here.
    expect(await navigator.clipboard.readText()).toMatch(
      /^Internal diagnostics\n\nRegistry\ncontributors: 1\ncontributor ids: transcription\ninstance: reg_\w+\nticks: 2\n\nTransport\nstate: open$/
    )
    await user.click(screen.getByRole('button', { name: 'Close diagnostics' }))
    await vi.waitFor(() => expect(container.innerHTML).toBe(''))
  })

  it('makes no row and draws nothing while it is closed', () => {
    const [collect, onRender] = [vi.fn(() => []), vi.fn()]
    const announce = () => {
      publishDiagnosticsHud({ visible: true, captureActive: true, reconnecting: false, backlog: 0 })
      notifyDiagnosticsPanelListeners()
    }
    registerDiagnosticsPanel({ id: 'transcription', collect })
    // Announced before the render, so that the dot is already there when counting starts.
    announce()
    render(
      <Profiler id="overlay" onRender={onRender}>
        <InternalDiagnosticsOverlay />
      </Profiler>
    )
    // Forgets the first render. The next announcement publishes equal values in a new object,
    // which must not cause another.
    onRender.mockClear()
    act(announce)
    expect(collect).not.toHaveBeenCalled()
    expect(onRender).not.toHaveBeenCalled()
  })
})

// Passes the list straight to the assembly, because the registry would replace the first
// contributor instead of throwing.
it('refuses two contributors of one name', () => {
  const contributors = [contributor('a', ''), contributor('a', '')]
  expect(() => assembleDiagnosticPanel({ id: 'p', title: 'P', generation: 0, contributors })).toThrow(
    'Duplicate diagnostic contributor id "a"'
  )
})
