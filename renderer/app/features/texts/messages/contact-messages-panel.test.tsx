/*
 * Runs the panel against a faked desktop bridge through one story: opening it, a failed and then a
 * repeated load of earlier texts, and change events. The steps build on each other, so their order
 * matters.
 */
import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it } from 'vitest'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { fakeTextSync } from '../testing/fake-text-sync.ts'
import { message } from '../testing/text-records.ts'
import { ContactMessagesPanel } from './contact-messages-panel.tsx'

/**
 * Cuts the relative time out of the run labels, which would otherwise change with the clock.
 */
const thread = () => screen.getAllByRole('listitem').map(({ textContent }) => textContent.replace(/· .* ago/, ''))

it('shows each text once, oldest first and in runs, and keeps them when earlier ones fail to come', async () => {
  const { imessage, messagesChanged } = fakeTextSync()
  // Five texts, four to be shown: the second "Well?" is dropped, while both without text stay. The
  // header therefore says 5, from a total of 6 less one duplicate.
  const messages = [message('Yes', 122, 'OUTBOUND'), message(null, 121), message(null, 121), message('Well?', 60), message('Well?', 60)]
  imessage.getContactMessages.mockImplementation(async (contactId, cursor) =>
    cursor
      ? { contactId, totalCount: 6, nextCursor: null, messages: [message('Hi', 0)] }
      : { contactId, totalCount: 6, nextCursor: 'older', messages }
  )
  renderSignedIn(<ContactMessagesPanel contactId="ann" defaultOpen={false} />)
  await userEvent.click(await screen.findByRole('button', { name: /^\+1 \(415\) 555-0100 ?5 messages · latest/ }))

  imessage.getContactMessages.mockRejectedValueOnce(new Error('offline'))
  await userEvent.click(screen.getByRole('button', { name: 'Load earlier messages' }))
  await screen.findByText('Couldn’t load more. Try again.')
  expect(thread()).toHaveLength(4)
  await userEvent.click(screen.getByRole('button', { name: 'Load earlier messages' }))
  // A step of 60 from "Hi" to "Well?" continues the run and one of 61 starts the next, which pins
  // the edge of the pause.
  await waitFor(() => expect(thread()).toEqual(['Received Hi', 'Well?', 'Received No text', 'No text', 'Sent Yes']))

  imessage.getContactMessages.mockClear()
  // News of another contact must not cause a read; null, which names nobody, must.
  await act(async () => messagesChanged.send('bob'))
  expect(imessage.getContactMessages).not.toHaveBeenCalled()
  await act(async () => messagesChanged.send(null))
  expect(imessage.getContactMessages).toHaveBeenCalled()
})
