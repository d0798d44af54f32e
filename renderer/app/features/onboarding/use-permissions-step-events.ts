import { useEffect, useRef } from 'react'
import type { PermissionsStatus } from '#shared/permissions/permissions-status.ts'
import { ALL_PERMISSION_KEYS } from '../../base/permissions/get-missing-permissions.ts'
import { trackOnboardingStepCompleted, trackOnboardingStepViewed } from './onboarding-events.ts'

const STEPS = { microphone: 'microphone', screenRecording: 'screen_recording' } as const

/** Reports which permissions the user was asked for, and which of them were given meanwhile. */
export function usePermissionsStepEvents({
  isShown,
  status,
  accessibility
}: {
  /** The step is on the screen, and no replay. */
  isShown: boolean
  status: PermissionsStatus | undefined
  /** Whether the permission for speakers' names is there; undefined while it isn't asked for. */
  accessibility: boolean | undefined
}): void {
  const isViewed = useRef(false)
  useEffect(() => {
    if (!isShown || isViewed.current) return
    isViewed.current = true
    for (const key of ALL_PERMISSION_KEYS) trackOnboardingStepViewed({ step: STEPS[key] })
  }, [isShown])

  const waitingFor = useRef<Set<keyof typeof STEPS>>(undefined)
  useEffect(() => {
    if (!isShown || !status) return
    waitingFor.current ??= new Set(ALL_PERMISSION_KEYS.filter((key) => status[key] !== 'granted'))
    for (const key of waitingFor.current) {
      if (status[key] !== 'granted') continue
      waitingFor.current.delete(key)
      trackOnboardingStepCompleted({ step: STEPS[key], outcome: 'granted' })
    }
  }, [isShown, status])

  const isWaitingForAccessibility = useRef<boolean>(undefined)
  useEffect(() => {
    if (!isShown || accessibility === undefined) return
    if (isWaitingForAccessibility.current === undefined) {
      isWaitingForAccessibility.current = !accessibility
      trackOnboardingStepViewed({ step: 'speaker_names' })
    } else if (isWaitingForAccessibility.current && accessibility) {
      isWaitingForAccessibility.current = false
      trackOnboardingStepCompleted({ step: 'speaker_names', outcome: 'granted' })
    }
  }, [isShown, accessibility])
}
