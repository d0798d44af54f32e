/** @unbuilt Only holds the place of text sync. */

import { useEffect, useEffectEvent } from 'react'

/** The step that connects text messages. It has nothing to offer yet and leads on. */
export function PhotonReadinessOnboardingModal({ onComplete }: { onComplete: () => void }) {
  const leadOn = useEffectEvent(onComplete)
  useEffect(() => leadOn(), [])
  return null
}
