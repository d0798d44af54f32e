/*
 * Reports how a user gets through onboarding, step by step and as a whole. Each function fixes the
 * event's subject and verb and hands its argument on unchanged; the types restrict the values at
 * compile time only.
 */
import { reportEvent } from '#packages/openapi-client/index.ts'

type OnboardingStep = 'microphone' | 'screen_recording' | 'speaker_names' | 'photon_readiness' | 'screen_video_consent'

type StepAction = 'grant' | 'connect' | 'enable' | 'continue' | 'skip'

/**
 * Not tied to the step: the compiler accepts any outcome with any step, so the caller has to pair
 * them sensibly.
 */
type StepOutcome =
  | 'granted'
  | 'deferred'
  | 'skipped'
  | 'connected'
  | 'conflict'
  | 'connect_failed'
  | 'ready'
  | 'permission_required'
  | 'unsupported_platform'
  | 'initialization_error'

export function trackOnboardingStepViewed(event: { step: OnboardingStep }): void {
  reportEvent('onboarding_step', 'viewed', event)
}

export function trackOnboardingStepActionClicked(event: { step: OnboardingStep; action: StepAction }): void {
  reportEvent('onboarding_step', 'action_clicked', event)
}

export function trackOnboardingStepCompleted(event: { step: OnboardingStep; outcome: StepOutcome }): void {
  reportEvent('onboarding_step', 'completed', event)
}

/**
 * The caller does the measuring and counting. The duration is in seconds, so 90,000 ms has to
 * arrive as 90.
 */
export function trackOnboardingCompleted(event: {
  total_duration_sec: number
  steps_completed_count: number
  steps_skipped_count: number
  via: 'continue'
}): void {
  reportEvent('onboarding', 'completed', event)
}
