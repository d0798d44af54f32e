/*
 * Checks the calls by which the page reads and changes the sync policy, from the refusal of
 * malformed arguments to the marks that the Mac keeps in its settings. A change must name the
 * policy's current revision, which is why `turnOn` reads the policy first. That read matters to
 * the tests that hold a policy request: they hold the first one alone, since otherwise the turning
 * on in the middle of the test would wait for its own read. The marks are kept per account and per
 * handle, and an answer that arrives late must not alter them.
 */
import { expect, it } from 'vitest'
import { HANDLES } from '#native/messages/test-support/sample-messages.ts'
import { rawHandle } from '#shared/texts/handles.ts'
import { listedId } from '../../backend/team/customers.ts'
import { stableId } from '../../backend/team/stable-id.ts'
import { firstOnly, PlayedMac } from './played-mac.ts'

const { dana, kofi, helen, stranger } = HANDLES

const conversation = (participantHandle: string | null) => ({ chatId: `chat ${participantHandle}`, participantHandle })
/**
 * Takes the first value of the setting, whatever its key, which leaves an object from user id to
 * handle to mark. A mark is 'include_earlier' or, for new messages only, the time of turning on.
 */
const historyMarks = (mac: PlayedMac) => Object.values(mac.main.settings().get('imessage.new_only_chats') as object)[0] as unknown

it('refuses what the page sends wrongly before it asks the backend', async () => {
  const mac = await PlayedMac.start()
  const handle = rawHandle(dana)
  // Each case is a channel without its prefix, the arguments, and a part of the expected message.
  // The arguments of the 'not-connected' case are well formed: it gets past the checks and fails
  // because this Mac has never connected.
  const cases: [string, unknown[], string][] = [
    ['list-eligible-conversations', [null], 'request must be an object'],
    ['list-eligible-conversations', [{ offset: 1.5 }], 'offset must be a non-negative integer'],
    ['list-eligible-conversations', [{ limit: 101 }], 'limit must be an integer from 1 to 100'],
    ['evaluate-eligibility', [], 'conversations must be an array'],
    ['evaluate-eligibility', [{ conversations: [{ chatId: 'a' }] }], 'participantHandle must be a string or null'],
    ['get-sync-policy', [''], 'connectionId must be a non-empty string'],
    ['get-sync-policy', ['..'], 'An id must not be "." or ".."'],
    ['set-auto-sync', ['c', 0, 'yes'], 'autoSyncEnabled must be a boolean'],
    ['enable-chat', ['c', -1, null], 'expectedRevision must be a non-negative integer'],
    ['enable-chat', ['c', 0, handle, 'all'], 'historyMode must be "include_earlier" or "new_only"'],
    ['disable-chat', ['c', 0, { kind: 'fax' }], 'handle.kind must be "email" or "phone"'],
    ['dismiss-chat', ['c', { kind: 'phone' }], 'handle.value must be a non-empty string'],
    ['remove-list-exclusion', ['c', 0, 7], 'subjectId must be a non-empty string'],
    ['start-history-import', [{}], 'counterpartyHandle must be an object'],
    ['start-history-import', [{ counterpartyHandle: handle, chatId: 'a' }], 'rangeStart must be a string or null'],
    [
      'start-history-import',
      [{ counterpartyHandle: handle, chatId: 'a', rangeStart: null }],
      'History import is not available (not-connected)'
    ],
    ['queue-history-import', [{ handle, syncHandle: dana }], 'chatId must be a non-empty string'],
    ['get-contact-messages', ['a', 7], 'cursor must be a string, null, or undefined'],
    ['get-contact-messages', ['.'], 'An id must not be "." or ".."'],
    ['answer-prompt', [{ handle: dana, answer: 'never' }], 'answer must be "sync" or "not_now"'],
    ['answer-prompt', [{ handle: dana, answer: 'not_now' }], 'historyMode must be "include_earlier" or "new_only"']
  ]
  for (const [channel, values, message] of cases) await expect(mac.callUnchecked(`imessage:${channel}`, ...values)).rejects.toThrow(message)
  // Covers all the cases at once: a single one that got through to the backend would leave its
  // request here.
  expect(mac.takeRequests()).toEqual([])
})

it('changes the policy only from its current revision, and lets no id choose the operation', async () => {
  const mac = await PlayedMac.syncing()
  const id = mac.connectionId
  const list = listedId('domain_object_list', 0)
  // The policy starts at revision 0 and each change raises it by one, so these four calls pass 0,
  // 1, 2 and 3. The policy then stands at 4, and the 3 sent once more below is stale.
  await mac.call('imessage:add-contact-exclusion', id, 0, stableId('helen'))
  await mac.call('imessage:add-list-exclusion', id, 1, list)
  await mac.call('imessage:remove-contact-exclusion', id, 2, stableId('helen'))
  const { owner_policy } = await mac.call('imessage:remove-list-exclusion', id, 3, list)
  // A removed exclusion stays in the list and gets an end date, so readers of the policy must look
  // at `ended_at` and not at presence alone.
  expect(owner_policy.exclusions.map(({ subject_type, ended_at }) => [subject_type, Boolean(ended_at)])).toEqual([
    ['contact', true],
    ['contact_list', true]
  ])
  await expect(mac.call('imessage:enable-chat', id, 3, rawHandle(dana), 'new_only')).rejects.toThrow(
    'iMessage sync policy API request failed: enable_chat (409, policy_stale)'
  )
  // The id has to travel as one escaped path segment. Put in as it is, its slash would lead to
  // another path and its question mark would turn the rest into a query.
  await expect(mac.call('imessage:get-sync-policy', `${id}/status?`)).rejects.toThrow('get_sync_policy (404')
})

it('checks conversations a hundred at a time, and says which it could not', async () => {
  const mac = await PlayedMac.start()
  const reasons = async (handles: (string | null)[]) => {
    const results = await mac.call('imessage:evaluate-eligibility', { conversations: handles.map(conversation) })
    return results.map(({ reason }) => reason)
  }
  // Without a connection the call still resolves, with one failed result per conversation, so the
  // page can match results to what it asked.
  expect(await reasons([dana, null])).toEqual(['check_failed', 'check_failed'])
  await mac.setUp()
  await mac.turnOn(dana)
  expect(await reasons(['(202) 555-0101', helen, stranger, null])).toEqual(['no-handle', 'eligible', 'not_synced', 'no_eligible_contact'])

  mac.backend.texts.misbehave({ only: /_evaluate/, times: 1 })
  // The 250 conversations go out as 100, 100 and 50. The one failing request costs its own
  // hundred, and the other 150 keep their results and their places.
  expect(await reasons(Array<string>(250).fill(dana))).toEqual([
    ...Array<string>(100).fill('check_failed'),
    ...Array<string>(150).fill('eligible')
  ])

  mac.backend.texts.changeOrganizationPolicy({ is_available: false })
  expect(await reasons([dana])).toEqual(['policy_unavailable'])
  await mac.call('imessage:add-list-exclusion', mac.connectionId, await mac.revision(), listedId('domain_object_list', 0))
  // Deleting the list after the exclusion leaves the policy pointing at a list whose members can
  // no longer be looked up.
  mac.backend.records.of('domain_object_list').delete(listedId('domain_object_list', 0))
  expect(await reasons([helen])).toEqual(['excluded_list_unavailable'])
})

it('judges conversations though chats are turned on under the check', async () => {
  const mac = await PlayedMac.syncing()
  const release = mac.backend.texts.hold(firstOnly(/_evaluate/))
  const check = mac.call('imessage:evaluate-eligibility', { conversations: [dana, kofi].map(conversation) })
  await mac.asked(/_evaluate/)
  await mac.turnOn(kofi)
  release()
  // The policy changes between the question and the answer. That must not fail the check, and Kofi
  // is judged by the state after the change.
  expect((await check).map(({ reason }) => reason)).toEqual(['not_synced', 'eligible'])
})

it('remembers how each chat was turned on until it is turned off, whatever an older answer says', async () => {
  const mac = await PlayedMac.syncing()
  // With `afterWork` the backend has put its answer together before it is held, so the answer
  // still says that no chat is on when it arrives after both were turned on.
  const release = mac.backend.texts.hold(firstOnly(/sync_policy$/), { afterWork: true })
  const lateRead = mac.call('imessage:get-sync-policy', mac.connectionId)
  await mac.asked(/sync_policy$/)
  await mac.turnOn('(202) 555-0101', 'include_earlier')
  await mac.turnOn(kofi, 'new_only')
  release()
  expect((await lateRead).synced_chats).toEqual([])
  // The differently written phone number is filed under Dana's usual handle. The exact time can be
  // compared because the clock has not moved since.
  expect(historyMarks(mac)).toEqual({ [mac.ann]: { [dana]: 'include_earlier', [kofi]: new Date().toISOString() } })

  await mac.call('imessage:disable-chat', mac.connectionId, await mac.revision(), rawHandle(kofi))
  expect(historyMarks(mac)).toEqual({ [mac.ann]: { [dana]: 'include_earlier' } })
})

it("does not apply one account's late policy to the next", async () => {
  const mac = await PlayedMac.syncing()
  const release = mac.backend.texts.hold(firstOnly(/sync_policy$/), { afterWork: true })
  const lateRead = mac.call('imessage:get-sync-policy', mac.connectionId)
  await mac.asked(/sync_policy$/)
  mac.signIn(mac.ben)
  await mac.setUp()
  await mac.turnOn(dana, 'include_earlier')
  release()
  // The session that asked is gone, so the late answer is refused as a whole and leaves Ben's mark
  // as it was.
  await expect(lateRead).rejects.toThrow('No auth session')
  expect(historyMarks(mac)).toEqual({ [mac.ben]: { [dana]: 'include_earlier' } })
})
