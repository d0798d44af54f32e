/** Local storage: the user has been through the first-run questions. */
export const ONBOARDING_COMPLETED_KEY = 'kiroa-desktop.onboarding-completed'
/** Local storage: left behind by earlier versions. */
export const PERMISSIONS_SKIPPED_KEY = 'kiroa-desktop.permissions-skipped'
/** Session storage: the first-run questions are asked again. */
export const FORCE_ONBOARDING_KEY = 'kiroa-desktop.force-onboarding'
/** Local storage: the question about meeting video has been answered on this device. */
export const SCREEN_VIDEO_CONSENT_ONBOARDING_SEEN_KEY = 'kiroa-desktop.screen-video-consent-onboarding-seen'
/** Local storage: the step that connects text messages has been shown on this device. */
export const PHOTON_READINESS_ONBOARDING_SEEN_KEY = 'kiroa-desktop.photon-readiness-onboarding-seen'
