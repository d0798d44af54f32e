/*
 * Runs the text step against a fake text sync that starts switched off, and follows it from "Start
 * syncing" to "Continue".
 */
import { screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { renderSignedIn } from '../../base/testing/signed-in-page.tsx'
import { fakeTextSync } from '../texts/testing/fake-text-sync.ts'
import { snapshot } from '../texts/testing/text-records.ts'
import { PhotonReadinessOnboardingModal } from './photon-readiness-onboarding-modal.tsx'

it('leads on from a text sync that is set up, and skips one that is not', async () => {
  const mac = fakeTextSync()
  mac.snapshot = snapshot({ syncEnabled: false })
  const onComplete = vi.fn()
  renderSignedIn(<PhotonReadinessOnboardingModal onComplete={onComplete} />)
  await userEvent.click(await screen.findByRole('button', { name: 'Start syncing' }))
  await userEvent.click(await screen.findByRole('button', { name: 'Continue' }))
  // Once the sync is on, the same button changes its label, so "Skip" must be gone, and one press
  // must have led on once.
  expect([screen.queryByRole('button', { name: 'Skip' }), onComplete.mock.calls.length]).toEqual([null, 1])
})
