import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { Toaster } from '#packages/ui/index.ts'
import { signal } from '../../base/testing/fake-desktop-bridge.ts'
import { useSpeakerNamesPromptStore } from './speaker-names-prompt-store.ts'
import { useSpeakerNamesPrompt } from './use-speaker-names-prompt.ts'

afterEach(cleanup)

it("counts only the user's own closing as a refusal", async () => {
  const [prompt, hide] = [signal<[{ app: string }]>(), signal<[]>()]
  const settings = {
    onSpeakerNamesPrompt: prompt.subscribe,
    onSpeakerNamesPromptHide: hide.subscribe,
    requestAccessibilityPermission: vi.fn(async () => {}),
    dismissSpeakerNamesPrompt: vi.fn(async () => {})
  }
  vi.stubGlobal('desktopBridge', { settings })
  render(<Toaster />)
  renderHook(useSpeakerNamesPrompt)

  act(() => prompt.send({ app: 'zoom' }))
  fireEvent.click(await screen.findByText('Allow access'))
  expect(settings.requestAccessibilityPermission).toHaveBeenCalledOnce()
  expect(useSpeakerNamesPromptStore.getState().visible).toBe(true)
  act(() => hide.send())
  await waitFor(() => expect(screen.queryByText('Show speaker names from Zoom?')).toBeNull(), { timeout: 20_000 })
  expect(settings.dismissSpeakerNamesPrompt).not.toHaveBeenCalled()

  act(() => prompt.send({ app: 'meet' }))
  await screen.findByText('Show speaker names from Google Meet?')
  fireEvent.click(screen.getByRole('button', { name: /close/i }))
  expect(settings.dismissSpeakerNamesPrompt).toHaveBeenCalledOnce()
  expect(useSpeakerNamesPromptStore.getState().visible).toBe(false)
})
