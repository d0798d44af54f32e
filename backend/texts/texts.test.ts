/*
 * Runs text sync over HTTP against a real backend, from the first lease to the reading of kept
 * texts. Each test starts with a new backend and one connected Mac, whose methods send the same
 * requests as the app and fill in the current lease and policy revisions. A test that needs a
 * stale or wrong value passes its own, which replaces the filled-in one. The usual order is
 * connect, then setUp, then ingest or createImport and submit; bodies shows at the end what was
 * really kept for the person.
 */
import { generateKeyPairSync, randomUUID, sign, type KeyObject } from 'node:crypto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type {
  ImessageBatchAnswer,
  ImessageChallenge,
  ImessageConnection,
  ImessageContactMessagesPage,
  ImessageEligibilityAnswer,
  ImessageHistoryImport,
  ImessageIngestAnswer,
  ImessageWireMessage
} from '#packages/openapi-client/operations/index.ts'
import { startBackend, type Backend } from '../start-backend.ts'
import { listedId } from '../team/customers.ts'
import { stableId } from '../team/stable-id.ts'
import { TestClient } from '../test-client.ts'
import { Policies } from './policies.ts'

const DANA = '+12025550101'
const HELEN = '+12025550103'
const PILOT_CUSTOMERS = listedId('domain_object_list', 0)

let backend: Backend
let mac: Mac

const handle = (value: string) => ({ kind: value.includes('@') ? 'email' : 'phone', value })
const refusal = (status: number, code: string) => ({ status, body: { details: { code } } })
const newKeys = (namedCurve = 'prime256v1') => generateKeyPairSync('ec', { namedCurve })
const bodies = () => backend.texts.messagesOf(mac.client.userId).map(({ body }) => body)

/**
 * The body doubles as source_guid, so two texts with the same body count as the same message. A
 * conflict is made by spreading one text and changing only its body. The time is in milliseconds,
 * so 1, 2 and 3 are moments in 1970 in a known order.
 */
function text(body: string, counterparty_handle = DANA, at = Date.now()): ImessageWireMessage {
  return { source_guid: body, direction: 'INBOUND', counterparty_handle, sent_at: new Date(at).toISOString(), body }
}

/** Speaks as the app on one Mac does. */
class Mac {
  readonly client: TestClient
  readonly keys = newKeys()
  id = ''
  lease = { lease_generation: 0 }

  constructor(person = 'mara') {
    // Reads the shared backend variable, so a Mac can be made only once beforeEach has started the
    // backend.
    this.client = new TestClient(backend, person)
  }

  post<Body = { connection: ImessageConnection }>(path: string, body?: object) {
    return this.client.send<Body>('POST', `/api/v1/imessage_connections/${this.id}/${path}`, body)
  }

  async connect() {
    const register = () =>
      this.client.send<{ connection: ImessageConnection }>('POST', '/api/v1/imessage_connections', { device_id: randomUUID() })
    // Registers only while there is no id. A later connect, also one after a refusal, asks for a
    // new lease on the same connection.
    this.id ||= (await register()).body.connection.id
    const reply = await this.post('_acquire_lease')
    // A refused request leaves the old lease in place, so a test can go on sending it and see it
    // turned down.
    if (reply.status === 200) this.lease = { lease_generation: reply.body.connection.lease_generation }
    return reply
  }

  registerKey(key: KeyObject) {
    const public_key = key.export({ format: 'der', type: 'spki' }).toString('base64')
    return this.post('_register_device_key', { public_key, algorithm: 'ecdsa_p256_sha256' })
  }

  async proof(key = this.keys.privateKey) {
    const { body } = await this.post<ImessageChallenge>('_verification_challenge', this.lease)
    // The signature covers four lines: prefix, connection id, lease generation and nonce. The
    // backend checks it against the same text, so a change in order or separator here makes each
    // proof invalid.
    const signed = `${body.signed_message_prefix}\n${this.id}\n${body.lease_generation}\n${body.nonce}`
    return { challenge_id: body.challenge_id, signature: sign('sha256', Buffer.from(signed), key).toString('base64') }
  }

  /**
   * The steps depend on each other: the proof needs the registered key, and sync can be enabled
   * only once that key is verified. Afterwards Dana's chat is the one that is allowed. May be
   * called again on the same Mac, as after a change of key.
   */
  async setUp() {
    await this.registerKey(this.keys.publicKey)
    await this.post('_verify', await this.proof())
    await this.post('_set_sync_enabled', { ...this.lease, sync_enabled: true })
    await this.change('chats/_enable', { handle: handle(DANA) })
  }

  /**
   * Computed anew from the backend's records at each use. A test that wants stale revisions must
   * therefore save the value before it changes the policy.
   */
  get known() {
    const { revisions } = new Policies(backend.records, backend.records.of('imessage_connection').get(this.id)!)
    return {
      known_owner_policy_revision: revisions.owner_policy_revision,
      known_organization_policy_revision: revisions.organization_policy_revision
    }
  }

  change(path: string, body: object) {
    // The body is spread last, so a caller can replace the expected revision.
    return this.post(`sync_policy/${path}`, { expected_revision: this.known.known_owner_policy_revision, ...body })
  }

  /**
   * The default is evaluated at the call, so it holds the revisions of that moment and not those
   * of when the Mac was made.
   */
  async evaluate(values: string[], known = this.known) {
    return (await this.post<ImessageEligibilityAnswer>('_evaluate_handle_eligibility', { handles: values.map(handle), ...known })).body
  }

  async reasons(...values: string[]) {
    return (await this.evaluate(values)).results.map(({ reason }) => reason)
  }

  ingest(messages: ImessageWireMessage[], other = {}) {
    // What is in other wins over the lease and revisions before it.
    return this.post<ImessageIngestAnswer>('messages/_ingest', { ...this.lease, ...this.known, messages, ...other })
  }

  createImport(value = DANA, other = {}) {
    const request = { counterparty_handle: handle(value), trigger: 'manual', trigger_imessage_message_id: null, range_start: null }
    return this.post<{ history_import: ImessageHistoryImport; created: boolean }>('history_imports', {
      ...request,
      ...this.lease,
      ...this.known,
      ...other
    })
  }

  /**
   * Sends no policy revisions, unlike ingest and createImport: an import is judged by those the
   * backend holds for it, which _resume brings up to date.
   */
  submit(id: string, batch_sequence: number, messages: ImessageWireMessage[]) {
    return this.post<ImessageBatchAnswer>(`history_imports/${id}/batches`, { batch_sequence, ...this.lease, messages })
  }
}

beforeEach(async () => {
  backend = await startBackend()
  mac = new Mac()
  await mac.connect()
})

afterEach(async () => {
  // Tests that freeze the date do not restore it themselves, and a failed one could not, so it is
  // done here before the backend closes.
  vi.useRealTimers()
  await backend.close()
})

test('a person has one lease, which heartbeats keep and each grant renumbers', async () => {
  // Only Date is replaced. Real timers keep running, which the HTTP requests between test and
  // backend may need.
  vi.useFakeTimers({ toFake: ['Date'] })
  const second = new Mac()
  const colleague = new Mac('tomas')
  expect((await colleague.connect()).status).toBe(200)
  // With the other person's connection id, the colleague gets 404, as if that connection did not
  // exist.
  colleague.id = mac.id
  expect((await colleague.post('_disconnect')).status).toBe(404)

  vi.advanceTimersByTime(80_000)
  expect((await mac.post('_heartbeat', mac.lease)).status).toBe(200)
  // 160 seconds after the grant but only 80 after the heartbeat, the lease still holds, so it is
  // the heartbeat that counts.
  vi.advanceTimersByTime(80_000)
  expect(await second.connect()).toMatchObject(refusal(409, 'lease_held'))
  // Now 91 seconds have passed since the last heartbeat, and the lease has run out: its holder is
  // refused too, and the connection shows as offline.
  vi.advanceTimersByTime(11_000)
  expect(await mac.post('_heartbeat', mac.lease)).toMatchObject(refusal(409, 'lease_stale'))
  expect((await mac.client.send('GET', `/api/v1/imessage_connections/${mac.id}/status`)).body).toMatchObject({
    connection: { offline: true }
  })
  expect((await second.connect()).status).toBe(200)

  await second.post('_disconnect')
  const old = mac.lease
  // The generation is counted across the person's Macs: mac, then second, then mac again makes 3.
  // That is why the old number of the same Mac no longer works.
  expect((await mac.connect()).body.connection.lease_generation).toBe(3)
  expect(await mac.post('_heartbeat', old)).toMatchObject(refusal(409, 'lease_stale'))
})

test('texts are taken only after the registered key has signed a fresh challenge and the owner has agreed', async () => {
  expect((await mac.registerKey(newKeys('secp384r1').publicKey)).status).toBe(422)
  await mac.registerKey(mac.keys.publicKey)
  expect(await mac.post('_verify', await mac.proof(newKeys().privateKey))).toMatchObject(refusal(403, 'signature_invalid'))
  // This proof is correct in itself. Connecting again gives the Mac a new lease generation, and a
  // challenge from the earlier one is then refused.
  const ofOldLease = await mac.proof()
  await mac.connect()
  expect(await mac.post('_verify', ofOldLease)).toMatchObject(refusal(409, 'lease_stale'))
  expect(await mac.post('_set_sync_enabled', { ...mac.lease, sync_enabled: true })).toMatchObject(refusal(403, 'device_key_not_verified'))

  const proof = await mac.proof()
  expect((await mac.post('_verify', proof)).body.connection.status).toBe('active')
  // The same proof again: a challenge is used up by the verification that succeeds with it.
  expect(await mac.post('_verify', proof)).toMatchObject(refusal(403, 'challenge_invalid'))
  expect(await mac.ingest([text('early')])).toMatchObject(refusal(403, 'sync_not_enabled'))

  await mac.setUp()
  await mac.ingest([text('allowed')])
  // A new key undoes the verification of the old one, although sync had been enabled, so texts
  // stop until setUp has proved a key again.
  await mac.registerKey(newKeys().publicKey)
  expect(await mac.ingest([text('another key')])).toMatchObject(refusal(403, 'device_key_not_verified'))
  await mac.setUp()
  backend.texts.revoke(mac.client.userId)
  expect((await mac.ingest([text('revoked')])).status).toBe(409)
  // After a revocation the Mac can connect again, but starts over: neither its verification nor
  // the owner's consent is carried along.
  expect((await mac.connect()).body.connection).toMatchObject({ status: 'unverified', sync_enabled: false })
  expect(bodies()).toEqual(['allowed'])
})

test('the policy changes only from its current revision, and judges each handle', async () => {
  const before = mac.known
  // Written in national form, yet listed below as +12025550101: handles are brought to one form
  // before they are stored.
  await mac.change('chats/_enable', { handle: handle('(202) 555-0101') })
  // The change above has moved the revision from 0 to 1, so 0 is out of date.
  const stale = { expected_revision: 0, auto_sync_enabled: true }
  expect(await mac.post('sync_policy/_set_auto_sync', stale)).toMatchObject(refusal(409, 'policy_stale'))
  // An evaluation with old revisions is not refused as a whole; each handle gets policy_stale as
  // its reason.
  expect((await mac.evaluate([DANA], before)).results).toMatchObject([{ eligible: false, reason: 'policy_stale' }])
  expect((await mac.post('sync_policy/chats/_dismiss', { handle: handle(HELEN) })).body).toMatchObject({
    owner_policy: { revision: 2, auto_sync_enabled: false },
    synced_chats: [{ handle: DANA }],
    dismissed_chats: [HELEN]
  })

  // One handle for each way a judgement can end while auto sync is off. The address with a leading
  // space and capitals still finds its contact, as not_synced shows; without a match it would be
  // no_eligible_contact.
  const reasons = {
    [DANA]: 'eligible',
    [HELEN]: 'not_synced',
    ' Kofi.Mensah@tidewell.example': 'not_synced',
    '+12025550100': 'ambiguous_contact',
    '+12025550108': 'contact_not_editable',
    '+12025550111': 'excluded_by_organization',
    '+12025550199': 'no_eligible_contact',
    '+7 29': 'invalid_handle'
  }
  expect(await mac.reasons(...Object.keys(reasons))).toEqual(Object.values(reasons))

  await mac.change('_set_auto_sync', { auto_sync_enabled: true })
  // Dana is on this list and Helen is not. The exclusion outweighs Dana's enabled chat, while auto
  // sync makes Helen eligible although her chat was dismissed.
  await mac.change('list_exclusions/_add', { subject_id: PILOT_CUSTOMERS })
  expect(await mac.reasons(DANA, HELEN)).toEqual(['excluded_by_owner', 'eligible'])
  // With the excluded list gone, nobody can tell who was on it, so even Helen is held back.
  // Removing the exclusion below ends this, though the list stays deleted.
  backend.records.of('domain_object_list').delete(PILOT_CUSTOMERS)
  expect(await mac.evaluate([HELEN])).toMatchObject({
    results: [{ reason: 'policy_unavailable' }],
    capabilities: { contact_list_membership: 'unavailable' }
  })
  await mac.change('list_exclusions/_remove', { subject_id: PILOT_CUSTOMERS })
  await mac.change('_set_auto_sync', { auto_sync_enabled: false })
  expect(await mac.reasons(DANA, HELEN)).toEqual(['eligible', 'not_synced'])
  await mac.change('chats/_disable', { handle: handle(DANA) })
  expect(await mac.reasons(DANA)).toEqual(['not_synced'])
})

test('a live text is kept once, and only from the time in which it was allowed', async () => {
  // The frozen clock puts setUp and the texts in the same millisecond. A text sent at the very
  // moment its chat was enabled is taken, and one sent a millisecond earlier is too early.
  vi.useFakeTimers({ toFake: ['Date'] })
  await mac.setUp()
  const first = text('first')
  // The results come in the order of the messages, and each message sees those before it in the
  // same batch: the second copy is a replay, the third a conflict.
  const { body } = await mac.ingest([first, first, { ...first, body: 'changed' }, text('off', HELEN), text('old', DANA, Date.now() - 1)])
  expect(body.results).toMatchObject([
    { outcome: 'accepted' },
    { outcome: 'replayed' },
    { outcome: 'rejected', conflicting_fields: ['body'] },
    { outcome: 'rejected', eligibility_reason: 'not_synced' },
    { outcome: 'rejected', rejection: 'too_early' }
  ])

  const before = mac.known
  await mac.change('contact_exclusions/_add', { subject_id: stableId('dana') })
  // Sent while Dana is excluded, one second before the exclusion ends. Sending it again afterwards
  // does not help: what counts is when it was written, so only the later text is kept.
  const whileExcluded = text('while excluded')
  await mac.ingest([whileExcluded])
  vi.advanceTimersByTime(1000)
  await mac.change('contact_exclusions/_remove', { subject_id: stableId('dana') })
  expect(await mac.ingest([text('stale')], before)).toMatchObject(refusal(409, 'policy_stale'))
  await mac.ingest([whileExcluded, text('afterwards')])
  backend.texts.giveLeaseToAnotherDevice(mac.client.userId)
  expect(await mac.ingest([text('no lease')])).toMatchObject(refusal(409, 'lease_stale'))
  expect(bodies()).toEqual(['first', 'afterwards'])
})

test('an import takes its batches in order and each once, and ends when its chat is no longer allowed', async () => {
  await mac.setUp()
  expect(await mac.createImport(HELEN)).toMatchObject(refusal(403, 'not_synced'))
  expect((await mac.createImport(DANA, { trigger: 'automatic' })).status).toBe(422)
  const { id } = (await mac.createImport()).body.history_import
  // Both texts date from 1970. An import takes texts from before the chat was enabled, which a
  // live ingest rejects as too early.
  const batch = [text('one', DANA, 1), text('of another chat', HELEN, 2)]
  // The backend does the work of the first submit and then answers 503, as when an answer is lost
  // on its way. The repeat gets the first results back: accepted_count stays 1, and
  // progress_recorded is false.
  backend.texts.misbehave({ only: /batches/, times: 1, afterWork: true })
  expect((await mac.submit(id, 1, batch)).status).toBe(503)
  expect((await mac.submit(id, 1, batch)).body).toMatchObject({
    history_import: { last_batch_sequence: 1, accepted_count: 1, replayed_count: 0, rejected_count: 1 },
    progress_recorded: false,
    results: [{ outcome: 'accepted' }, { rejection: 'handle_mismatch' }]
  })
  const two = [text('two', DANA, 3)]
  // After batch 1 comes 2. Sequence 3 leaves a gap, and sequence 1 now carries other messages than
  // the batch already taken, so neither counts as a repeat.
  for (const sequence of [1, 3]) expect(await mac.submit(id, sequence, two)).toMatchObject(refusal(409, 'sequence_mismatch'))
  expect((await mac.createImport()).body).toMatchObject({ created: false, history_import: { id } })

  // Even a change about another chat moves the policy revision, and the import waits until _resume
  // accepts the new one.
  await mac.change('chats/_enable', { handle: handle(HELEN) })
  expect(await mac.submit(id, 2, two)).toMatchObject(refusal(409, 'policy_stale'))
  await mac.post(`history_imports/${id}/_resume`, mac.lease)
  backend.texts.changeOrganizationPolicy({ is_available: false })
  expect(await mac.submit(id, 2, two)).toMatchObject(refusal(503, 'policy_unavailable'))
  backend.texts.changeOrganizationPolicy({ is_available: true })
  // The outage did not end the import: batch 2 goes through without another _resume.
  await mac.submit(id, 2, two)

  await mac.change('chats/_disable', { handle: handle(DANA) })
  await mac.post(`history_imports/${id}/_resume`, mac.lease)
  // The batch gets an answer with the import in it, now revoked with its reason. Its text is not
  // kept, as the last line shows.
  expect((await mac.submit(id, 3, [text('three')])).body.history_import).toMatchObject({ status: 'revoked', status_reason: 'not_synced' })
  expect(await mac.post(`history_imports/${id}/_complete`, {})).toMatchObject(refusal(409, 'import_not_active'))
  expect(bodies()).toEqual(['one', 'two'])
})

test('a contact’s texts come newest first, in pages that a new one does not shift, and to their owner only', async () => {
  await mac.setUp()
  const { id } = (await mac.createImport()).body.history_import
  // Sent out of order, so the order on the pages can come only from the times.
  await mac.submit(id, 1, [text('b', DANA, 2), text('a', DANA, 1), text('c', DANA, 3)])
  expect((await mac.post(`history_imports/${id}/_complete`, {})).body).toMatchObject({ status: 'completed', accepted_count: 3 })
  const read = async (query: string, client = mac.client) =>
    (await client.send<ImessageContactMessagesPage>('GET', `/api/v1/imessage_contacts/${stableId('dana')}/messages${query}`)).body

  const first = await read('?limit=2')
  expect(first).toMatchObject({ total_count: 3, messages: [{ body: 'c' }, { body: 'b' }] })
  await mac.ingest([text('d')])
  // Had the page been counted from the top, the new text d would have pushed b onto it a second
  // time. The cursor continues after b, while total_count already includes d.
  expect(await read(`?cursor=${first.next_cursor}`)).toMatchObject({ total_count: 4, next_cursor: null, messages: [{ body: 'a' }] })
  // Tomas asks about the same contact and gets an empty page, not a refusal.
  expect((await read('', new TestClient(backend, 'tomas'))).messages).toEqual([])
})

test('a held request does its work when it is released', async () => {
  const release = backend.texts.hold(/_disconnect/)
  // Not awaited here: the request cannot finish before release, so waiting for it would block the
  // test.
  const disconnecting = mac.post('_disconnect')
  // The request must have reached the backend before the heartbeat is sent. Otherwise the 200
  // below would not show that a held request has left the lease alone.
  await vi.waitFor(() => expect(backend.texts.requests).toContain(`POST /api/v1/imessage_connections/${mac.id}/_disconnect`))
  expect((await mac.post('_heartbeat', mac.lease)).status).toBe(200)
  release()
  await disconnecting
  expect((await mac.post('_heartbeat', mac.lease)).status).toBe(409)
  expect(backend.texts.requests[0]).toBe('POST /api/v1/imessage_connections')
})
