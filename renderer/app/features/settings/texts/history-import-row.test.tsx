/*
 * Tests the row that imports earlier conversations, from choosing them to progress, failure and
 * cancelling, against a fake text sync. A test sets up the fake first, then renders, then acts as
 * the user would by role and name. Later news from the sync is sent through tell, which takes the
 * status of the current import and the state of the whole run. Checks look at the visible text, at
 * what stays selected and at which calls reached the fake.
 */
import { screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { fakeTextSync } from '../../texts/testing/fake-text-sync.ts'
import { chat, importRun, NOON, pastImport } from '../../texts/testing/text-records.ts'
import { HistoryImportRow } from './history-import-row.tsx'

// Links become plain anchors, so the row renders without a router; the rest of the module stays
// real.
vi.mock('@tanstack/react-router', async (original) => ({ ...(await original()), Link: 'a' }))

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
/**
 * getAllByRole throws when nothing matches, so this can't be used to check that nothing is
 * selected.
 */
const selected = () => screen.getAllByRole('checkbox', { checked: true }).map((box) => box.getAttribute('aria-label'))

async function showList() {
  const view = renderSignedIn(<HistoryImportRow id="history" onActiveChange={vi.fn()} />)
  await press('Show conversations')
  // The list loads after the click; waiting for one known name means that tests start with the
  // rows in place.
  await screen.findByRole('checkbox', { name: 'ann' })
  return view
}

async function importAll() {
  await press('Select all eligible')
  // The 3 is part of the button's name, so this only works while all three conversations are
  // eligible.
  await press('Import 3 conversations')
  const dialog = await screen.findByRole('alertdialog')
  // The button that opened the dialog has the same name, hence the search within the dialog.
  await userEvent.click(within(dialog).getByRole('button', { name: 'Import 3 conversations' }))
}

it('hands all that is chosen over at once, follows it, and leaves selected what has failed', async () => {
  const { imessage, tell } = fakeTextSync()
  const chatIds = ['ann', 'bob', 'cem'].map((name) => chat(`${name}@acme.test`).chatId)
  await showList()
  await importAll()
  expect(imessage.startHistoryImport.mock.calls.map(([{ chatId }]) => chatId)).toEqual(chatIds)
  // Starting an import must not also turn the chats on through a call of its own.
  expect(imessage.enableChat).not.toHaveBeenCalled()

  const [first, , last] = chatIds as [string, string, string]
  const uploading = { status: 'uploading', importId: '2', batchSequence: 1, accepted: 50, rejected: 0 } as const
  const soFar = { ended: 1, completedChatIds: [first], accepted: 1, conversations: 1 }
  // One conversation has ended and two wait, so the current one is 1 + 1 = 2 of 1 + 2 = 3.
  tell(uploading, { ...soFar, isActive: true, waiting: ['bob@acme.test', 'cem@acme.test'] })
  await screen.findByText('Importing… 50 messages so far · conversation 2 of 3')
  // The same progress without isActive is what the row has to show as paused.
  tell(uploading, { ...soFar, waiting: ['bob@acme.test', 'cem@acme.test'] })
  await screen.findByText('Paused until the connection comes back')
  // All three have ended, but only the first and the last are completed. That leaves bob as the
  // failed one, and the only one that stays selected for another try.
  tell(
    { status: 'completed', importId: '3', accepted: 0, rejected: 0 },
    { ...soFar, ended: 3, completedChatIds: [first, last], error: 'history import revoked' }
  )
  await screen.findByText('Imported 1 message from 1 conversation')
  screen.getByText('Import didn’t finish. Try again. (history import revoked)')
  screen.getByRole('region', { name: 'Imported messages with ann' })
  expect(selected()).toEqual(['bob'])
})

it('shows imports that go on from before it was opened, and cancels them', async () => {
  const mac = fakeTextSync()
  // Set before rendering, as if the run had begun earlier. Four ended and two waiting make the
  // current one number 5 of 6.
  mac.imported = { status: 'starting', run: importRun({ isActive: true, ended: 4, waiting: ['ann@acme.test', 'bob@acme.test'] }) }
  renderSignedIn(<HistoryImportRow id="history" onActiveChange={vi.fn()} />)
  await screen.findByText('Starting import… · conversation 5 of 6')
  await press('Cancel')
  expect(mac.imessage.cancelHistoryImport).toHaveBeenCalledOnce()
})

it('checks nobody again because another conversation was imported and moves down the list', async () => {
  const mac = fakeTextSync()
  await showList()
  // The finished import is put in place before tell, so it is there to be read when the news
  // arrives.
  mac.imports = [pastImport('ann@acme.test')]
  mac.tell({ status: 'starting' }, { isActive: true, waiting: ['bob@acme.test'] })
  await screen.findByText(/^Imported ·/)
  expect(screen.getAllByRole('checkbox').map((box) => box.getAttribute('aria-label'))).toEqual(['bob', 'cem', 'ann'])
  // Still the one call from opening the list: neither the import nor the new order may cause
  // another check.
  expect(mac.imessage.evaluateEligibility).toHaveBeenCalledOnce()
})

it('tells why an import was refused', async () => {
  const { imessage } = fakeTextSync()
  imessage.startHistoryImport.mockRejectedValue(new Error('fetch failed'))
  await showList()
  await importAll()
  await screen.findByText(/Couldn’t reach Kiroa, so the import didn’t start/)
  // A refused start keeps the whole selection, so the user can try again without choosing anew.
  expect(selected()).toHaveLength(3)
})

it('says whom an import turns on, those first whom the user has just declined', async () => {
  const mac = fakeTextSync()
  mac.snoozed = ['cem']
  // Ann already syncs, so the import turns nothing on for her and she must be absent from the
  // list. Of the other two, cem comes before bob because of the declined prompt, against the order
  // of the conversations.
  mac.policy.synced_chats = [{ handle: 'ann@acme.test', enabled_at: NOON }]
  await showList()
  await press('Select all eligible')
  await press('Import 3 conversations')
  const turnedOn = await screen.findByRole('list', { name: 'Turned on by the import' })
  expect([...turnedOn.children].map(({ textContent }) => textContent)).toEqual(['cem · You answered “Not now”', 'bob'])
  await press('Cancel')
  // Leaving at the confirmation must start nothing.
  expect(mac.imessage.startHistoryImport).not.toHaveBeenCalled()
})

it('queues the earlier messages of a chat that is turned on', async () => {
  const { imessage } = fakeTextSync()
  await showList()
  await userEvent.click(screen.getByRole('switch', { name: 'Sync texts with bob' }))
  await userEvent.click(screen.getByRole('radio', { name: /Include earlier/ }))
  await press('Turn on')
  // Queueing follows the click asynchronously, so the test waits for it before it checks that the
  // chat was turned on just once.
  await waitFor(() => expect(imessage.queueHistoryImport).toHaveBeenCalledOnce())
  expect(imessage.enableChat).toHaveBeenCalledOnce()
})

it.each([
  ['permission-required', 'Full Disk Access is required before conversations can be listed. Grant it in Permissions, then refresh.'],
  ['unsupported-platform', 'iMessage import isn’t supported on this Mac.'],
  ['initialization-error', 'Couldn’t load conversations. Refresh to try again.']
] as const)('says why nothing is listed, until a refresh succeeds (%s)', async (reason, notice) => {
  // Only the first listing fails; the refresh gets the fake's usual answer, which is how the list
  // can appear later in the test.
  fakeTextSync().imessage.listEligibleConversations.mockResolvedValueOnce({ ok: false, reason })
  renderSignedIn(<HistoryImportRow id="history" onActiveChange={vi.fn()} />)
  await press('Show conversations')
  // Compares the text of the whole page, so the notice is found even if elements within it split
  // the sentence.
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
  // Three lists are excluded: one is inactive, one is fine and one is not among the known lists.
  // The notice has to name the first, leave out the second and describe the third, which has no
  // name to show.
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
