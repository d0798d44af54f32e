/*
 * Follows the question whether to sync a contact's texts, from the text that raises it to the
 * answer or decision that ends it. A text from a contact whose chat is not on adds a pending
 * prompt at the next tick, and an alert goes to the window if it is focused, or else becomes a
 * notice. Prompts and alerts have separate rules: a prompt can be pending without an alert, so the
 * tests compare the two lists on their own.
 */
import { expect, it } from 'vitest'
import { HANDLES } from '#native/messages/test-support/sample-messages.ts'
import { rawHandle } from '#shared/texts/handles.ts'
import { stableId } from '../../backend/team/stable-id.ts'
import { HOUR_MS, PlayedMac, SECOND_MS, until } from './played-mac.ts'

const { dana, kofi, helen, ines, rob, stranger } = HANDLES

/**
 * Each handle gets a tick of its own, so prompts arise in the given order; with no handles it just
 * reads the list. A row holds the prompt's handle and then the contact's other handles.
 */
async function texted(mac: PlayedMac, ...handles: string[]): Promise<string[][]> {
  for (const handle of handles) {
    mac.receive(handle, 'Hello')
    await mac.tick()
  }
  const prompts = await mac.call('imessage:list-pending-prompts')
  // The last list sent to the page must match the one it can ask for, or the page would show
  // outdated prompts.
  expect(mac.heard('imessage:pending-prompts-changed').at(-1) ?? []).toEqual(prompts)
  return prompts.map(({ handle, otherHandles }) => [handle, ...otherHandles.map((other) => other.handle)])
}

const danaOf = (mac: PlayedMac) => mac.backend.records.of('contact').get(stableId('dana'))!

it('asks once about a contact, in the window or by a notice, and alerts three times an hour at most', async () => {
  const mac = await PlayedMac.syncing()
  const { primary_email: address, display_name: name } = danaOf(mac)
  mac.window.isFocused = false
  expect(await texted(mac, dana, address, dana, stranger)).toEqual([[dana, address]])
  expect(mac.notices).toMatchObject([{ title: `Sync texts with ${name}?`, defaultAction: { target: '/settings/imessage' } }])

  mac.window.isFocused = true
  expect(await texted(mac, kofi, helen, ines)).toHaveLength(4)
  // Four prompts wait but Ines has no alert: the notice about Dana counts towards the three an
  // hour, together with Kofi and Helen.
  expect(mac.heard('imessage:prompt-alert')).toMatchObject([{ handle: kofi }, { handle: helen }])
  await mac.sleep(2 * HOUR_MS)
  await texted(mac, dana, ines)
  await mac.sleep(22 * HOUR_MS)
  await texted(mac, ines, dana)
  // Ines gets her alert two hours later, when the limit has room again. Dana was alerted at the
  // start and gets another only after 2 + 22 hours.
  expect(mac.heard('imessage:prompt-alert').slice(2)).toMatchObject([{ handle: ines }, { handle: dana }])
  expect([mac.notices.length, mac.stored()]).toEqual([1, []])
})

it('leaves a contact alone for a day after "not now", even across a sign-out, which clears the prompts', async () => {
  const mac = await PlayedMac.syncing()
  await texted(mac, dana, kofi)
  await mac.call('imessage:answer-prompt', { handle: dana, answer: 'not_now', historyMode: 'new_only' })
  expect(await texted(mac, dana)).toEqual([[kofi]])
  await mac.main.logout()
  mac.signIn(mac.ann)
  await mac.setUp()
  // Kofi's prompt went with the sign-out, while Dana's pause is still in force; if it had been
  // cleared too, her text would raise a prompt here.
  expect(await texted(mac, dana)).toEqual([])
  await mac.sleep(24 * HOUR_MS)
  expect(await texted(mac, dana)).toEqual([[dana]])
})

it('stops asking about what the owner has decided elsewhere', async () => {
  const mac = await PlayedMac.syncing()
  const address = danaOf(mac).primary_email
  await texted(mac, dana, address, kofi, rob)
  await mac.turnOn(dana)
  await mac.call('imessage:dismiss-chat', mac.connectionId, rawHandle(kofi))
  // Turning on one handle does not settle the contact's other one: the shared prompt lives on for
  // the address alone.
  expect(await texted(mac)).toEqual([[address], [rob]])
  expect(await texted(mac, kofi)).toEqual([[address], [rob]])
  await mac.syncAutomatically()
  expect(await texted(mac)).toEqual([])
})

it('does not ask at the next text about a chat that its owner has turned off', async () => {
  const mac = await PlayedMac.syncing()
  await mac.turnOn(dana)
  await mac.call('imessage:disable-chat', mac.connectionId, await mac.revision(), rawHandle(dana))
  expect(await texted(mac, dana, kofi)).toEqual([[kofi]])
  await mac.turnOn(dana)
  mac.receive(dana, 'On again')
  await mac.tick()
  expect(mac.stored()).toEqual(['On again'])
})

it('does not ask again about a chat that was turned on while the backend told of its latest text that it was off', async () => {
  const mac = await PlayedMac.syncing()
  await texted(mac, dana)
  mac.receive(dana, 'One more')
  // `asked` searches all requests logged so far, and the tick in `texted` has already left such a
  // check there. Without clearing the log it would return before the new one arrives.
  mac.takeRequests()
  const answerEligibility = mac.backend.texts.hold(/_evaluate_handle_eligibility/, { afterWork: true })
  const running = mac.tick()
  await mac.asked(/_evaluate_handle_eligibility/)
  await mac.call('imessage:answer-prompt', { handle: dana, answer: 'sync', historyMode: 'new_only' })
  answerEligibility()
  await running
  expect(await texted(mac)).toEqual([])
})

it.each([true, false])('keeps its question for itself until a call is over (in the window: %s)', async (isFocused) => {
  const mac = await PlayedMac.syncing()
  const alerts = () => [...mac.heard('imessage:prompt-alert'), ...mac.notices]
  const seeMicrophone = (...bundleIds: string[]) => {
    const processes = bundleIds.map((bundleId) => ({ bundleId, pid: 1, deviceUID: '', deviceName: '' }))
    mac.main.meetingDetectionService.emit('update', { pollAt: Date.now(), processes, activeInputCount: 1, isApiSupported: true })
  }
  mac.window.isFocused = isFocused
  seeMicrophone('us.zoom.xos')
  expect(await texted(mac, dana, kofi)).toEqual([])
  // Puts Kofi's text before the moment his chat is turned on, so that it stays unsent and the
  // store is still empty at the end.
  mac.pass(SECOND_MS)
  await mac.turnOn(kofi)
  mac.pass(20 * SECOND_MS)
  seeMicrophone()
  await mac.tick()
  // The microphone has only just been released, which does not yet end the call for the prompts;
  // they come after a further twenty seconds.
  expect(alerts()).toEqual([])
  mac.pass(20 * SECOND_MS)
  expect(await texted(mac, dana)).toEqual([[dana]])
  expect(alerts()).toEqual([expect.objectContaining(isFocused ? { handle: dana } : { entityId: dana })])
  expect(mac.stored()).toEqual([])
})

it('turns on every handle of the contact, with the history of each that it could', async () => {
  const mac = await PlayedMac.syncing()
  const address = danaOf(mac).primary_email
  await texted(mac, dana, address, rob)
  await mac.call('imessage:answer-prompt', { handle: rob, answer: 'sync', historyMode: 'new_only' })

  let enables = 0
  // Fails the second enabling counted from here, so Dana's number is turned on and her address is
  // not. Rob's came earlier and does not count.
  const second = Object.assign(/_enable$/, { test: (request: string) => request.endsWith('/_enable') && ++enables === 2 })
  mac.backend.texts.misbehave({ only: second })
  const answer = () => mac.call('imessage:answer-prompt', { handle: address.toUpperCase(), answer: 'sync', historyMode: 'include_earlier' })
  await expect(answer()).rejects.toThrow('enable_chat (503')
  // What succeeded stands, and the prompt stays for the address alone, so the same answer can be
  // given again. Dana's history is still imported once, despite the failed first answer.
  expect(await texted(mac)).toEqual([[address]])
  await answer()
  expect(await texted(mac)).toEqual([])
  await until(() => expect(mac.imports()).toEqual([`${dana} manual completed`, `${address} manual completed`]))
  expect(mac.stored()).toHaveLength(122)
})
