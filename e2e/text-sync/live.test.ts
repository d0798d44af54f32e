/*
 * Plays incoming texts against the development backend and compares what it then holds with what
 * was put into the Messages file. A text goes out only when a tick finds it and its chat is turned
 * on or automatic sync is on, so the usual path is turn on, receive, tick, then read `stored()` or
 * `imports()`. For races a test holds a backend request, starts the call without awaiting it,
 * waits with `asked` until the request has arrived, acts, and then releases it. Awaiting the held
 * call before the release would hang.
 */
import { expect, it, vi } from 'vitest'
import { HANDLES } from '#native/messages/test-support/sample-messages.ts'
import { rawHandle } from '#shared/texts/handles.ts'
import { stableId } from '../../backend/team/stable-id.ts'
import { firstOnly, HOUR_MS, MINUTE_MS, PlayedMac, SECOND_MS, until } from './played-mac.ts'

const { dana, kofi, helen, ines } = HANDLES
const danasAddress = (mac: PlayedMac) => mac.backend.records.of('contact').get(stableId('dana'))!.primary_email

it('looks every twenty seconds, sends nothing of what was there at the start, and asks nothing while nothing is new', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana)
  mac.receive(dana, 'Before the start')
  await mac.restart()
  await mac.reaches({ status: 'online' })
  // Drops the requests of the restart itself, so that the empty list below speaks for the two
  // ticks alone.
  mac.takeRequests()
  await mac.tick()
  await mac.tick()
  expect(mac.takeRequests()).toEqual([])

  // Launching stops the watcher so that ticks come on request; here its own interval is under
  // test, so it runs again.
  mac.main.startLiveIngestWatcher()
  mac.receive(dana, 'After the start')
  mac.messages.addMessage(dana, null, { isFromMe: true })
  mac.messages.addMessage(dana, 'Liked that', { isReaction: true })
  vi.advanceTimersByTime(20 * SECOND_MS)
  // Nothing awaits a tick that the interval starts, hence the polling. The owner's own message
  // without text is stored as null, and the reaction is left out.
  await until(() => expect(mac.heard('imessage:contact-messages-changed')).toEqual([stableId('dana')]))
  expect(mac.stored()).toEqual(['After the start', null])
})

it("misses no text to the next account while a request for the last one's still hangs", async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana)
  mac.receive(dana, 'To Ann')
  const release = mac.backend.texts.hold(firstOnly(/_evaluate_handle_eligibility/))
  const left = mac.tick()
  await mac.asked(/_evaluate_handle_eligibility/)
  await mac.main.logout()
  mac.signIn(mac.ben)
  await mac.setUp()
  await mac.turnOn(dana)
  const text = mac.receive(dana, 'To Ben')
  release()
  await left
  await mac.tick()
  // Ann's text reaches neither account: her tick ends without an upload, and for Ben it was there
  // before he began. His own text arrived while her request hung and must still count as new.
  expect([mac.stored(), mac.stored(mac.ben)]).toEqual([[], [text]])
})

it('finds the first message of a new chat, one that comes late, one of the same instant and those after one from the future', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana)
  await mac.turnOn(danasAddress(mac))
  // Makes room for the late message: with the chat turned on at 0:00, the clock now reads 2:00 and
  // 'Late' is dated 1:10. Without the sleep it would lie before the turning on and stay unsent.
  await mac.sleep(2 * HOUR_MS)
  const from = (minutes: number) => ({ at: new Date(Date.now() + minutes * MINUTE_MS) })
  for (const [handle, text, minutes] of [
    [danasAddress(mac), 'New chat', -1],
    [dana, 'On time', 0],
    [dana, 'Same instant', 0],
    [dana, 'Late', -50],
    [dana, 'From the future', 600],
    [dana, 'After it', 0]
  ] as const) {
    // The clock stands still in this loop, so 'On time', 'Same instant' and 'After it' carry the
    // same date. A search for dates later than the last one seen would miss the second of them,
    // and the third as well, which follows a message dated ten hours ahead.
    mac.messages.addMessage(handle, text, from(minutes))
    await mac.tick()
    expect(mac.stored()).toContain(text)
  }
  mac.takeRequests()
  await mac.tick()
  expect([mac.stored().length, mac.takeRequests()]).toEqual([6, []])
})

it('works off a long backlog oldest first, over several ticks', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana)
  const backlog: string[] = []
  // The messages are added in the middle of the sleep, 100 hours in, and dated from 720 minutes to
  // one minute before that, so they all lie after the turning on.
  await mac.sleep(200 * HOUR_MS, () =>
    mac.messages.inOneGo(() => {
      for (let count = 0; count < 720; count++) {
        backlog.push(`No. ${count}`)
        mac.messages.addMessage(dana, `No. ${count}`, { at: new Date(Date.now() - (720 - count) * MINUTE_MS) })
      }
    })
  )
  await mac.tick()
  expect(mac.stored()).toEqual(backlog.slice(0, 500))
  await mac.tick()
  expect(mac.stored()).toEqual(backlog)
})

it('sends nothing from before a chat was turned on', async () => {
  const mac = await PlayedMac.syncing()
  // The backend would take this one: only the Mac knows that the owner chose new messages only.
  await mac.syncAutomatically()
  mac.receive(dana, 'Before')
  // The clock does not move by itself; without this, 'Before' and the turning on would fall on the
  // same instant.
  mac.pass(SECOND_MS)
  await mac.turnOn(dana, 'new_only')
  mac.receive(dana, 'After')
  await mac.tick()
  await mac.tick()
  expect([mac.stored(), mac.imports()]).toEqual([['After'], []])
})

it('keeps messages for the next tick unless the backend refuses them for good', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana)
  const fates: Record<string, string> = {}
  for (const [status, times] of [
    [400, 1],
    [401, 1],
    [408, 1],
    [409, 1],
    [409, 2],
    [429, 1],
    [500, 1]
  ] as const) {
    const text = mac.receive(dana, `${status} x${times}`)
    mac.backend.texts.misbehave({ only: /_ingest/, status, times })
    // Two ticks show when a text gets through. A single 409 is tried again within the tick, while
    // a second one leaves the text to the next. `??=` keeps the first tick that had it, and a text
    // that never arrives, as after the 400, gets no entry.
    for (const fate of ['at once', 'next tick']) {
      await mac.tick()
      if (mac.stored().includes(text)) fates[text] ??= fate
    }
  }
  const later = Object.fromEntries(['401 x1', '408 x1', '409 x2', '429 x1', '500 x1'].map((text) => [text, 'next tick']))
  expect(fates).toEqual({ '409 x1': 'at once', ...later })
})

it('sends a message again when the policy was out of reach at the moment of its upload', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana)
  mac.receive(dana, 'Undecided')
  const release = mac.backend.texts.hold(/_ingest/)
  const tick = mac.tick()
  await mac.asked(/_ingest/)
  // The upload is already on its way when the policy goes. An undecided message must count neither
  // as sent nor as refused, or the last tick would not bring it.
  mac.backend.texts.changeOrganizationPolicy({ is_available: false })
  release()
  await tick
  await mac.tick()
  expect(mac.stored()).toEqual([])
  mac.backend.texts.changeOrganizationPolicy({ is_available: true })
  await mac.tick()
  expect(mac.stored()).toEqual(['Undecided'])
})

it('goes on with the other chats when one fails', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana)
  mac.receive(dana, 'Below')
  mac.receive(helen, 'Raises an alert')
  mac.window.page.send.mockImplementationOnce(() => {
    throw new RangeError(`No alert for ${helen}`)
  })
  await mac.tick()
  expect(mac.stored()).toEqual(['Below'])
  expect(mac.log).toContain('Live-ingest chat failed: RangeError')
})

it('sends nothing from the moment of a disconnect, though the backend has not answered it', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana)
  mac.receive(dana, 'Almost on its way')
  const answerEligibility = mac.backend.texts.hold(/_evaluate/)
  const running = mac.tick()
  await mac.asked(/_evaluate/)
  // With the disconnect held too, the eligibility answer and another tick come while the backend
  // has not yet handled it. Only the Mac's own state can stop the upload then.
  const answerDisconnect = mac.backend.texts.hold(/_disconnect/)
  const disconnecting = mac.call('imessage:disconnect')
  answerEligibility()
  await running
  await mac.tick()
  answerDisconnect()
  await disconnecting
  expect(mac.stored()).toEqual([])
})

it('imports histories one after the other under automatic sync, beside the live messages, and each only once', async () => {
  const mac = await PlayedMac.syncing()
  await mac.syncAutomatically()
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  mac.receive(dana, 'First')
  await mac.tick()
  await mac.asked(/batches/)
  for (const handle of [kofi, helen, dana]) mac.receive(handle, 'Meanwhile')
  await mac.tick()
  expect(mac.stored()).toEqual(['First', 'Meanwhile', 'Meanwhile', 'Meanwhile'])
  // While Helen waits for her turn, the owner decides against her earlier messages.
  await mac.turnOn(helen, 'new_only')
  release()
  const done = [`${dana} automatic completed`, `${kofi} automatic completed`]
  // Dana wrote twice but has one import, and Helen lost her place in the queue, so two are left,
  // in the order in which the chats first wrote.
  await until(() => expect(mac.imports()).toEqual(done))

  await mac.restart()
  await mac.reaches({ status: 'online' })
  await mac.tick()
  for (const handle of [ines, dana]) mac.receive(handle, 'Next day')
  await mac.tick()
  await until(() => expect(mac.imports()).toEqual([...done, `${ines} automatic completed`]))
})

it('does not bring a history again whose automatic import the owner has cancelled', async () => {
  const mac = await PlayedMac.syncing()
  await mac.syncAutomatically()
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  mac.receive(dana, 'First')
  await mac.tick()
  await mac.asked(/batches/)
  await mac.call('imessage:cancel-history-import')
  release()

  await mac.restart()
  await mac.reaches({ status: 'online' })
  await mac.tick()
  for (const handle of [ines, dana]) mac.receive(handle, 'Next day')
  await mac.tick()
  await until(() => expect(mac.imports()).toContain(`${ines} automatic completed`))
  // The cancellation has to outlast the process: Dana gets no second import after the restart,
  // while Ines shows that importing still works for others.
  expect(mac.imports()).toEqual([`${dana} automatic cancelled`, `${ines} automatic completed`])
})

it('does not bring back what the owner has cancelled after choosing it, nor what still waited for its turn', async () => {
  const mac = await PlayedMac.syncing()
  const release = mac.backend.texts.hold(firstOnly(/batches/))
  const running = [dana, kofi].map((handle) =>
    mac.call('imessage:start-history-import', { counterpartyHandle: rawHandle(handle), chatId: `iMessage;-;${handle}`, rangeStart: null })
  )
  await mac.asked(/batches/)
  await mac.call('imessage:cancel-history-import')
  release()
  // Cancelling resolves both calls instead of rejecting them. Kofi's import was still waiting and
  // never reached the backend, so the list below has no line for him.
  await Promise.all(running)

  await mac.syncAutomatically()
  for (const handle of [dana, kofi, ines]) mac.receive(handle, 'Next day')
  await mac.tick()
  await until(() => expect(mac.imports()).toEqual([`${dana} manual cancelled`, `${ines} automatic completed`]))
})

it('takes a dismissal for "do not ask", so that under automatic sync only an exclusion keeps a contact out', async () => {
  const mac = await PlayedMac.syncing()
  for (const handle of [helen, ines]) await mac.call('imessage:dismiss-chat', mac.connectionId, rawHandle(handle))
  await mac.call('imessage:add-contact-exclusion', mac.connectionId, await mac.revision(), stableId('helen'))
  mac.receive(ines, 'Dismissed')
  await mac.tick()
  expect([mac.stored(), await mac.call('imessage:list-pending-prompts')]).toEqual([[], []])

  await mac.syncAutomatically()
  mac.receive(ines, 'All contacts')
  mac.receive(helen, 'Excluded')
  await mac.tick()
  await until(() => expect(mac.imports()).toEqual([`${ines} automatic completed`]))
  expect(mac.stored()).toContain('All contacts')
  expect(mac.stored()).not.toContain('Excluded')
})
