/*
 * Drives the checklist on a rendered, signed-in page with a fake Mac behind the bridge, and judges
 * progress by the list items marked as the current step. Each test shapes the fake's snapshot and
 * mocks before it renders, because the page reads them once it mounts. Replies given with a "Once"
 * mock fail or hang a single time, after which the fake's own implementation answers, so one test
 * can walk through a failure and its retry.
 */
import { screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { clearImessageRendererState } from '../clear-imessage-renderer-state.ts'
import { CONNECTION_STATUS_QUERY_KEY } from '../query-keys.ts'
import { fakeTextSync } from '../testing/fake-text-sync.ts'
import { later } from '../../../base/testing/later.ts'
import { NOON, snapshot } from '../testing/text-records.ts'
import { ImessageSetupChecklist } from './imessage-setup-checklist.tsx'

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
/**
 * A step that is not done starts with its number, so the first character of its text is enough.
 * The result is an array because access and restart can both be current, which gives ['1', '2'].
 * With no current step, getAllByRole throws, and a waitFor around it tries again.
 */
const currentSteps = () => screen.getAllByRole('listitem', { current: 'step' }).map(({ textContent }) => textContent[0])

it('looks at Messages only once it is asked to, and a sign-out takes that back', async () => {
  const mac = fakeTextSync()
  mac.snapshot = snapshot({ status: 'not_connected' })
  // Replaces the fake's own connect, which would put a connected snapshot in place and carry the
  // list past the access step.
  mac.imessage.connect.mockResolvedValue(snapshot({ status: 'error' }))
  mac.imessage.getPhotonReadiness.mockResolvedValue({ state: 'permission-required', checkedAt: NOON })
  const { unmount } = renderSignedIn(<ImessageSetupChecklist variant="page" />)
  await screen.findByRole('button', { name: 'Start setup' })
  // The readiness query is enabled by consent, and consent comes with the first click on connect
  // or from an earlier stored intent. Neither exists yet.
  expect(mac.imessage.getPhotonReadiness).not.toHaveBeenCalled()
  await press('Start setup')
  await screen.findByRole('button', { name: 'Open System Settings' })
  expect(currentSteps()).toEqual(['1'])

  // The page goes first, since mounted queries would still be observing the cache that is about to
  // be emptied.
  unmount()
  clearImessageRendererState(queryClient, localStorage)
  expect([localStorage.length, queryClient.getQueryCache().getAll()]).toEqual([0, []])
})

it('connects once by itself after a restart, and says so if access is still missing', async () => {
  const mac = fakeTextSync()
  mac.snapshot = snapshot({ status: 'not_connected' })
  // Connecting changes nothing here: it hands back the same snapshot, as on a Mac where access was
  // not given before the restart.
  mac.imessage.connect.mockResolvedValue(mac.snapshot)
  mac.imessage.getPhotonReadiness.mockResolvedValue({ state: 'permission-required', checkedAt: NOON })
  renderSignedIn(<ImessageSetupChecklist variant="page" autoConnect />)
  await screen.findByText(/Kiroa still can’t read Messages/)
  // A resumed setup opens the restart step along with access, though nobody has opened the system
  // settings on this page.
  expect(currentSteps()).toEqual(['1', '2'])
  expect(mac.imessage.connect).toHaveBeenCalledOnce()
})

it('tells of a retry that the main process refuses, and is not set back by a poll that left before the next', async () => {
  const mac = fakeTextSync()
  // The connection is online but its device key is not verified, so the button shown retries the
  // verification and not the whole connect.
  const unverified = snapshot({ deviceKeyVerifiedAt: null, deviceVerificationFailed: true, deviceVerificationFailure: 'network' })
  mac.snapshot = unverified
  mac.imessage.verifyDevice.mockRejectedValueOnce(new Error('No active iMessage connection lease'))
  renderSignedIn(<ImessageSetupChecklist variant="page" />)
  await screen.findByRole('button', { name: 'Try again' })
  // Holds back the answer to the status request that follows the failed retry. The first request
  // was answered at mount, and this one stays open until the test resolves it.
  const slowPoll = later<typeof unverified>()
  mac.imessage.getConnectionStatus.mockReturnValueOnce(slowPoll.promise)
  await press('Try again')
  expect((await screen.findByRole('alert')).textContent).toBe('Couldn’t connect iMessage. Try again.')
  // One call at mount and one after the failure, which shows that the slow poll has left before
  // the second retry begins.
  expect(mac.imessage.getConnectionStatus).toHaveBeenCalledTimes(2)

  await press('Try again')
  await waitFor(() => expect(currentSteps()).toEqual(['5']))
  // The old answer arrives after the retry has succeeded. Waiting until nothing is being fetched
  // gives it time to do harm, and the cache must still hold the verified snapshot.
  slowPoll.resolve(unverified)
  await waitFor(() => expect(queryClient.isFetching()).toBe(0))
  expect(queryClient.getQueryData(CONNECTION_STATUS_QUERY_KEY)).toEqual(snapshot())
  expect(mac.imessage.connect).not.toHaveBeenCalled()
})

it('offers to queue earlier messages again without touching the chat, and starts the sync', async () => {
  const mac = fakeTextSync()
  // The Mac is connected with sync turned off, which puts the list at step 4.
  mac.snapshot = snapshot({ syncEnabled: false })
  mac.imessage.queueHistoryImport.mockRejectedValueOnce(new Error('disk full'))
  mac.imessage.startSync.mockRejectedValueOnce(new Error('offline'))
  renderSignedIn(<ImessageSetupChecklist variant="page" />)
  await userEvent.click(await screen.findByRole('switch', { name: 'Sync texts with ann' }))
  await userEvent.click(screen.getByRole('radio', { name: /Include earlier/ }))
  await press('Turn on')
  await screen.findByText('The import didn’t start. Try again.')
  await press('Try again')
  const request = { handle: { kind: 'email', value: 'ann@acme.test' }, syncHandle: 'ann@acme.test', chatId: 'iMessage;-;ann@acme.test' }
  // The same request goes out twice, once for the failure and once for the retry, while the chat
  // is turned on a single time. The retry must repeat the import alone.
  expect(mac.imessage.queueHistoryImport.mock.calls).toEqual([[request], [request]])
  expect(mac.imessage.enableChat).toHaveBeenCalledOnce()

  await press('Start syncing')
  expect((await screen.findByRole('alert')).textContent).toBe('Couldn’t start syncing. Try again.')
  await press('Skip')
  await waitFor(() => expect(currentSteps()).toEqual(['5']))
})

it('offers no steps on a Mac that cannot sync', async () => {
  const mac = fakeTextSync()
  mac.snapshot = snapshot({ status: 'not_connected' })
  mac.imessage.connect.mockResolvedValue(snapshot({ status: 'error' }))
  mac.imessage.getPhotonReadiness.mockResolvedValue({ state: 'unsupported-platform', checkedAt: mac.snapshot.checkedAt })
  renderSignedIn(<ImessageSetupChecklist variant="page" />)
  await press('Start setup')
  await screen.findByText('iMessage sync isn’t supported on this Mac.')
  // An unsupported Mac gets the message in place of the list, so not even a finished or upcoming
  // step may be left.
  expect(screen.queryByRole('list')).toBeNull()
})
