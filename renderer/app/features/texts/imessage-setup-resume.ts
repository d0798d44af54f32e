import { useNavigate } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { detach } from '../../base/error-reporting/detach.ts'
import { readStoredText } from '../../base/storage/page-storage.ts'

/** Local storage: the setup of the text sync was interrupted by a restart of the app, and goes on after it. */
export const SETUP_RESUME_KEY = 'kiroa-desktop:imessage-setup-resume'

function hasImessageSetupResume(): boolean {
  return readStoredText(localStorage, SETUP_RESUME_KEY) !== undefined
}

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
    if (isResumed) localStorage.removeItem(SETUP_RESUME_KEY)
  }, [isResumed])
  return isResumed
}
