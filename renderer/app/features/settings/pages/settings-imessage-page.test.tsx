/*
 * Plays the text sync page against a fake Mac side whose snapshot, policy and mocks are changed
 * while the page is up. A test sets up the fake before it renders, then lets the page notice a
 * change through a refetch, an event or a save, and reads the screen. The page's queries live in
 * the shared queryClient, so a test can refetch or fill them from outside.
 */
import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { PENDING_PROMPTS_QUERY_KEY } from '../../texts/query-keys.ts'
import { markImessageSetupResume } from '../../texts/setup-markers.ts'
import { fakeTextSync, setTextSyncFlag } from '../../texts/testing/fake-text-sync.ts'
import { NOON, prompt, snapshot } from '../../texts/testing/text-records.ts'
import { SettingsImessagePage } from './settings-imessage-page.tsx'

// Replaces Navigate and keeps the rest of the router's exports. A redirect becomes plain text that
// a test can read.
vi.mock('@tanstack/react-router', async (original) => ({ ...(await original()), Navigate: ({ to }: { to: string }) => `Off to ${to}` }))

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
/**
 * Looks for the checked state too, so awaiting autoSync(true) waits until the change is on screen.
 */
const autoSync = (checked: boolean) => screen.findByRole('switch', { name: 'Sync all CRM contacts automatically', checked })

it('stays while the flags are loaded anew, and leaves when the text sync is switched off', async () => {
  fakeTextSync()
  renderSignedIn(<SettingsImessagePage />)
  await screen.findByText('Connected on this Mac')
  // An undefined flag stands for flags still loading. The check after it does not wait, so it
  // throws if the page has given way even for a moment.
  setTextSyncFlag(undefined)
  screen.getByText('Connected on this Mac')
  setTextSyncFlag(false)
  expect(document.body.textContent).toBe('Off to /settings/general')
})

it('keeps its controls through an outage, and stays disconnected even if the setup was resumed', async () => {
  const mac = fakeTextSync()
  mac.snapshot = snapshot({ status: 'not_connected' })
  // Has to come before the render, where the page consumes the marker. The checklist then connects
  // by itself, which is why no press on Connect comes first.
  markImessageSetupResume()
  renderSignedIn(<SettingsImessagePage />)
  await screen.findByText('Connected on this Mac')
  // The page learns of the outage through the refetch. As it was connected before, it keeps its
  // controls, and with them the Disconnect button.
  mac.snapshot = snapshot({ status: 'offline' })
  await act(() => queryClient.refetchQueries({ type: 'active' }))
  await screen.findByText('Not connected')

  // The first press opens the confirming dialog, the second one answers it.
  await press('Disconnect')
  await press('Disconnect')
  await screen.findByRole('button', { name: 'Connect' })
  // Lets pending effects and promises run, so that an unwanted second connect would be counted
  // below. The one call expected is that of the resumed setup.
  await act(async () => {})
  expect(mac.imessage.connect).toHaveBeenCalledOnce()
  // The consent stands, so no choice of chats comes between that button and the sync.
  screen.getByText('Any texts you chose to sync before start syncing again once this Mac connects.')
})

it('says before a disconnect that it ends an import, also one that is paused', async () => {
  const mac = fakeTextSync()
  renderSignedIn(<SettingsImessagePage />)
  await screen.findByText('Connected on this Mac')
  // The import is not active but still has an address waiting, and that is enough for the warning.
  mac.tell({ status: 'starting' }, { isActive: false, waiting: ['ann@acme.test'] })
  await press('Disconnect')
  expect((await screen.findByRole('alertdialog')).textContent).toContain('An import of selected conversations ends')
})

it('does not call a change failed of which only the answer was lost', async () => {
  const { imessage } = fakeTextSync()
  const apply = imessage.setAutoSync.getMockImplementation()!
  // The change takes effect on the fake before the error is thrown. The page therefore has to go
  // by the state it finds afterwards, not by the error.
  imessage.setAutoSync.mockImplementationOnce(async (...request) => {
    await apply(...request)
    throw new Error('set_auto_sync timed out after 15s')
  })
  renderSignedIn(<SettingsImessagePage />)
  await userEvent.click(await autoSync(false))
  await press('Turn on automatic sync')
  const toggle = await autoSync(true)
  // Once the switch is enabled again the change has settled; a missing alert would prove nothing
  // earlier.
  await waitFor(() => expect(toggle.hasAttribute('disabled')).toBe(false))
  expect(screen.queryByRole('alert')).toBeNull()
})

it('shows a policy that has changed elsewhere before the user tries again', async () => {
  const mac = fakeTextSync()
  renderSignedIn(<SettingsImessagePage />)
  await userEvent.click(await autoSync(false))
  await userEvent.keyboard('{Escape}')
  expect(mac.imessage.setAutoSync).not.toHaveBeenCalled()

  // Moves the policy on while the page still holds the one it loaded. The next save is refused,
  // and the page then has to show the new exclusions.
  mac.policy.owner_policy.revision = 2
  mac.policy.owner_policy.exclusions = [
    { subject_type: 'contact', subject_id: 'ann', ended_at: null },
    { subject_type: 'contact', subject_id: 'bob', ended_at: NOON },
    { subject_type: 'contact_list', subject_id: 'gone', ended_at: null }
  ]
  await userEvent.click(await autoSync(false))
  await press('Turn on automatic sync')
  await screen.findByText('That change didn’t go through. Try again.')
  expect(mac.imessage.setAutoSync).toHaveBeenCalledOnce()
  // Exclusions keep single chats out as well, so they are there to be taken back.
  await screen.findByText('Excluded contacts and lists')

  await userEvent.click(await autoSync(false))
  await press('Turn on automatic sync')
  await screen.findByText('ann')
  await screen.findByText('Unknown list')
  // The exclusion of bob has an end date and is not listed. No list matches 'gone', so it appears
  // as unknown. textContent joins the parts of a row without spaces.
  expect(screen.getAllByRole('listitem').map(({ textContent }) => textContent)).toEqual([
    'annContact',
    'Unknown listList no longer exists, so imports are paused.Not foundList'
  ])
  // Turning the sync off takes effect without a confirming press.
  await userEvent.click(await autoSync(true))
  await autoSync(false)
})

it('leads to the section that was searched for, also when the page has stood for a while by then', async () => {
  const mac = fakeTextSync()
  mac.policy.owner_policy.auto_sync_enabled = true
  const scrollIntoView = vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(() => {})
  // The address holds the route and, behind a second #, the id of the section to show.
  history.pushState({}, '', '#/settings/imessage#imessageExclusions')
  renderSignedIn(<SettingsImessagePage />)
  const heading = await screen.findByRole('heading', { name: 'Excluded contacts and lists' })
  // contexts holds the element of each call, so this proves a single scroll, to the section around
  // the heading.
  expect(scrollIntoView.mock.contexts).toEqual([heading.closest('section')])
  history.replaceState({}, '', '#')
})

it('keeps its settings in place when a contact texts, and asks below them', async () => {
  const mac = fakeTextSync()
  mac.imessage.listPendingPrompts.mockResolvedValue([prompt('ann')])
  // With ann's prompt in the cache before the render, its card is there from the start and stands
  // above the settings. The one for bob arrives later and goes below, so the settings do not
  // shift.
  queryClient.setQueryData(PENDING_PROMPTS_QUERY_KEY, [prompt('ann')])
  renderSignedIn(<SettingsImessagePage />)
  const settings = await screen.findByText('Connected on this Mac')
  await screen.findByText('Sync texts with ann?')
  act(() => mac.promptsChanged.send([prompt('ann'), prompt('bob')]))
  await screen.findByText('Sync texts with bob?')
  // The result is a bit mask; the FOLLOWING bit is set when the card comes after the settings text
  // in the document.
  const isBelow = (name: string) =>
    Boolean(settings.compareDocumentPosition(screen.getByText(`Sync texts with ${name}?`)) & Node.DOCUMENT_POSITION_FOLLOWING)
  expect([isBelow('ann'), isBelow('bob')]).toEqual([false, true])
})
