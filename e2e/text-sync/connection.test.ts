/*
 * Drives the iMessage connection of a played Mac against a played backend, through registration,
 * lease, proof of the device key, heartbeats and recovery. A test disturbs the backend by failing,
 * holding or forgetting requests, moves time on with a beat, and then compares the reported status
 * with the requests that were made. Reading the requests also empties their list, so each
 * expectation covers what came since the last reading. The same goes for the pauses, which are
 * spliced out.
 */
import { randomUUID } from 'node:crypto'
import { expect, it, vi } from 'vitest'
import { firstOnly, PlayedMac, until } from './played-mac.ts'

/**
 * The requests by which a device proves its key, in this order, after it has the lease.
 */
const VERIFICATION = ['_register_device_key', '_verification_challenge', '_verify']

it('registers and proves itself once, and then only takes the lease, at a start as well', async () => {
  const mac = await PlayedMac.start()
  await expect(mac.call('imessage:start-sync')).rejects.toThrow('No active iMessage connection lease — connect before starting sync.')
  await expect(mac.call('imessage:verify-device')).rejects.toThrow('connect before verifying the device key.')
  // Two connects at the same time must share one registration; the list below has each request
  // once.
  await Promise.all([mac.call('imessage:connect'), mac.call('imessage:connect')])
  await mac.reaches({ status: 'online', syncEnabled: false })
  await mac.call('imessage:verify-device')
  expect(mac.takeRequests()).toEqual(['imessage_connections', '_acquire_lease', ...VERIFICATION])
  // The key is kept across restarts, but must not stand readable in the settings.
  expect(JSON.stringify(mac.main.settings().get('imessage'))).not.toMatch(/PRIVATE KEY|LS0tLS1CRUdJTi/)

  await mac.restart()
  await mac.reaches({ status: 'online' })
  expect(mac.takeRequests()).toEqual(['_acquire_lease'])

  // Not for another account, and not after a disconnect.
  mac.signIn(mac.ben)
  // Resuming for an account without a connection asks the backend nothing, and neither does
  // resuming after a disconnect. The list at the end of the test proves both.
  expect(await mac.main.resumeImessageConnection()).toMatchObject({ status: 'not_connected', connectionId: null })
  mac.signIn(mac.ann)
  await mac.reaches({ status: 'online' })
  expect(await mac.call('imessage:disconnect')).toMatchObject({ status: 'disconnected', leaseGeneration: null })
  await mac.restart()
  await mac.main.resumeImessageConnection()
  expect(mac.takeRequests()).toEqual(['_acquire_lease', '_disconnect'])
})

// The connect fails before its first request, so no connection is registered for a Mac that could
// not sync.
it('asks nothing of the backend while Messages cannot be read', async () => {
  const mac = await PlayedMac.start()
  vi.stubEnv('KIROA_MESSAGES_DB', '/nowhere/chat.db')
  expect(await mac.call('imessage:connect')).toMatchObject({ status: 'error' })
  expect(mac.takeRequests()).toEqual([])
})

it('tries a connect three times, and only when that may help', async () => {
  const mac = await PlayedMac.start()
  // Each row has the status of the failing answers, their number, the pauses expected and the
  // outcome. A 400 ends the connect at once. Three 503 use up all three tries, with two pauses
  // between them. After two 429 the third try gets the lease, and the connect answers before the
  // device has proved itself.
  for (const [status, times, pauses, outcome] of [
    [400, 1, [], 'error'],
    [503, 3, [2000, 5000], 'error'],
    [429, 2, [2000, 5000], 'unverified']
  ] as const) {
    mac.backend.texts.misbehave({ only: /_acquire_lease/, status, times })
    expect(await mac.call('imessage:connect')).toMatchObject({ status: outcome })
    expect(mac.pauses.splice(0)).toEqual(pauses)
  }
})

it('keeps trying to resume when it starts before the network', async () => {
  const mac = await PlayedMac.syncing()
  // Without a pattern every request fails; the call without arguments further down ends that.
  mac.backend.texts.misbehave({ status: 503 })
  await mac.restart()
  await mac.reaches({ status: 'error' })
  mac.backend.texts.misbehave()
  mac.beat()
  await mac.reaches({ status: 'online' })
  expect(mac.snapshot.syncEnabled).toBe(true)
})

// The first half has the backend really forget the connection, so that registering helps. In the
// second half the lease is refused with 404 even after a new registration, and the connect must
// give up instead of going round in circles.
it('registers anew when the backend has forgotten its connection, once a connect', async () => {
  const mac = await PlayedMac.syncing()
  const { connectionId } = mac
  mac.backend.texts.forgetConnections(mac.ann)
  await mac.restart()
  await mac.reaches({ status: 'online' })
  expect(mac.connectionId).not.toBe(connectionId)

  mac.takeRequests()
  mac.backend.texts.misbehave({ only: /_acquire_lease/, status: 404 })
  expect(await mac.call('imessage:connect')).toMatchObject({ status: 'error' })
  // One new registration and one more try for the lease, then no more.
  expect(mac.takeRequests()).toEqual(['_acquire_lease', 'imessage_connections', '_acquire_lease'])
})

it('carries the consent over when the device id changes', async () => {
  const mac = await PlayedMac.syncing()
  const { connectionId } = mac
  // A mock set this way affects later imports only, so it comes before the restart and goes once
  // that has settled, even if it failed. The id is made once in the factory and so stays the same
  // between calls.
  vi.doMock('#main/texts/connection/device-id.ts', async (original) => {
    const deviceId = randomUUID()
    return { ...(await original<object>()), resolveDeviceId: () => Promise.resolve(deviceId) }
  })
  mac.takeRequests()
  await mac.restart().finally(() => vi.doUnmock('#main/texts/connection/device-id.ts'))
  await mac.reaches({ status: 'online', syncEnabled: true })
  expect(mac.connectionId).not.toBe(connectionId)
  // The old connection is given up before the new one is registered, and the consent follows last,
  // after the proof.
  expect(mac.takeRequests()).toEqual([
    'status',
    '_disconnect',
    'imessage_connections',
    '_acquire_lease',
    ...VERIFICATION,
    '_set_sync_enabled'
  ])
  // The note that a consent is to be carried over must be gone, or a later connection could take
  // it up again.
  expect(mac.main.settings().get('imessage.sync_carry_over')).toBe(false)
})

// Both ways of overtaking leave a registration whose answer is still to come.
it.each<[string, (mac: PlayedMac) => Promise<unknown>]>([
  ['a disconnect', (mac) => mac.call('imessage:disconnect')],
  ['a change of account', (mac) => mac.main.logout().then(() => mac.signIn(mac.ben))]
])('connects after %s while an earlier registration still hangs, which then changes nothing', async (_, overtake) => {
  const mac = await PlayedMac.start()
  // Holds the first such request alone; the second set-up needs the same request to get through.
  const release = mac.backend.texts.hold(firstOnly(/imessage_connections$/))
  const hanging = mac.call('imessage:connect')
  await mac.asked(/imessage_connections$/)
  await overtake(mac)
  await mac.setUp()
  const stored = mac.main.settings().get('imessage')
  mac.takeRequests()
  release()
  // The overtaken call answers with the state of the connection that replaced it, and neither
  // writes settings nor sends another request.
  expect(await hanging).toMatchObject({ status: 'online', syncEnabled: true })
  expect([mac.main.settings().get('imessage'), mac.takeRequests()]).toEqual([stored, []])
})

// In the first row the backend itself fails the held request, and that is worth logging although
// the user has disconnected meanwhile. In the second row the request has no failure but that it
// was given up.
it.each([
  ['logs why a connect failed, though the user had given it up', 'imessage:connect', /_acquire_lease/, 503, ['Connect failed']],
  ['logs no failure of what was only given up', 'imessage:get-connection-status', /status$/, undefined, []]
] as const)('%s', async (_, channel, request, status, failures) => {
  const mac = await PlayedMac.syncing()
  mac.takeRequests()
  if (status) mac.backend.texts.misbehave({ only: request, status })
  const release = mac.backend.texts.hold(firstOnly(request))
  const hanging = mac.call(channel)
  await mac.asked(request)
  await mac.call('imessage:disconnect')
  release()
  await hanging
  expect(mac.log.match(/(Connect|Status refresh) failed/g) ?? []).toEqual(failures)
})

// Ann's request for the lease is held until Ben is connected, and then finds her connection gone.
// Forgetting the stored connection at that point would hit Ben's.
it("forgets no connection of the next account when the backend answers late that it has none of the last one's", async () => {
  const mac = await PlayedMac.syncing()
  mac.takeRequests()
  const release = mac.backend.texts.hold(firstOnly(/_acquire_lease/))
  const hanging = mac.call('imessage:connect')
  await mac.asked(/_acquire_lease/)
  mac.backend.texts.forgetConnections(mac.ann)
  await mac.main.logout()
  mac.signIn(mac.ben)
  await mac.setUp()
  release()
  await hanging
  expect(mac.main.settings().get('imessage.connection_id')).toBe(mac.connectionId)
})

it('goes offline with the second failed heartbeat, and recovers a lease through an outage', async () => {
  const mac = await PlayedMac.syncing()
  const { texts } = mac.backend
  texts.misbehave({ status: 503 })
  mac.beat()
  await until(() => expect(mac.log).toContain('Heartbeat failed (1 in a row): ImessageConnectionApiError'))
  // A single failed heartbeat must not show yet.
  expect(await mac.call('imessage:get-connection-status')).toMatchObject({ status: 'online' })
  mac.beat()
  await mac.reaches({ status: 'offline' })

  // Takes the place of the general outage: the heartbeat gets through again, but the lease cannot
  // be had.
  texts.misbehave({ only: /_acquire_lease/ })
  mac.beat()
  await until(() => expect(mac.log).toContain('Lease recovery failed'))
  texts.misbehave()
  mac.takeRequests()
  mac.beat()
  await mac.reaches({ status: 'online', leaseGeneration: 2 })
  // Recovery takes a new lease on the old connection, with neither a registration nor another
  // proof.
  expect(mac.takeRequests()).toEqual(['status', '_acquire_lease'])
})

it('waits for another Mac across a restart, but gives up for good when it is revoked', async () => {
  const mac = await PlayedMac.syncing()
  const { texts } = mac.backend
  texts.giveLeaseToAnotherDevice(mac.ann)
  mac.beat()
  await mac.reaches({ status: 'conflict', leaseGeneration: null })
  // The conflict has to outlast the restart, so that the Mac goes on waiting and takes the lease
  // once it is free.
  await mac.restart()
  await mac.reaches({ status: 'conflict' })
  texts.freeLease(mac.ann)
  mac.beat()
  await mac.reaches({ status: 'online' })

  const timersWithHeartbeat = vi.getTimerCount()
  texts.revoke(mac.ann)
  mac.beat()
  await mac.reaches({ status: 'revoked' })
  // Exactly one timer less: the heartbeat has stopped, whereas a conflict keeps it running.
  expect(vi.getTimerCount()).toBe(timersWithHeartbeat - 1)
  await mac.restart()
  expect(await mac.main.resumeImessageConnection()).toMatchObject({ status: 'not_connected' })
})

// Unlike a Mac that loses its lease later, this one has never proved itself, so the heartbeat that
// gets the lease must bring the proof as well.
it('takes over from a Mac that was there first, also after a restart', async () => {
  const mac = await PlayedMac.start()
  const { texts } = mac.backend
  texts.giveLeaseToAnotherDevice(mac.ann)
  expect(await mac.call('imessage:connect')).toMatchObject({ status: 'conflict' })
  await mac.restart()
  await mac.reaches({ status: 'conflict' })
  texts.freeLease(mac.ann)
  mac.beat()
  await mac.reaches({ status: 'online', deviceVerificationFailed: false })
})

// Here the registration itself is refused, once, so there is no connection yet; the next beat has
// to start from there.
it('registers once the backend lets it, when that was refused at first', async () => {
  const mac = await PlayedMac.start()
  mac.backend.texts.misbehave({ only: /imessage_connections$/, status: 409, times: 1 })
  expect(await mac.call('imessage:connect')).toMatchObject({ status: 'conflict' })
  mac.beat()
  await mac.reaches({ status: 'online' })
})

it('says why the device could not prove itself, and tries three times where that may help', async () => {
  const mac = await PlayedMac.start()
  const isAvailable = vi.spyOn(mac.main.secureStorage(), 'isEncryptionAvailable')
  // Holding the lease gives a moment in which to switch the encryption off: after the connect has
  // begun, but before the key is needed.
  const release = mac.backend.texts.hold(/_acquire_lease/)
  const connecting = mac.call('imessage:connect')
  await mac.asked(/_acquire_lease/)
  isAvailable.mockReturnValue(false)
  release()
  await connecting
  await mac.reaches({ deviceVerificationFailed: true, deviceVerificationFailure: 'key-unavailable' })
  isAvailable.mockRestore()

  // An unreadable key must not block the proof: the rows below get as far as the backend's
  // answers, and the log names the damage.
  mac.main.settings().set('imessage.device_key.private_pkcs8_encrypted', 'damaged')
  for (const [status, failure, pauses] of [
    [404, 'not-found', []],
    [403, 'rejected', []],
    [503, 'network', [2000, 5000]]
  ] as const) {
    // The pattern fits the last of the three verification requests but not the challenge, so the
    // proof fails at its final step. Of these answers just the 503 is worth further tries.
    mac.backend.texts.misbehave({ only: /_verify/, status })
    expect(await mac.call('imessage:verify-device')).toMatchObject({ deviceVerificationFailure: failure })
    expect(mac.pauses.splice(0)).toEqual(pauses)
  }
  expect(mac.log).toContain('Stored iMessage device key could not be read')

  // The lid is closed during the set-up; the recovery of the lease finishes it.
  mac.backend.texts.misbehave()
  mac.backend.texts.freeLease(mac.ann)
  expect(await mac.call('imessage:verify-device')).toMatchObject({ deviceVerificationFailure: 'another-device' })
  mac.beat()
  await mac.reaches({ status: 'online', deviceVerificationFailed: false })
})

// The first proof hangs while the lease is lost and taken anew as generation 2. Its late answer
// belongs to the lost lease and must not leave the device marked as failed.
it('proves itself under a recovered lease, though it was still doing so under the lost one', async () => {
  const mac = await PlayedMac.start()
  const { texts } = mac.backend
  // Just the first proof is held, so the one under the new lease can finish.
  const release = texts.hold(firstOnly(/_verify$/))
  await mac.call('imessage:connect')
  await mac.asked(/_verify$/)
  texts.freeLease(mac.ann)
  mac.beat()
  await mac.reaches({ leaseGeneration: 2 })
  release()
  await until(() => expect(mac.snapshot).toMatchObject({ status: 'online', deviceVerificationFailed: false }))
})
