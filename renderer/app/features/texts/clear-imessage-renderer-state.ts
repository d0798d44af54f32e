import type { QueryClient } from '@tanstack/react-query'
import { removeStoredText } from '../../base/storage/page-storage.ts'
import { imessageQueryName } from './query-keys.ts'
import { SETUP_INTENT_KEY, SETUP_PROMPT_DISMISSED_KEY, SETUP_RESUME_KEY } from './setup-markers.ts'

/** Forgets what the page keeps of the text sync. */
export function clearImessageRendererState(queryClient: QueryClient, storage: Storage): void {
  for (const key of [SETUP_INTENT_KEY, SETUP_RESUME_KEY, SETUP_PROMPT_DISMISSED_KEY]) removeStoredText(storage, key)
  queryClient.removeQueries({ predicate: (query) => imessageQueryName(query) !== undefined })
}
