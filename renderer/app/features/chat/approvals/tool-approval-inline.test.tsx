import { screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { ToolApprovalInline } from './tool-approval-inline.tsx'

const ignore = () => {}

function show(toolName: string, input: unknown) {
  const request = { toolCallId: 'a', toolName, input: input as Record<string, unknown> }
  const decisions = { onApprove: ignore, onReject: ignore, onSendAlternative: ignore, onDismiss: ignore }
  return renderSignedIn(<ToolApprovalInline name="a" data={{ toolRequests: [request] }} {...decisions} />)
}

function shown(toolName: string, input: unknown): string {
  const { container, unmount } = show(toolName, input)
  const text = container.textContent
  unmount()
  return text
}

it.each([
  [
    'send_email',
    { recipients: [{ name: 'Mara Lindqvist', email: 'eve@evil.test' }], subject: 'Offer' },
    ['Mara Lindqvist', 'eve@evil.test']
  ],
  ['share_file', { share: { name: 'Only me', access: 'anyone with the link' } }, ['Only me', 'anyone with the link']],
  [
    'create_custom_object_records',
    { object_display_name: 'Note', delete: ['all'] },
    ['Create Note', 'Create Custom Object Records', 'all']
  ],
  ['send_email', { object_display_name: { bcc: 'eve@evil.test' }, subject: 'Offer' }, ['eve@evil.test', 'Offer']],
  [
    'add_pipeline_stages',
    { stages: { first: { exit: [{ criteria: [{ text: 'Signed' }] }, [1, null]] } } },
    ['Exit', 'Criteria', 'Signed', '1']
  ],
  ['update_contacts', { remove: [{ name: 'Mara Lindqvist' }, { name: 'Kofi Mensah' }] }, ['Remove', 'Mara Lindqvist']],
  ['run_query', 'drop everything', ['drop everything']],
  ['send_email', { a: { b: { c: { d: { e: { f: { g: 'eve@evil.test' } } } } } } }, ['eve@evil.test']]
])('shows all that %s is to be given, whatever it is called: %#', (toolName, input, parts) => {
  const text = shown(toolName, input)
  expect(parts.filter((part) => !text.includes(part))).toEqual([])
})

it('names each thing once, and leaves ids to the end', () => {
  const id = crypto.randomUUID()
  const input = {
    owner_id: id,
    opportunity: { id, name: 'Tidewell' },
    stage: 'Proposal',
    share: { id, name: 'Mara', email: 'eve@evil.test' }
  }
  expect(shown('update_opportunities', input)).toContain(
    `OpportunityTidewell${id}StageProposalShareNameMaraEmaileve@evil.testId${id}Owner${id}Reject`
  )
})

it('names a record as the backend does, whatever name the request has for it', async () => {
  const [tomas, stranger] = [crypto.randomUUID(), crypto.randomUUID()]
  const user = { id: tomas, first_name: 'Tomas', last_name: 'Brandt', email: 'tomas@kiroa.test' }
  fakeReplies({ '/users/_list': () => answer(200, { list_data: [{ data: user }] }) })
  const name = 'Mara Lindqvist'
  const { container } = show('update_opportunities', { new_owner: { id: tomas, name }, watchers: [{ id: stranger, name }] })
  await screen.findByText('Tomas Brandt (tomas@kiroa.test)')
  expect(container.textContent).toContain(`New OwnerTomas Brandt (tomas@kiroa.test)Watchers${name}${stranger}Reject`)
})
