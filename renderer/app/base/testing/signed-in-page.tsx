import { QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render } from '@testing-library/react'
import type { ReactNode } from 'react'
import { toast } from 'sonner'
import { onTestFinished, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { Toaster, TooltipProvider } from '#packages/ui/index.ts'
import type { ApiFetchRequest, ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import { SessionProvider } from '../session/session-provider.tsx'
import { answer } from './fake-desktop-bridge.ts'

const session = { user: { id: 'ann' }, organization_id: 'acme' }

/** Draws a piece of the page for the user "ann", with its toasts, until the test ends. */
export function renderSignedIn(piece: ReactNode) {
  onTestFinished(closePage)
  return render(piece, {
    wrapper: ({ children }) => (
      <QueryClientProvider client={queryClient}>
        <SessionProvider session={session}>
          <TooltipProvider delayDuration={0}>{children}</TooltipProvider>
        </SessionProvider>
        <Toaster />
      </QueryClientProvider>
    )
  })
}

/** For a test that draws several pages one after the other. */
export function closePage(): void {
  toast.dismiss()
  cleanup()
  queryClient.clear()
}

// oxlint-disable-next-line typescript/no-explicit-any -- each reply knows the body of its own operation
type Reply = (body: any) => ApiFetchResponse | Promise<ApiFetchResponse>

/** Puts a backend behind the page's bridge that answers by the end of the address, and 404 where there is no reply. */
export function fakeReplies(replies: Record<string, Reply>, bridge: object = {}) {
  const requests: { url: string; body: unknown }[] = []
  async function apiFetch({ url, body: text }: ApiFetchRequest): Promise<ApiFetchResponse> {
    const body: unknown = text && JSON.parse(text)
    requests.push({ url, body })
    const reply = Object.entries(replies).find(([ending]) => url.endsWith(ending))?.[1]
    return reply ? reply(body) : answer(404, {})
  }
  vi.stubGlobal('desktopBridge', { apiFetch, recording: { discard: async () => ({ success: true }) }, ...bridge })
  /** The bodies that were sent to the addresses with this ending. */
  return (ending: string) => requests.filter(({ url }) => url.endsWith(ending)).map(({ body }) => body)
}
