/*
 * Follows the banner through its conditions: the feature flag, the meeting it belongs to and its
 * dismissal. A changeable flag and a faked settings bridge stand behind the component, and
 * rerendering makes it read the flag again.
 */
import { screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { SpeakerNamesExtensionBanner } from './speaker-names-extension-banner.tsx'

/**
 * Hoisted because vi.mock is moved above the imports, and its factory needs this object.
 */
const flag = vi.hoisted(() => ({ isOn: undefined as boolean | undefined }))
vi.mock('../../../base/feature-flags/use-feature-flag.ts', () => ({ useFeatureFlag: () => flag.isOn }))

it('shows on the page of its own meeting once the feature is on, until it is dismissed', async () => {
  // Read afresh by the faked status on each call, so a dismissal shows in the next answer.
  let bannerDismissed = false
  const settings = {
    getSpeakerIdentificationStatus: vi.fn(async () => ({ extensionSuggestion: { meetingId: 'a', browser: 'Arc', bannerDismissed } })),
    onSpeakerIdentificationStatusChanged: () => () => {},
    dismissSpeakerNamesExtensionSuggestion: async (meetingId: string) => (bannerDismissed = meetingId === 'a')
  }
  fakeReplies({}, { settings })
  const banner = /who’s speaking in Arc/
  const { rerender } = renderSignedIn(<SpeakerNamesExtensionBanner meetingId="a" />)
  // With the flag still undefined, the status must not even be asked for.
  expect(settings.getSpeakerIdentificationStatus).not.toHaveBeenCalled()

  flag.isOn = true
  rerender(<SpeakerNamesExtensionBanner meetingId="a" />)
  await screen.findByText(banner)
  rerender(<SpeakerNamesExtensionBanner meetingId="b" />)
  expect(screen.queryByText(banner)).toBeNull()

  rerender(<SpeakerNamesExtensionBanner meetingId="a" />)
  await userEvent.click(screen.getByRole('button', { name: 'Dismiss' }))
  await waitFor(() => expect(screen.queryByText(banner)).toBeNull())
})
