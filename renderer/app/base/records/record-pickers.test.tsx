/*
 * Drives both record pickers through typing, clicks and keys, with only the bridge's fetch
 * replaced. Each test sets the records that the fake backend returns, then checks what is offered,
 * what filter was sent and what reaches `onSelect`. The backend does no filtering of its own, so a
 * narrower result has to be set by hand.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import type { ApiFetchRequest } from '#packages/openapi-client/operations/index.ts'
import { answer } from '../testing/fake-desktop-bridge.ts'
import { ContactListSearchSelect } from './contact-list-search-select.tsx'
import { CRMEntitySearchSelect } from './crm-entity-search-select.tsx'

let records: object[]
/**
 * Reads `records` on each call, so a test can assign new ones midway and the next request returns
 * them.
 */
const apiFetch = vi.fn(async (_request: ApiFetchRequest) => answer(200, { list_data: records.map((data) => ({ data })) }))
const lastFilter = () => JSON.stringify(JSON.parse(apiFetch.mock.lastCall![0].body!).filter_spec?.filter)

beforeEach(() => vi.stubGlobal('desktopBridge', { apiFetch }))
// The shared query client outlives a test, so its cache is emptied to make the next one ask again.
// Clearing the mocks resets their call counts.
afterEach(() => {
  cleanup()
  queryClient.clear()
  vi.clearAllMocks()
  vi.unstubAllGlobals()
})

it('asks for contacts once the typing pauses, and offers those that are not chosen yet', async () => {
  records = [
    { id: '1', primary_email: 'zoe@acme.test' },
    { id: '2', display_name: 'Ann Lee' },
    { id: '3' },
    { id: '4', display_name: 'Chosen' }
  ]
  const onSelect = vi.fn()
  render(<CRMEntitySearchSelect inline entityType="contact" excludeIds={['4']} onSelect={onSelect} />)
  await screen.findByText('Ann Lee')
  // Sorted by label, not in the order received: "Ann Lee", "Unnamed", then the email. The record
  // with id 4 is missing because it is excluded.
  expect(screen.getAllByRole('option').map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining('Ann Lee'),
    expect.stringContaining('Unnamed'),
    expect.stringContaining('zoe@acme.test')
  ])

  await userEvent.type(screen.getByPlaceholderText('Search contacts...'), ' Ann')
  // One request for the empty search on mounting and one for the four typed characters together.
  // The filter then holds "ann", trimmed and in lower case.
  await waitFor(() => expect(apiFetch).toHaveBeenCalledTimes(2))
  expect(lastFilter()).toContain('"path":["primary_email"]},"operator":"CONTAINS","value":"ann"')
  await userEvent.click(await screen.findByText('Ann Lee'))
  expect(onSelect).toHaveBeenCalledExactlyOnceWith('2')

  records = [{ id: '5', display_name: 'Bo Berg' }]
  // Enter follows the typing at once, while the list still belongs to the former search. It must
  // select nothing, or the user would get a record they did not search for.
  await userEvent.type(screen.getByPlaceholderText('Search contacts...'), '{Control>}a{/Control}bo{Enter}')
  expect(onSelect).toHaveBeenCalledOnce()
  await screen.findByText('Bo Berg')
  await userEvent.keyboard('{Enter}')
  expect(onSelect).toHaveBeenLastCalledWith('5')
})

it('opens as a combobox too, with a first search', async () => {
  records = [{ id: '1', display_name: 'Acme' }]
  const onSelect = vi.fn()
  render(<CRMEntitySearchSelect entityType="account" initialSearch="ac" onSelect={onSelect} />)
  await userEvent.click(await screen.findByText('Acme'))
  expect(onSelect).toHaveBeenCalledExactlyOnceWith('1')
  expect(lastFilter()).toContain('"value":"ac"')
})

// The second row has a list without a name, which is dropped and so counts as none. In the third,
// `undefined` stands for a failed request.
it.each([
  {
    lists: [{ id: '1', name: 'Old', processing_status: 'INACTIVE' }],
    says: 'Your contact lists are all inactive. Inactive lists can’t be excluded.'
  },
  { lists: [{ id: '2' }], says: 'No contact lists yet' },
  { lists: undefined, says: "Couldn't load lists. Close and try again." }
])('says why there is no contact list to choose: $says', async ({ lists, says }) => {
  if (lists) records = lists
  else apiFetch.mockResolvedValueOnce(answer(500, {}))
  // Retries are off because the query library's default ones, with growing pauses, would put the
  // error off for longer than `findByText` waits. A new client for each row keeps answers from
  // carrying over.
  render(
    <QueryClientProvider client={new QueryClient({ defaultOptions: { queries: { retry: false } } })}>
      <ContactListSearchSelect onSelect={() => {}} />
    </QueryClientProvider>
  )
  expect(await screen.findByText(says)).toBeDefined()
})
