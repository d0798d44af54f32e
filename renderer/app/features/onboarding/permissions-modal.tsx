/*
 * Decides once, when the permissions are first known, whether this step is needed, and then either
 * calls onComplete unseen or shows a card with a row for each permission. The rows get their
 * status and actions from hooks, and a refetched status is what enables "Continue". Both ways out
 * meet in finish(), which lets one call through. In a replay the card shows whatever is granted,
 * and no analytics are sent.
 */
import { ShieldCheck } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, cn } from '#packages/ui/index.ts'
import { FeatureFlag } from '../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../base/feature-flags/use-feature-flag.ts'
import { usePermissionsGate } from '../../base/permissions/use-permissions-gate.ts'
import { useNotificationPreferences } from '../../base/preferences/use-notification-preferences.ts'
import { storeText } from '../../base/storage/page-storage.ts'
import { useSpeakerIdentificationStatus } from '../speakers/use-speaker-identification-status.ts'
import { trackOnboardingCompleted, trackOnboardingStepActionClicked } from './onboarding-events.ts'
import { FORCE_ONBOARDING_KEY, ONBOARDING_COMPLETED_KEY } from './onboarding-flags.ts'
import { OnboardingModalShell } from './onboarding-modal-shell.tsx'
import { PermissionSetupRow } from './permission-setup-row.tsx'
import { usePermissionsStepEvents } from './use-permissions-step-events.ts'
import { useRecordingPermissions } from './use-recording-permissions.ts'

/**
 * The first-run step that asks for the permissions. Whoever has given them already, or has been here before, is led on without
 * seeing it; once it shows, it stays until "Continue".
 */
export function PermissionsModal({ onComplete }: { onComplete: () => void }) {
  // Read once, at mount. proceed() changes both storage keys, and later renders must still go by
  // what was found when the step opened.
  const [{ isForced, wasCompleted, openedAt }] = useState(() => ({
    isForced: sessionStorage.getItem(FORCE_ONBOARDING_KEY) === 'true',
    wasCompleted: localStorage.getItem(ONBOARDING_COMPLETED_KEY) === 'true',
    openedAt: Date.now()
  }))
  const { status, isLoading, allGranted, refetch } = usePermissionsGate()
  const [isNeeded, setIsNeeded] = useState<boolean>()
  // Stays undefined while the status loads and is settled only once. With no marks and a missing
  // permission it becomes true, and remains so when the last permission is given; otherwise the
  // card would vanish under the user's hand.
  if (isNeeded === undefined && !isLoading) setIsNeeded(isForced || !(wasCompleted || allGranted))

  const speakerNames = useSpeakerNamesPermission()
  const { isRequesting, microphone, systemAudio } = useRecordingPermissions({ status, refetch, isSilent: isForced })
  usePermissionsStepEvents({ isShown: isNeeded === true && !isForced, status, accessibility: speakerNames?.isGranted })

  // On a Mac there is room for the third row, which may come late: nothing may move under the pointer. Where none comes, the room is
  // given back below the card, unless somebody may be about to press "Continue".
  const [room, setRoom] = useState(window.desktopBridge.platform === 'darwin' ? 'inside' : 'none')
  // The room inside is 43 units: three rows of 14 make 42, and the last unit covers borders and
  // dividers. Moved below, one row's worth (mb-14) becomes a margin, so the centred card gets
  // shorter while its top stays in place. Null means that the row won't come, whereas undefined
  // still keeps the room. While something is missing "Continue" is disabled, so nobody can be
  // aiming at it.
  if (isNeeded && room === 'inside' && speakerNames === null && !allGranted) setRoom('below')

  // A ref takes effect at once; with state, a second click before the next render would still find
  // the old value.
  const isDone = useRef(false)
  function finish(): void {
    if (isDone.current) return
    isDone.current = true
    onComplete()
  }
  // Runs after each render, which the ref in finish() makes harmless. It has to be an effect
  // because onComplete may set state in the parent, which isn't allowed during rendering.
  useEffect(() => {
    if (isNeeded === false) finish()
  })

  function proceed(): void {
    // The second half keeps a double click from reporting completion twice, as the event is sent
    // before finish() gets to check.
    if (!allGranted || isDone.current) return
    if (!isForced) {
      // In whole seconds since the step was mounted, loading included: 12,400 ms gives 12.
      const total_duration_sec = Math.round((Date.now() - openedAt) / 1000)
      trackOnboardingCompleted({ total_duration_sec, steps_completed_count: 2, steps_skipped_count: 0, via: 'continue' })
    }
    // Both keys are settled before onComplete, so that the next start neither replays the step nor
    // takes the user for a new one.
    sessionStorage.removeItem(FORCE_ONBOARDING_KEY)
    storeText(localStorage, ONBOARDING_COMPLETED_KEY, 'true')
    finish()
  }

  // Covers "not known yet" as well as "not needed", so the card doesn't flash up for somebody who
  // is about to be led on.
  if (!isNeeded) return null
  return (
    <OnboardingModalShell
      titleId="permissions-title"
      title="Allow Kiroa to transcribe your meetings"
      description="Enable access to capture and transcribe meetings on this computer."
      className={cn(room === 'below' && !speakerNames && 'mb-14')}
      footer={
        <Button disabled={!allGranted} onClick={proceed}>
          Continue
        </Button>
      }
    >
      <div className={cn(room === 'inside' && 'min-h-43')}>
        <ul className="divide-y rounded-container border">
          <PermissionSetupRow title="Transcribe your voice" {...microphone} />
          <PermissionSetupRow title="Transcribe what others say" {...systemAudio} />
          {speakerNames && (
            <PermissionSetupRow
              icon={ShieldCheck}
              title={translate('desktop:onboarding.speakerNamesTitle', 'See who’s speaking')}
              info={{
                label: translate('desktop:onboarding.speakerNamesInfoLabel', 'Why Kiroa asks for Accessibility'),
                text: speakerNames.explanation
              }}
              actionLabel={translate('desktop:onboarding.speakerNamesAction', 'Enable accessibility')}
              status={speakerNames.isGranted ? 'granted' : 'not-determined'}
              isLoading={speakerNames.isRequesting}
              disabled={isRequesting}
              onEnable={() => {
                // The hook for step events sends nothing about this press, so it is reported here,
                // and not in a replay.
                if (!isForced) trackOnboardingStepActionClicked({ step: 'speaker_names', action: 'grant' })
                speakerNames.request()
              }}
            />
          )}
        </ul>
      </div>
    </OnboardingModalShell>
  )
}

/** The permission by which speakers get their names; null where it isn't asked for, undefined until that is known. */
function useSpeakerNamesPermission() {
  // Three values matter here: false means that the row won't come, undefined that it isn't known
  // yet, true that the status is worth polling.
  const flag = useFeatureFlag(FeatureFlag.SPEAKER_IDENTIFICATION_V_OCT2026)
  const isEnabled = flag === true
  const readsMeet = useFeatureFlag(FeatureFlag.SPEAKER_IDENTIFICATION_MEET_AX_V_OCT2026) === true
  const { preferences } = useNotificationPreferences()
  const speakers = useSpeakerIdentificationStatus({ poll: isEnabled, enabled: isEnabled })
  const accessibility = speakers.status?.accessibility

  // One clear no is enough, even while the other answers are still loading. Preferences that
  // haven't arrived are undefined and don't count as a no.
  if (flag === false || preferences?.identifySpeakersByName === false || accessibility === 'unsupported') return null
  // Kept apart from null because the caller gives up the room for the row only on null.
  if (!isEnabled || !accessibility) return undefined
  return {
    isGranted: accessibility === 'granted',
    isRequesting: speakers.isRequestingAccessibility,
    request: speakers.requestAccessibility,
    explanation: readsMeet
      ? translate(
          'desktop:onboarding.speakerNamesInfoWithMeet',
          'Names speakers in Zoom, Teams, and Google Meet. Kiroa reads only participant names and who’s talking.'
        )
      : translate(
          'desktop:onboarding.speakerNamesInfo',
          'Names speakers in Zoom and Teams. Kiroa reads only participant names and who’s talking.'
        )
  }
}
