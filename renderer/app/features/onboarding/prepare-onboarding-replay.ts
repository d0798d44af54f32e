import { removeStoredText, storeText } from '../../base/storage/page-storage.ts'
import { FORCE_ONBOARDING_KEY, PHOTON_READINESS_ONBOARDING_SEEN_KEY, SCREEN_VIDEO_CONSENT_ONBOARDING_SEEN_KEY } from './onboarding-flags.ts'

/** Has the next onboarding show every step, as to a new user. What was permitted and chosen stays. */
export function prepareOnboardingReplay(session: Storage, local: Storage): void {
  storeText(session, FORCE_ONBOARDING_KEY, 'true')
  removeStoredText(local, SCREEN_VIDEO_CONSENT_ONBOARDING_SEEN_KEY)
  removeStoredText(local, PHOTON_READINESS_ONBOARDING_SEEN_KEY)
}
