/*
 * Tests the router through the drawn page: what a card says after an approval or refusal, which
 * page its button opens, and when an email template is requested. Each test draws one tool call
 * inside a provider of deferred tools, with replies faked where requests or opened pages matter.
 */
import { fireEvent, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { ChatToolPart } from '#packages/chat-core/model/index.ts'
import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { DeferredToolsProvider } from '../approvals/deferred-tools-context.ts'
import { tool } from '../testing/answer-parts.ts'
import { ToolNodeRouter } from './tool-node-router.tsx'

// Replaces the base address alone and keeps the module's other exports, so the components still
// find the real client.
vi.mock('#packages/openapi-client/index.ts', async (original) => ({ ...(await original<object>()), WEBAPP_URL: 'https://app.test' }))

function draw(call: ReturnType<typeof tool>, status?: 'approved' | 'rejected') {
  // Without a status the first map is built from undefined and stays empty, so the call counts as
  // not deferred.
  const tools = {
    resolvedApprovalTools: new Map(status && [[call.toolCallId, { status }]]),
    resolvedExternalTools: new Map(),
    pendingApprovals: null,
    pendingExternal: null,
    showForm() {}
  }
  return renderSignedIn(
    <DeferredToolsProvider value={tools}>
      <ToolNodeRouter node={{ kind: 'tool', toolInvocation: call as ChatToolPart }} chatId="c" messageId="m" />
    </DeferredToolsProvider>
  ).container
}

// textContent joins neighbouring elements without a space, hence 'FailedLocked' for the label and
// the error text. Every row passes the error text, so the anchored patterns also show that a
// rejected call does not end with it.
it.each([
  ['create_contacts', 'approved', 'output-error', /FailedLocked$/],
  ['create_contacts', 'rejected', 'output-error', /Rejected$/],
  ['create_report', 'approved', 'input-available', /Approved$/],
  ['create_report', 'approved', 'output-error', /FailedLocked$/],
  ['create_report', 'approved', 'output-available', /^Won · Saved$/],
  ['edit_report', 'approved', 'input-available', /Approved$/],
  ['edit_report', 'approved', 'output-error', /FailedLocked$/],
  ['edit_report', 'approved', 'output-available', /^Rename reportSaved/],
  ['edit_report', 'rejected', 'output-error', /^Rename reportDiscarded/]
] as const)('tells what came of %s, %s and in the state %s', (name, status, state, words) => {
  expect(draw(tool(name, { state, input: { name: 'Won' }, errorText: 'Locked' }), status).textContent).toMatch(words)
})

// Ids must stay one path segment: 'a/b#' becomes 'a%2Fb%23'. Encoding leaves '..' as it is, so
// that id has to open nothing. Empty filters add no query. The last row needs its added slash,
// without which the app's host would be read as a user name in front of the other host.
it.each([
  [
    tool('open_report', { input: { report_id: '../../logout?', sort_overrides: [1] } }),
    ['/reporting/reports/..%2F..%2Flogout%3F/view?agent_sorts=%5B1%5D']
  ],
  [tool('open_dashboard', { input: { dashboard_id: 'a/b#', dashboard_filters: [] } }), ['/reporting/dashboards/a%2Fb%23']],
  [tool('open_dashboard', { input: { dashboard_id: '..' } }), []],
  [tool('build_flow', { output: { success: true, flow_url: '@other.test/x' } }), ['/@other.test/x']]
])('lets no card lead to another page than its own: %#', (call, paths) => {
  const openExternal = vi.fn<() => Promise<object>>(async () => ({ success: true }))
  fakeReplies({}, { openExternal })
  draw(call)
  fireEvent.click(screen.getByRole('button'))
  // Compares the complete list of calls, so for the '..' row the click must leave it empty.
  expect(openExternal.mock.calls).toEqual(paths.map((path) => [WEBAPP_URL + path]))
})

it('asks for a template only when its step is opened, and does not call it missing when that fails', async () => {
  const sent = fakeReplies({})
  draw(tool('use_email_template', { input: { template_id: 't' } }))
  // Checked before the click, to show that drawing the closed step sends no request.
  expect(sent('/templates/_list')).toEqual([])
  fireEvent.click(screen.getByRole('button'))
  // The wait is far longer than the library's default of one second, because the message may take
  // time to appear after the request fails.
  await screen.findByText("Couldn't load the template", {}, { timeout: 10_000 })
  // Looks at the first request only, so repeated attempts do not matter.
  expect(sent('/templates/_list')[0]).toEqual({ record_id: 't' })
})
