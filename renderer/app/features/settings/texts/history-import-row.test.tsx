import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { fakeTextSync } from '../../texts/testing/fake-text-sync.ts'
import { later } from '../../texts/testing/later.ts'
import { snapshot } from '../../texts/testing/text-records.ts'
import { HistoryImportRow } from './history-import-row.tsx'

vi.mock('@tanstack/react-router', async (original) => ({ ...(await original()), Link: 'a' }))

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
const selected = () => screen.getAllByRole('checkbox', { checked: true }).map((box) => box.getAttribute('aria-label'))

async function showList() {
  const view = renderSignedIn(<HistoryImportRow id="history" onActiveChange={vi.fn()} />)
  await press('Show conversations')
  await screen.findByRole('checkbox', { name: 'ann' })
  return view
}

async function importAll() {
  await press('Select all eligible')
  await press('Import 3 conversations')
}

/** Holds up the second call, until the answered function is called. */
function holdSecond<Call extends (...request: never[]) => Promise<unknown>>(mock: ReturnType<typeof vi.fn<Call>>) {
  const usual = mock.getMockImplementation()!
  const held = later()
  mock.mockImplementationOnce(usual).mockImplementationOnce(((...request) => held.promise.then(() => usual(...request))) as typeof usual)
  return () => act(async () => held.resolve())
}

it('sums up what came before a failure, and leaves the rest selected', async () => {
  const { imessage, tell } = fakeTextSync()
  imessage.startHistoryImport
    .mockImplementationOnce(async () => tell({ status: 'completed', importId: '1', accepted: 1, rejected: 0 }))
    .mockImplementationOnce(async () => tell({ status: 'failed', importId: '2', error: 'history import revoked' }))
  await showList()
  await importAll()
  await screen.findByText('Imported 1 message from 1 conversation')
  screen.getByText('Import didn’t finish. Try again. (history import revoked)')
  screen.getByRole('region', { name: 'Imported messages with ann' })
  expect(selected()).toEqual(['bob', 'cem'])
  expect(imessage.enableChat.mock.calls.map(([, , { value }, mode]) => [value, mode])).toEqual([
    ['ann@acme.test', 'include_earlier'],
    ['bob@acme.test', 'include_earlier']
  ])
})

it('does not take the end of an earlier import for the success of one that was refused', async () => {
  const { imessage, tell } = fakeTextSync()
  imessage.startHistoryImport.mockRejectedValue(new Error('fetch failed'))
  await showList()
  tell({ status: 'completed', importId: 'earlier', accepted: 9, rejected: 0 })
  await importAll()
  await screen.findByText(/Couldn’t reach Kiroa, so the import didn’t start/)
  expect(screen.queryByText('No new messages to import')).toBeNull()
})

it('starts nothing after a cancel that came while the chat was being turned on', async () => {
  const { imessage } = fakeTextSync()
  const release = holdSecond(imessage.enableChat)
  await showList()
  await importAll()
  await screen.findByText('Starting import… · conversation 2 of 3')
  await press('Cancel')
  await release()
  await screen.findByText('Imported 2 messages from 1 conversation')
  expect(imessage.startHistoryImport).toHaveBeenCalledOnce()
})

it('cancels again when the import starts after the cancel, but spares a later one of the queue', async () => {
  const { imessage, tell } = fakeTextSync()
  const ended = later()
  imessage.startHistoryImport
    .mockImplementationOnce(imessage.startHistoryImport.getMockImplementation()!)
    .mockReturnValueOnce(ended.promise)
  await showList()
  await importAll()
  await waitFor(() => expect(imessage.startHistoryImport).toHaveBeenCalledTimes(2))
  await press('Cancel')
  tell({ status: 'starting' })
  await waitFor(() => expect(imessage.cancelHistoryImport).toHaveBeenCalledTimes(2))
  tell({ status: 'cancelled', importId: '2', accepted: 0, rejected: 0 })
  ended.resolve()
  await screen.findByText('Import canceled · Imported 2 messages from 1 conversation')

  tell({ status: 'uploading', importId: 'queued', batchSequence: 1, accepted: 50, rejected: 0 })
  await screen.findByText('Importing… 50 messages so far')
  await act(async () => {})
  expect(imessage.cancelHistoryImport).toHaveBeenCalledTimes(2)
})

it('starts no further conversation once the user has left', async () => {
  const { imessage } = fakeTextSync()
  const release = holdSecond(imessage.startHistoryImport)
  const { unmount } = await showList()
  await importAll()
  await waitFor(() => expect(imessage.startHistoryImport).toHaveBeenCalledTimes(2))
  unmount()
  await release()
  expect(imessage.enableChat).toHaveBeenCalledTimes(2)
})

it.each(['now', 'offline', 'busy'])('imports the earlier messages of a chat that is turned on, or queues them (%s)', async (moment) => {
  const mac = fakeTextSync()
  if (moment === 'offline') mac.snapshot = snapshot({ status: 'offline' })
  await showList()
  await userEvent.click(screen.getByRole('switch', { name: 'Sync texts with bob' }))
  await userEvent.click(screen.getByRole('radio', { name: /Include earlier/ }))
  if (moment === 'busy') mac.tell({ status: 'starting' })
  await press('Turn on')
  const { startHistoryImport, queueHistoryImport } = mac.imessage
  await waitFor(() =>
    expect([startHistoryImport.mock.calls.length, queueHistoryImport.mock.calls.length]).toEqual(moment === 'now' ? [1, 0] : [0, 1])
  )
  expect(mac.imessage.enableChat).toHaveBeenCalledOnce()
})

it.each([
  ['permission-required', 'Full Disk Access is required before conversations can be listed. Grant it in Permissions, then refresh.'],
  ['unsupported-platform', 'iMessage import isn’t supported on this Mac.'],
  ['initialization-error', 'Couldn’t load conversations. Refresh to try again.']
] as const)('says why nothing is listed, until a refresh succeeds (%s)', async (reason, notice) => {
  fakeTextSync().imessage.listEligibleConversations.mockResolvedValueOnce({ ok: false, reason })
  renderSignedIn(<HistoryImportRow id="history" onActiveChange={vi.fn()} />)
  await press('Show conversations')
  await waitFor(() => expect(document.body.textContent).toContain(notice))
  await press('Refresh conversations')
  await screen.findByRole('checkbox', { name: 'ann' })
  expect(document.body.textContent).not.toContain(notice)
})

it('names the excluded lists that pause imports', async () => {
  const mac = fakeTextSync()
  mac.reasons = { ann: 'excluded_list_unavailable' }
  mac.lists = [
    { id: 'board', name: 'Board', processing_status: 'INACTIVE' },
    { id: 'fine', name: 'Fine' }
  ]
  mac.policy.owner_policy.exclusions = ['board', 'fine', 'gone'].map((id) => ({
    subject_type: 'contact_list',
    subject_id: id,
    ended_at: null
  }))
  await showList()
  await waitFor(() =>
    expect(screen.getByRole('status').textContent).toContain(
      'Imports are paused because one of your excluded lists can’t be checked: “Board” and a list that no longer exists.'
    )
  )
})
