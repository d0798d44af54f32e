/*
 * Leads through the first-run steps as a small state machine: permissions, a silent check for
 * video, the video question, the text setup, then a navigation away. Each step reports back
 * through onComplete, and the flow picks the next one from the feature flags, the marks in local
 * storage and what the main process answers. A step that doesn't apply is passed over, so the flow
 * may end without having shown anything.
 */
import { useRouter } from '@tanstack/react-router'
import { lazy, Suspense, useEffect, useEffectEvent, useState } from 'react'
import { detach } from '../../base/error-reporting/detach.ts'
import { FeatureFlag } from '../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../base/feature-flags/use-feature-flag.ts'
import { hasImessageSetupResume } from '../texts/setup-markers.ts'
import { PHOTON_READINESS_ONBOARDING_SEEN_KEY, SCREEN_VIDEO_CONSENT_ONBOARDING_SEEN_KEY } from './onboarding-flags.ts'
import { PermissionsModal } from './permissions-modal.tsx'
import { resolveMeetingMediaAvailability } from './resolve-meeting-media-availability.ts'
import { ScreenVideoConsentOnboardingModal } from './screen-video-consent-onboarding-modal.tsx'

/**
 * The code of this step is loaded when the step is first rendered. React's lazy wants a default
 * export, so the named one is wrapped.
 */
const PhotonReadinessOnboardingModal = lazy(async () => ({
  default: (await import('./photon-readiness-onboarding-modal.tsx')).PhotonReadinessOnboardingModal
}))

/**
 * The phase video_eligibility has no view of its own; it lasts while the main process is being
 * asked.
 */
type Phase = 'permissions' | 'video_eligibility' | 'screen_video_consent' | 'photon_readiness'

/** The first-run questions, each asked only where it has a meaning and wasn't answered yet. They end on the home page. */
export function OnboardingFlow() {
  const [phase, setPhase] = useState<Phase>('permissions')
  const router = useRouter()
  // Anything but true counts as off, including a flag whose value isn't known yet. If it turns on
  // during the check, the effect below runs again.
  const isMeetingVideoEnabled = useFeatureFlag(FeatureFlag.MEETING_VIDEO_RECORDING_V_OCT2026) === true
  const isPhotonReadinessEnabled = useFeatureFlag(FeatureFlag.IMESSAGE_PHOTON_READINESS_V_SEP2026) === true
  const isConsentSeen = localStorage.getItem(SCREEN_VIDEO_CONSENT_ONBOARDING_SEEN_KEY) === 'true'
  const showsTexts = shouldShowPhotonReadinessOnboardingStep({
    isWindows: window.desktopBridge.platform === 'win32',
    isPhotonReadinessEnabled,
    alreadySeen: localStorage.getItem(PHOTON_READINESS_ONBOARDING_SEEN_KEY) === 'true'
  })

  // The page of an interrupted setup may still be loading, and the home page would take its place.
  const finish = () => {
    // So may that of a call, whose notice was pressed while the app started.
    if (router.history.location.pathname !== '/onboarding') return
    detach(router.navigate({ to: hasImessageSetupResume() ? '/settings/imessage' : '/events' }), 'leave the first-run questions')
  }
  const leaveVideo = () => (showsTexts ? setPhase('photon_readiness') : finish())
  // The effect gets the latest leaveVideo this way without listing it as a dependency. The
  // function is new on each render and would restart the check each time.
  const passVideoOver = useEffectEvent(leaveVideo)

  useEffect(() => {
    if (phase !== 'video_eligibility') return
    // Belongs to one run of the effect. When a dependency changes or the flow unmounts, the
    // cleanup sets it to false, and a late answer can no longer move the phase.
    let isCurrent = true
    detach(decide(), 'find out whether to ask for meeting video')
    return () => void (isCurrent = false)

    async function decide(): Promise<void> {
      // With the flag off or the question already answered, this gives false without touching the
      // main process.
      const isMeetingMediaAvailable = await resolveMeetingMediaAvailability(isMeetingVideoEnabled && !isConsentSeen, () => isCurrent)
      if (!isCurrent) return
      // For example, with the flag on, video available and no mark, the question is shown. If the
      // main process says no, the same call gives false and the flow moves on to texts or to the
      // end.
      if (shouldShowScreenVideoConsentOnboardingStep({ isMeetingVideoEnabled, isMeetingMediaAvailable, alreadySeen: isConsentSeen }))
        setPhase('screen_video_consent')
      else passVideoOver()
    }
  }, [phase, isConsentSeen, isMeetingVideoEnabled, showsTexts])

  // Video was switched off while the question stood: what follows is decided anew.
  if (phase === 'screen_video_consent' && !isMeetingVideoEnabled) setPhase('video_eligibility')

  switch (phase) {
    case 'permissions':
    case 'video_eligibility':
      // Both phases return the same element, so the modal stays mounted during the check. A card
      // that was on the screen stays there until the answer comes, instead of leaving an empty
      // window.
      return <PermissionsModal onComplete={() => setPhase('video_eligibility')} />
    case 'screen_video_consent':
      return <ScreenVideoConsentOnboardingModal onComplete={leaveVideo} />
    case 'photon_readiness':
      return (
        <Suspense>
          <PhotonReadinessOnboardingModal onComplete={finish} />
        </Suspense>
      )
  }
}

export function shouldShowScreenVideoConsentOnboardingStep({
  isMeetingVideoEnabled,
  isMeetingMediaAvailable,
  alreadySeen
}: {
  isMeetingVideoEnabled: boolean
  isMeetingMediaAvailable: boolean
  alreadySeen: boolean
}): boolean {
  return isMeetingVideoEnabled && isMeetingMediaAvailable && !alreadySeen
}

/** Text messages can be read on a Mac only. */
export function shouldShowPhotonReadinessOnboardingStep({
  isWindows,
  isPhotonReadinessEnabled,
  alreadySeen
}: {
  isWindows: boolean
  isPhotonReadinessEnabled: boolean
  alreadySeen: boolean
}): boolean {
  return !isWindows && isPhotonReadinessEnabled && !alreadySeen
}
