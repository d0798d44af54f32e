import { useNavigate } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { detach } from '../../base/error-reporting/detach.ts'
import { clearImessageSetupResume, hasImessageSetupResume } from './setup-markers.ts'

/** Opens the settings of the text sync when its setup goes on after a restart. */
export function useReopenImessageSetupAfterRestart(): void {
  const navigate = useNavigate()
  useEffect(() => {
    if (hasImessageSetupResume()) detach(navigate({ to: '/settings/imessage' }), 'open the setup of the text sync')
  }, [navigate])
}

/** Whether the setup goes on with the component that asks. Whoever comes later starts it anew. */
export function useConsumeImessageSetupResume(): boolean {
  const [isResumed] = useState(hasImessageSetupResume)
  useEffect(() => {
    if (isResumed) clearImessageSetupResume()
  }, [isResumed])
  return isResumed
}
