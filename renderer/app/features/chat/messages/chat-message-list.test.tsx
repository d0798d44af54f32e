/*
 * Draws the whole message list with made-up answers and checks the words and labels that come out.
 * Most cases go through `draw`, which makes one message of each array of parts. The last case
 * renders the same message again and again, since it is about what changes between renders.
 */
import { fireEvent, screen, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { CITATION_TYPE } from '#packages/chat-core/model/index.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { LiveRegion } from '#packages/ui/index.ts'
import { answerOf, text, tool } from '../testing/answer-parts.ts'
import { ChatMessageList } from './chat-message-list.tsx'

// With null for both references the list is drawn without measuring or scrolling.
vi.mock('./use-list-position.ts', () => ({ useListPosition: () => ({ container: null, end: null }) }))
vi.mock('../markdown/use-follow-link.ts', () => ({ useFollowLink: () => () => {} }))

/**
 * The streaming flag goes to the list, which hands it on to the last message alone.
 */
const draw = (answers: unknown[][], isStreaming = false) =>
  renderSignedIn(<ChatMessageList messages={answers.map(answerOf)} isStreaming={isStreaming} />).container
const failed = { state: 'output-error', errorText: 'No access' }
/**
 * A string and not an object, because it stands in as the output of a tool.
 */
const reconnect = JSON.stringify({
  type: 'mcp_reconnect_prompt',
  connector_slug: '',
  connector_id: '',
  connector_name: 'Bank',
  message: 'Call us'
})

it.each([
  [tool('render_email_template', failed), /Failed.*No access/],
  [tool('open_report', failed), /^Open Report · Failed/],
  [tool('web_deep_research', failed), /research failed/],
  [tool('web_deep_research', { state: 'input-available' }), /research stopped/],
  [tool('build_flow', { output: 'No trigger' }), /Workflow build failed.*No trigger/]
])('shows a failure as one: %#', (part, words) => {
  expect(draw([[part]]).textContent).toMatch(words)
})

// Both answers carry the same output, and only the tool's name differs. Exactly one match shows
// that one of them was refused.
it("lets a connector ask for a new sign-in, but no web page in the app's name", () => {
  draw([[tool('web_fetch', { output: reconnect })], [tool('prompt_mcp_reconnect', { output: reconnect })]])
  expect(screen.getAllByText('Call us')).toHaveLength(1)
})

// Three calls are the default minimum for a group. The first answer is not the last message, so
// its group reads 'Completed 3 steps' and not 'Working', although the list is streaming.
it('leaves an earlier answer finished while the next is written', () => {
  draw([[tool('web_fetch'), tool('web_fetch'), tool('web_fetch')], [text('So')]], true)
  expect(screen.queryByText('Completed 3 steps')).not.toBeNull()
})

it('draws a transcript citation that has no lines', () => {
  const data = { source_entity: 'transcript', meeting_id: 'm', citing_span: { start_index: 0, end_index: 4 } }
  draw([[text('Said'), { type: CITATION_TYPE, data }]])
  expect(screen.queryByText('Transcript')).not.toBeNull()
})

// The exact match also shows that the call and its start event are drawn as one entry and not two.
it('does not call research stopped that has brought its result', () => {
  const started = { type: 'data-subagent-started', subagentId: 's', agentName: 'web_deep_research' }
  expect(draw([[tool('web_deep_research'), started]]).textContent).toBe('Web deep research completed')
})

// Six names with three inputs each make 18 calls, after a null part. 'constructor' is there
// because plain objects inherit that key, so a careless lookup by name would find something. The
// words 'could not be shown' belong to the boundary's fallback, and their absence shows that it
// did not step in.
it('draws the words of an answer whose tools are nonsense', () => {
  const inputs = [undefined, 7, { title: {}, subject: [], skills: 1, entities: 'a', path: {}, report_id: {} }]
  const names = ['create_canvas', 'compose_email', 'read_skills', 'present_output_files', 'open_report', 'constructor']
  const { textContent } = draw([[null, ...names.flatMap((name) => inputs.map((input) => tool(name, { input }))), text('Still here')]])
  expect(textContent).toContain('Still here')
  expect(textContent).not.toContain('could not be shown')
})

// The pressed state must show at once, before any reply, so it is checked without waiting. Only
// the way back is waited for.
it('takes back a rating that could not be saved', async () => {
  fakeReplies({})
  draw([[text('An answer')]])
  fireEvent.click(screen.getByLabelText('Rate helpful'))
  expect(screen.queryByLabelText('Remove helpful rating')).not.toBeNull()
  await waitFor(() => screen.getByLabelText('Rate helpful'))
})

// The spread keeps one message id through all renders, so the list sees one answer that grows.
// Nothing is told while it streams, 'I will' at the first end, and just 'Done' at the second.
it('tells what the assistant has said when it is done, and after an approval only what is new', () => {
  const answer = answerOf([])
  const show = (isStreaming: boolean, ...said: string[]) => (
    <>
      <ChatMessageList
        messages={[{ ...answer, parts: answerOf(said.flatMap((words) => [tool('web_fetch'), text(words)])).parts }]}
        isStreaming={isStreaming}
      />
      <LiveRegion />
    </>
  )
  const { container, rerender } = renderSignedIn(show(true, 'I will'))
  const told = () => [...container.querySelectorAll('[aria-live] > p')].map(({ textContent }) => textContent)
  expect(told()).toEqual([])
  rerender(show(false, 'I will'))
  rerender(show(true, 'I will', 'Done'))
  rerender(show(false, 'I will', 'Done'))
  expect(told()).toEqual(['I will', 'Done'])
})
