/** @unbuilt Only holds the place of text sync. */

import type { QueryClient } from '@tanstack/react-query'
import { SETUP_RESUME_KEY } from './imessage-setup-resume.ts'

/** Forgets what the page keeps of the text sync. */
export function clearImessageRendererState(_queryClient: QueryClient, storage: Storage): void {
  storage.removeItem(SETUP_RESUME_KEY)
}
