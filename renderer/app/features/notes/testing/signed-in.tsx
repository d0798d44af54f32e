/*
 * Wraps the tested components in a fixed session and the shared query client, the same one that
 * the notes tests empty after each run, so cached answers do not carry over there.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { queryClient } from '#packages/openapi-client/index.ts'
import { SessionProvider } from '../../../base/session/session-provider.tsx'

const session = { user: { id: 'ann', first_name: 'Ann', last_name: 'Lee' }, organization_id: 'acme' }

/** What the window puts around every page. */
export function SignedIn({ children }: { children: ReactNode }) {
  return (
    <QueryClientProvider client={queryClient}>
      <SessionProvider session={session}>{children}</SessionProvider>
    </QueryClientProvider>
  )
}
