import { act, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, onTestFinished, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { HISTORY_IMPORTS_QUERY_KEY, SYNC_POLICY_QUERY_KEY } from '../query-keys.ts'
import { fakeTextSync } from '../testing/fake-text-sync.ts'
import { later } from '../../../base/testing/later.ts'
import { chat, importRun, NOON, pastImport, verdict } from '../testing/text-records.ts'
import { ChatSyncList } from './chat-sync-list.tsx'
import { useChatSyncList } from './use-chat-sync-list.ts'
import { eligibilityRecheckInterval } from './use-conversation-eligibility.ts'
import { nextConversationOffset } from './use-eligible-conversations.ts'

function showList() {
  const onChatTurnedOn = vi.fn()
  function List() {
    return <ChatSyncList model={useChatSyncList({ enabled: true })} onChatTurnedOn={onChatTurnedOn} />
  }
  renderSignedIn(<List />)
  return onChatTurnedOn
}

const rows = () =>
  within(screen.getByRole('list', { name: 'Conversations' }))
    .getAllByRole('listitem')
    .map(({ textContent }) => textContent.replace(/\w{3}@acme.test/, ' '))
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
const switchOf = (name: string, checked: boolean) => screen.findByRole('switch', { name: `Sync texts with ${name}`, checked, hidden: true })
const FAILED = 'That change didn’t go through. Try again.'

it('says of each conversation whether it syncs, or why it cannot', async () => {
  const mac = fakeTextSync(['ann', 'bob', 'cem', 'dan', 'eve', 'fay', 'gus'])
  mac.reasons = {
    bob: 'excluded_by_owner',
    cem: 'excluded_by_owner',
    dan: 'ambiguous_contact',
    eve: 'check_failed',
    fay: 'no_eligible_contact'
  }
  mac.policy.owner_policy.exclusions = [{ subject_type: 'contact', subject_id: 'bob', ended_at: null }]
  mac.policy.synced_chats = ['bob@acme.test', 'old@acme.test'].map((handle) => ({ handle, enabled_at: NOON }))
  mac.imports = [pastImport('ann@acme.test', { acceptedCount: 0, createdAt: new Date().toISOString() })]
  showList()
  await waitFor(() =>
    expect(rows()).toEqual([
      'bob You’ve excluded this contact from iMessage sync.Off',
      // By way of a list.
      'cem You’ve excluded this contact from iMessage sync.Excluded',
      'dan This matches more than one CRM contact. Merge the duplicates to sync it.Review contactsMultiple contacts',
      'eve Couldn’t check',
      'gus Off',
      'ann Up to date · checked a few seconds agoOff',
      ' On',
      '1 conversation without a CRM contact'
    ])
  )
  await userEvent.type(screen.getByRole('searchbox'), 'fay')
  expect(rows()).toEqual(['1 conversation without a CRM contact'])
  await userEvent.type(screen.getByRole('searchbox'), 'e ')
  expect(rows()).toEqual(['No conversations match “faye”.'])
})

it('takes an excluded contact back when their chat is turned on', async () => {
  const mac = fakeTextSync(['bob'])
  mac.policy.owner_policy.exclusions = [{ subject_type: 'contact', subject_id: 'bob', ended_at: null }]
  mac.policy.synced_chats = [{ handle: 'bob@acme.test', enabled_at: NOON }]
  showList()
  await userEvent.click(await switchOf('bob', false))
  await screen.findByText(/^This contact will no longer be excluded/)
  mac.imessage.enableChat.mockRejectedValueOnce(new Error('fetch failed'))
  await press('Turn on')
  await screen.findByText(FAILED)
  expect(mac.policy.owner_policy.exclusions).toHaveLength(1)
  await press('Turn on')
  await switchOf('bob', true)
  expect(mac.policy.owner_policy.exclusions).toEqual([])
})

it('draws few of many rows, and keeps the one whose dialog is open when it moves out of view', async () => {
  const mac = fakeTextSync(Array.from({ length: 100 }, (_, index) => `buyer${index}`))
  showList()
  await userEvent.click(await switchOf('buyer0', false))
  mac.imports = [pastImport('buyer0@acme.test')]
  await act(() => queryClient.refetchQueries({ queryKey: HISTORY_IMPORTS_QUERY_KEY }))
  await screen.findByText(/^Imported ·/)
  const drawn = screen.getAllByRole('listitem', { hidden: true })
  expect(drawn.length).toBeLessThan(20)
  expect(drawn.at(-1)!.getAttribute('aria-posinset')).toBe('100')
  await press('Turn on')
  await switchOf('buyer0', true)
})

it('shows a chat that syncs as on while the policy cannot be read, and recovers by itself', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const mac = fakeTextSync()
  mac.policy.synced_chats = [{ handle: 'ann@acme.test', enabled_at: NOON }]
  mac.imessage.getSyncPolicy.mockRejectedValueOnce(new Error('fetch failed'))
  showList()
  const ann = await switchOf('ann', true)
  expect(ann.hasAttribute('disabled')).toBe(true)
  await act(() => vi.advanceTimersByTimeAsync(15_000))
  await waitFor(() => expect(ann.hasAttribute('disabled')).toBe(false))
})

it('shows an import that nobody runs any more as failed', async () => {
  const mac = fakeTextSync(['ann', 'bob'])
  mac.imports = [pastImport('ann@acme.test', { status: 'active' }), pastImport('bob@acme.test', { status: 'active' })]
  mac.imported = { status: 'idle', run: importRun({ waiting: ['bob@acme.test'] }) }
  showList()
  await waitFor(() => expect(rows()).toEqual(['ann Import failedOff', 'bob Importing…Off']))
})

it('tries a change once more when the policy has changed elsewhere, and no more than that', async () => {
  const mac = fakeTextSync()
  const onChatTurnedOn = showList()
  await userEvent.click(await switchOf('ann', false))
  await userEvent.click(screen.getByRole('radio', { name: /Include earlier/ }))
  const stale = new Error('In the channel: iMessage sync policy API request failed: enable_chat (409)')
  mac.imessage.enableChat.mockRejectedValueOnce(stale).mockRejectedValueOnce(stale)
  await press('Turn on')
  await screen.findByText(FAILED)
  expect(mac.imessage.enableChat).toHaveBeenCalledTimes(2)
  expect(onChatTurnedOn).not.toHaveBeenCalled()

  mac.policy.owner_policy.revision = 5
  await press('Turn on')
  await switchOf('ann', true)
  expect(mac.imessage.enableChat).toHaveBeenLastCalledWith('mac', 5, { kind: 'email', value: 'ann@acme.test' }, 'include_earlier')
  await waitFor(() => expect(onChatTurnedOn).toHaveBeenCalledExactlyOnceWith(chat('ann@acme.test')))

  await userEvent.click(await switchOf('bob', false))
  expect(screen.getByRole('radio', { name: /New messages only/ }).getAttribute('aria-checked')).toBe('true')
})

it.each([
  [/New messages only/, false],
  [/Include earlier/, true]
])('shows a chat as on when only the answer to %s was lost', async (mode, isStillAsking) => {
  const mac = fakeTextSync()
  const enable = mac.imessage.enableChat.getMockImplementation()!
  mac.imessage.enableChat.mockImplementationOnce(async (...request) => {
    await enable(...request)
    throw new Error('enable_chat timed out after 15s')
  })
  showList()
  await userEvent.click(await switchOf('ann', false))
  await userEvent.click(screen.getByRole('radio', { name: mode }))
  await press('Turn on')
  await switchOf('ann', true)
  await waitFor(() => expect(screen.queryByText(FAILED) !== null).toBe(isStillAsking))
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Turn on' }) !== null).toBe(isStillAsking))
  expect(mac.imessage.enableChat).toHaveBeenCalledOnce()
})

it('keeps telling of a change that failed in an outage', async () => {
  const mac = fakeTextSync()
  showList()
  await userEvent.click(await switchOf('ann', false))
  mac.imessage.enableChat.mockRejectedValue(new Error('fetch failed'))
  mac.imessage.getSyncPolicy.mockRejectedValue(new Error('fetch failed'))
  mac.reasons = { ann: 'check_failed' }
  await press('Turn on')
  await screen.findByText(FAILED)
  await waitFor(() => expect(queryClient.isFetching()).toBe(0))
  expect(mac.imessage.evaluateEligibility).toHaveBeenCalledOnce()
  expect(screen.getByRole('alertdialog').textContent).toContain(FAILED)
})

it('is not set back by a read of the policy that a change has overtaken', async () => {
  const mac = fakeTextSync()
  showList()
  await userEvent.click(await switchOf('ann', false))
  const [before, slow] = [structuredClone(mac.policy), later<typeof mac.policy>()]
  mac.imessage.getSyncPolicy.mockReturnValueOnce(slow.promise)
  const reading = queryClient.refetchQueries({ queryKey: SYNC_POLICY_QUERY_KEY })
  await press('Turn on')
  await switchOf('ann', true)
  slow.resolve(before)
  await act(() => reading)
  expect(queryClient.getQueryData([...SYNC_POLICY_QUERY_KEY, 'mac'])).toEqual(mac.policy)
})

it('lists every chat once when one has risen to the top between two pages', async () => {
  const mac = fakeTextSync()
  let order = ['ann', 'bob', 'cem']
  mac.imessage.listEligibleConversations.mockImplementation(async ({ offset = 0 } = {}) => ({
    ok: true,
    conversations: order.slice(offset, offset + 2).map((name) => chat(`${name}@acme.test`)),
    hasMore: offset === 0
  }))
  showList()
  await switchOf('bob', false)
  order = ['cem', 'ann', 'bob']
  await press('Load more')
  await waitFor(() => expect(rows()).toEqual(['cem Off', 'ann Off', 'bob Off']))
})

it('asks no further after a page that failed, and checks again only what may pass', () => {
  const first = { ok: true as const, conversations: [chat('1')], hasMore: true }
  expect(nextConversationOffset([first, first])).toBe(2)
  expect(nextConversationOffset([first, { ok: false, reason: 'initialization-error' }])).toBeUndefined()
  expect(eligibilityRecheckInterval([verdict('excluded_list_unavailable')])).toBe(false)
  expect(eligibilityRecheckInterval([verdict('eligible'), verdict('policy_stale')])).toBe(15_000)
})
