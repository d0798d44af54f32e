/** @unbuilt Only holds the place of live insights. */

import type { QueryClient } from '@tanstack/react-query'

/** Stops the live insights and forgets them. */
export function clearLiveInsightsState(_queryClient: QueryClient): void {}
