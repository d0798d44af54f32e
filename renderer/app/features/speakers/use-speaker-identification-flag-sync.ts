/*
 * Gathers two feature flags, a payload and the user's name into one config and hands it to the
 * main process. The config is rebuilt only when one of these values changes, which keeps repeated
 * flag updates from being pushed again.
 */
import { useMemo } from 'react'
import type { SpeakerIdentificationConfig } from '#shared/speakers/speaker-identification.ts'
import { FeatureFlag } from '../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag, useFeatureFlagPayload } from '../../base/feature-flags/use-feature-flag.ts'
import { usePushToMain } from '../../base/preferences/use-push-to-main.ts'
import { displayNameOf } from '../../base/session/desktop-session.ts'
import { useCurrentUser } from '../../base/session/session-provider.tsx'
import { isRecord, parseJson } from '../../base/storage/json.ts'

/** Tells the main process from where speakers' names may be read. */
export function useSpeakerIdentificationFlagSync(): void {
  const enabled = useFeatureFlag(FeatureFlag.SPEAKER_IDENTIFICATION_V_OCT2026)
  const readsMeetWindow = useFeatureFlag(FeatureFlag.SPEAKER_IDENTIFICATION_MEET_AX_V_OCT2026) ?? false
  // As a text, so that a payload that comes again unchanged is no change.
  const meetAxJson = payloadObjectJson(useFeatureFlagPayload(FeatureFlag.SPEAKER_IDENTIFICATION_MEET_AX_V_OCT2026))
  // An empty name becomes undefined, so that it is not sent as a name.
  const selfDisplayName = displayNameOf(useCurrentUser()) || undefined

  const config = useMemo((): SpeakerIdentificationConfig | undefined => {
    // Undefined means that the flags have not come yet, and holds the push back; false is an
    // answer and is sent.
    if (enabled === undefined) return undefined
    // The Meet window needs both flags: with the first on and the second off, meet is true and
    // meetAx false.
    const sources = { zoom: enabled, teams: enabled, meet: enabled, meetAx: enabled && readsMeetWindow }
    return { enabled, ...sources, meetAxConfig: parseJson(meetAxJson), selfDisplayName }
  }, [enabled, readsMeetWindow, meetAxJson, selfDisplayName])

  usePushToMain(
    config,
    window.desktopBridge.recording.setSpeakerIdentificationConfig,
    '[FeatureFlag] Failed to push speaker-identification flags to main:'
  )
}

/**
 * Accepts an object or its JSON text: { depth: 2 } and '{ "depth": 2 }' both give '{"depth":2}'. A
 * list, a number or unreadable text gives undefined.
 */
function payloadObjectJson(payload: unknown): string | undefined {
  const value = typeof payload === 'string' ? parseJson(payload) : payload
  return isRecord(value) ? JSON.stringify(value) : undefined
}
