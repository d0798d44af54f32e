import { readStoredText, removeStoredText, storeText } from '../../base/storage/page-storage.ts'

/** The user has begun the setup, so the Messages database may be looked at. */
export const SETUP_INTENT_KEY = 'kiroa-desktop:photon-readiness-setup-intent'
/** The setup was interrupted by a restart of the app, and goes on after it. */
export const SETUP_RESUME_KEY = 'kiroa-desktop:imessage-setup-resume'
/** The home page's invitation was closed. */
export const SETUP_PROMPT_DISMISSED_KEY = 'kiroa-desktop:imessage-setup-prompt-dismissed'
/** The first-run step was left without a connection. Like that step, it counts for the device and outlives a sign-out. */
const ONBOARDING_SKIPPED_KEY = 'kiroa-desktop:imessage-onboarding-skipped'
/** A sync that ran was disconnected. The backend keeps the consent, so this outlives a sign-out too. */
const SYNC_DISCONNECTED_KEY = 'kiroa-desktop:imessage-sync-disconnected'

const has = (key: string): boolean => readStoredText(localStorage, key) === 'true'
const mark = (key: string): void => storeText(localStorage, key, 'true')

export const getPhotonReadinessSetupIntent = () => has(SETUP_INTENT_KEY)
export const setPhotonReadinessSetupIntent = () => mark(SETUP_INTENT_KEY)

export const hasImessageSetupResume = () => has(SETUP_RESUME_KEY)
export const markImessageSetupResume = () => mark(SETUP_RESUME_KEY)
export const clearImessageSetupResume = () => removeStoredText(localStorage, SETUP_RESUME_KEY)

export const isImessageSetupPromptDismissed = () => has(SETUP_PROMPT_DISMISSED_KEY)
export const dismissImessageSetupPrompt = () => mark(SETUP_PROMPT_DISMISSED_KEY)

export const hasSkippedImessageOnboarding = () => has(ONBOARDING_SKIPPED_KEY)
export const markImessageOnboardingSkipped = () => mark(ONBOARDING_SKIPPED_KEY)

export const wasImessageSyncDisconnected = () => has(SYNC_DISCONNECTED_KEY)
export const markImessageSyncDisconnected = () => mark(SYNC_DISCONNECTED_KEY)
