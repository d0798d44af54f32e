/*
 * Feeds a series of flag payloads to the hook and checks which of them reach the main process.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import type { JsonType } from 'posthog-js'
import { afterEach, expect, it, vi } from 'vitest'
import { setFeatureFlagValues } from '../../base/feature-flags/feature-flag-values.ts'
import { FeatureFlag } from '../../base/feature-flags/feature-flag.ts'
import { SessionProvider } from '../../base/session/session-provider.tsx'
import { useSpeakerIdentificationFlagSync } from './use-speaker-identification-flag-sync.ts'

/**
 * The display name is blank, so the name that is pushed has to come from the first name.
 */
const session = { organization_id: 'acme', user: { id: 'ann', display_name: ' ', first_name: 'Ann' } }

afterEach(cleanup)

it('pushes once the flags have come, and again only when they say something new', () => {
  const push = vi.fn(async () => {})
  vi.stubGlobal('desktopBridge', { recording: { setSpeakerIdentificationConfig: push } })
  const flagsCome = (payload: JsonType) => {
    const flags = [FeatureFlag.SPEAKER_IDENTIFICATION_V_OCT2026, FeatureFlag.SPEAKER_IDENTIFICATION_MEET_AX_V_OCT2026]
    act(() => setFeatureFlagValues(new Map(flags.map((flag) => [flag, { isEnabled: true, payload }]))))
  }
  renderHook(useSpeakerIdentificationFlagSync, {
    wrapper: ({ children }) => <SessionProvider session={session}>{children}</SessionProvider>
  })
  // The first two payloads say the same, as object and as text, so they make one push. The last
  // three hold no object, so together they make the second, without a meetAxConfig.
  for (const payload of [{ depth: 2 }, '{ "depth": 2 }', '[1]', 'no JSON', 5]) flagsCome(payload)

  const config = { enabled: true, zoom: true, teams: true, meet: true, meetAx: true, selfDisplayName: 'Ann' }
  // Two calls in all also shows that nothing was pushed before the flags came. toEqual treats an
  // undefined meetAxConfig as absent.
  expect(push.mock.calls).toEqual([[{ ...config, meetAxConfig: { depth: 2 } }], [config]])
})
