/*
 * Runs the toasts, alone and beside the cards, against a fake bridge whose alert and
 * promptsChanged channels the tests send on by hand. The order of sends is what is tested: an
 * alert may come before the gate is settled, before the pending list knows of it, or while a card
 * is already in view.
 */
import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { fakeTextSync, setTextSyncFlag } from '../testing/fake-text-sync.ts'
import { prompt } from '../testing/text-records.ts'
import { SyncChatPromptCards } from './sync-chat-prompt-cards.tsx'
import { SyncChatPromptToasts } from './sync-chat-prompt-toasts.tsx'

it('holds alerts until the text sync is known to show, and takes back those that were answered elsewhere', async () => {
  const { alert, promptsChanged } = fakeTextSync()
  setTextSyncFlag(undefined)
  renderSignedIn(<SyncChatPromptToasts />)
  // Two alerts for bob must end as one toast, since findByText throws when it finds his title
  // twice.
  act(() => ['ann', 'bob', 'bob'].forEach((name) => alert.send(prompt(name))))
  // The flag is still undefined, so this takes ann out of the held queue before there is a toast
  // for her. The empty list sent further down takes back a toast that is already showing.
  act(() => promptsChanged.send([prompt('bob')]))
  setTextSyncFlag(true)
  await screen.findByText('Sync texts with bob?')
  expect(screen.queryByText('Sync texts with ann?')).toBeNull()
  act(() => promptsChanged.send([]))
  await waitFor(() => expect(screen.queryByText('Sync texts with bob?')).toBeNull())
})

it('answers for new messages only, under the handle that is asked about now, and tells a failure', async () => {
  const { alert, imessage } = fakeTextSync()
  // The pending list has this number for cem, while the alert below is built without it. The
  // expected call carries the number, which shows that the reply looked the contact up again.
  imessage.listPendingPrompts.mockResolvedValue([prompt('cem', '+14155550100')])
  imessage.answerPrompt.mockRejectedValue(new Error('offline'))
  renderSignedIn(<SyncChatPromptToasts />)
  act(() => alert.send(prompt('cem')))
  await userEvent.click(await screen.findByRole('button', { name: 'Sync' }))
  await screen.findByText('Couldn’t save your answer. Try again in Settings > iMessage.')
  expect(imessage.answerPrompt).toHaveBeenCalledExactlyOnceWith({ handle: '+14155550100', answer: 'sync', historyMode: 'new_only' })
})

it('asks once, by the card, where that is in sight, and again after a later text', async () => {
  const { alert, promptsChanged } = fakeTextSync()
  /** Everything is in sight. */
  class Watcher {
    readonly observe: () => void
    constructor(tell: (entries: object[]) => void) {
      // Reports once for each observe and never by itself later, so a second toast can only be
      // closed by a card that observes anew.
      this.observe = () => tell([{ isIntersecting: true }])
    }
    disconnect = () => {}
  }
  vi.stubGlobal('IntersectionObserver', Watcher)
  renderSignedIn(
    <>
      <SyncChatPromptToasts />
      <SyncChatPromptCards />
    </>
  )
  // Card and toast carry the same title, so the toast is told apart by its close button.
  const toast = () => screen.queryByRole('button', { name: 'Close toast' })
  // The second round changes nothing but the date. The card from the first round is still there,
  // and it closes the new toast only because its effect depends on lastNotifiedAt.
  for (const lastNotifiedAt of ['2031-05-07', '2031-05-08']) {
    const news = { ...prompt('ann'), lastNotifiedAt }
    act(() => alert.send(news))
    await waitFor(() => expect(toast()).not.toBeNull())
    act(() => promptsChanged.send([news]))
    await waitFor(() => expect(toast()).toBeNull())
    screen.getByRole('region', { name: 'Sync texts with ann?' })
  }
})
