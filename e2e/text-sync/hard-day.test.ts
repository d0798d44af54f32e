import { expect, it } from 'vitest'
import { HANDLES } from '#native/messages/test-support/sample-messages.ts'
import { rawHandle } from '#shared/texts/handles.ts'
import { stableId } from '../../backend/team/stable-id.ts'
import { HOUR_MS, PlayedMac } from './played-mac.ts'

const { dana, kofi, helen, ines, rob, aisha } = HANDLES

it('brings each allowed message once and no other, through an outage, a lost lease, a sleep and a change of account', async () => {
  const mac = await PlayedMac.syncing()
  const { texts } = mac.backend
  // With the window in the background, Aisha's prompt goes out as a notice.
  mac.window.isFocused = false
  for (const handle of [dana, kofi, helen]) await mac.turnOn(handle)
  await mac.call('imessage:add-contact-exclusion', mac.connectionId, await mac.revision(), stableId('helen'))
  await mac.call('imessage:dismiss-chat', mac.connectionId, rawHandle(ines))

  const allowed = { [mac.ann]: [] as string[], [mac.ben]: [] as string[] }
  let count = 0
  const arrives = (handle: string) => mac.receive(handle, `Secret no. ${++count}`)
  const everybodyWrites = (userId: string, synced: string[]): void => {
    for (const handle of Object.values(HANDLES)) {
      const text = arrives(handle)
      if (synced.includes(handle)) allowed[userId]!.push(text)
    }
  }
  const expectAllStored = () => expect({ [mac.ann]: mac.stored(mac.ann), [mac.ben]: mac.stored(mac.ben) }).toEqual(allowed)

  everybodyWrites(mac.ann, [dana, kofi])
  await mac.tick()
  expectAllStored()
  expect(allowed[mac.ann]).toHaveLength(2)

  // An outage, in which more piles up than one request takes. At its end the backend takes texts, but its answers are lost.
  texts.misbehave({ status: 503 })
  everybodyWrites(mac.ann, [dana, kofi])
  for (let more = 0; more < 130; more++) allowed[mac.ann]!.push(arrives(dana))
  mac.beat()
  mac.beat()
  await mac.reaches({ status: 'offline' })
  await mac.tick()
  texts.misbehave({ only: /_ingest/, afterWork: true })
  await mac.tick()
  texts.misbehave()
  await mac.tick()
  expectAllStored()

  // Another Mac takes the lease: before this one knows, and after.
  texts.giveLeaseToAnotherDevice(mac.ann)
  everybodyWrites(mac.ann, [dana, kofi])
  await mac.tick()
  mac.beat()
  await mac.reaches({ status: 'conflict' })
  everybodyWrites(mac.ann, [dana, kofi])
  await mac.tick()
  expect(mac.stored()).toHaveLength(allowed[mac.ann]!.length - 4)
  texts.freeLease(mac.ann)
  mac.beat()
  await mac.reaches({ status: 'online' })
  await mac.tick()
  expectAllStored()

  // A night's sleep, after which sixty strangers stand above everybody else.
  await mac.sleep(8 * HOUR_MS, () => {
    everybodyWrites(mac.ann, [dana, kofi])
    for (let number = 100; number < 160; number++) arrives(`+13035550${number}`)
  })
  await mac.tick()
  expectAllStored()
  expect((await mac.call('imessage:list-pending-prompts')).map(({ handle }) => handle).sort()).toEqual([rob, aisha])

  // Ben signs in and turns Dana on, while a tick of Ann's still waits to hear whether a text of Dana's may go.
  // It goes to neither: live sync begins anew with each sign-in, and only an import brings what came before.
  arrives(dana)
  mac.takeRequests()
  const release = texts.hold(new RegExp(`${mac.connectionId}/_evaluate`), { afterWork: true })
  const annsTick = mac.tick()
  await mac.asked(/_evaluate/)
  await mac.main.logout()
  mac.signIn(mac.ben)
  await mac.setUp()
  await mac.turnOn(dana)
  release()
  await annsTick
  expect(mac.takeRequests()).not.toContain('_ingest')
  await mac.tick()
  await mac.turnOn(rob)
  everybodyWrites(mac.ben, [dana, rob])
  await mac.tick()
  expectAllStored()

  // And back.
  await mac.main.logout()
  mac.signIn(mac.ann)
  await mac.setUp()
  everybodyWrites(mac.ann, [dana, kofi])
  await mac.tick()
  expectAllStored()

  expect(mac.log).toContain('Live-ingest upload failed')
  expect(mac.log).toContain('Notification received')
  for (const secret of ['Secret', 'Pilot day', '2025550', '3035550', kofi]) expect(mac.log).not.toContain(secret)
})
