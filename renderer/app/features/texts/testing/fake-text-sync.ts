/*
 * Puts a Mac with text sync behind the page's bridge and gives the test its handles. The mocks
 * answer from one shared record, so a test can change that record at any time and the next call
 * sees it, and calls such as connect or enableChat write back to it. Signals stand for the events
 * that the main process would send. The flag, the element sizes and the storage are reset when the
 * test ends, so call it inside a running test.
 */
import { act } from '@testing-library/react'
import { onTestFinished, vi } from 'vitest'
import type { DesktopBridge } from '#shared/channels/desktop-bridge.ts'
import type { EligibilityReason } from '#shared/texts/conversations.ts'
import type {
  HistoryImportProgress,
  HistoryImportRecord,
  HistoryImportRun,
  HistoryImportSessionState
} from '#shared/texts/history-import.ts'
import type { OwnerSyncPolicy } from '#shared/texts/sync-policy.ts'
import type { PendingSyncPrompt } from '#shared/texts/sync-prompts.ts'
import { setFeatureFlagValues } from '../../../base/feature-flags/feature-flag-values.ts'
import { FeatureFlag } from '../../../base/feature-flags/feature-flag.ts'
import { answer, signal } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies } from '../../../base/testing/signed-in-page.tsx'
import { chat, importRun, NOON, snapshot, verdict } from './text-records.ts'

type Imessage = DesktopBridge['imessage']

/**
 * Undefined clears the flag values altogether, which differs from false, where the flag is there
 * and turned off.
 */
export function setTextSyncFlag(isEnabled: boolean | undefined): void {
  const flags = new Map([[FeatureFlag.IMESSAGE_PHOTON_READINESS_V_SEP2026, { isEnabled: isEnabled === true, payload: undefined }]])
  act(() => setFeatureFlagValues(isEnabled === undefined ? undefined : flags))
}

/** Puts a Mac behind the page's bridge. The chat with "ann@acme.test" is that of the contact whose id and name are "ann". */
export function fakeTextSync(names = ['ann', 'bob', 'cem']) {
  // The mocks read this constant and not mac.policy, so a test must change its fields. Putting a
  // new object on mac.policy would have no effect on them.
  const policy: OwnerSyncPolicy = {
    owner_policy: { revision: 1, auto_sync_enabled: false, exclusions: [] },
    organization_policy_revision: 1,
    synced_chats: [],
    dismissed_chats: []
  }
  // Read at the time of each call. The keys of reasons and the entries of snoozed are contact ids
  // such as "ann", not handles.
  const mac = {
    snapshot: snapshot(),
    policy,
    reasons: {} as Record<string, EligibilityReason>,
    snoozed: [] as string[],
    lists: [] as object[],
    imports: [] as HistoryImportRecord[],
    imported: null as HistoryImportProgress | null
  }
  const progress = signal<[HistoryImportProgress]>()
  const messagesChanged = signal<[string | null]>()
  const promptsChanged = signal<[PendingSyncPrompt[]]>()
  const alert = signal<[PendingSyncPrompt]>()

  // Takes a change only with the current revision, then raises it. Starting from 1, a first change
  // with 1 succeeds and leaves 2, so a second one that still sends 1 is refused and applies
  // nothing. The clone keeps later changes out of the answer that the page already holds.
  function change(revision: number, apply: () => unknown): OwnerSyncPolicy {
    if (revision !== policy.owner_policy.revision) throw new Error('iMessage sync policy API request failed: change (409, policy_stale)')
    apply()
    policy.owner_policy.revision++
    return structuredClone(policy)
  }

  // Stores the progress before sending it, so a page that asks for the state later gets the same
  // as one that was listening. Fields of the run that are not given come from importRun.
  function tell(state: HistoryImportSessionState, run: Partial<HistoryImportRun> = {}): void {
    const next = (mac.imported = { ...state, run: importRun(run) })
    act(() => progress.send(next))
  }

  const imessage = {
    getConnectionStatus: vi.fn<Imessage['getConnectionStatus']>(async () => mac.snapshot),
    getPhotonReadiness: vi.fn<Imessage['getPhotonReadiness']>(async () => ({ state: 'ready', checkedAt: NOON })),
    connect: vi.fn<Imessage['connect']>(async () => (mac.snapshot = snapshot())),
    verifyDevice: vi.fn<Imessage['verifyDevice']>(async () => (mac.snapshot = snapshot())),
    startSync: vi.fn<Imessage['startSync']>(async () => (mac.snapshot = snapshot())),
    disconnect: vi.fn<Imessage['disconnect']>(async () => (mac.snapshot = snapshot({ status: 'disconnected', connectionId: null }))),
    listEligibleConversations: vi.fn<Imessage['listEligibleConversations']>(async () => ({
      ok: true,
      conversations: names.map((name) => chat(`${name}@acme.test`)),
      hasMore: false
    })),
    evaluateEligibility: vi.fn<Imessage['evaluateEligibility']>(async (conversations) =>
      conversations.map(({ chatId, participantHandle }) => {
        const contactId = participantHandle!.split('@')[0]!
        const isExcluded = policy.owner_policy.exclusions.some(({ subject_id }) => subject_id === contactId)
        const isOn = policy.owner_policy.auto_sync_enabled || policy.synced_chats.some(({ handle }) => handle === participantHandle)
        // A reason set by the test wins, then an exclusion, then whether the chat or auto sync is
        // on. With auto sync on, an excluded "ann" is still 'excluded_by_owner', and "bob" is
        // 'eligible'.
        return verdict(mac.reasons[contactId] ?? (isExcluded ? 'excluded_by_owner' : isOn ? 'eligible' : 'not_synced'), {
          chatId,
          contactId,
          isSnoozed: mac.snoozed.includes(contactId)
        })
      })
    ),
    getSyncPolicy: vi.fn<Imessage['getSyncPolicy']>(async () => structuredClone(policy)),
    setAutoSync: vi.fn<Imessage['setAutoSync']>(async (_id, revision, isOn) =>
      change(revision, () => (policy.owner_policy.auto_sync_enabled = isOn))
    ),
    enableChat: vi.fn<Imessage['enableChat']>(async (_id, revision, { value }) =>
      change(revision, () => policy.synced_chats.push({ handle: value, enabled_at: NOON }))
    ),
    disableChat: vi.fn<Imessage['disableChat']>(async (_id, revision, { value }) =>
      change(revision, () => (policy.synced_chats = policy.synced_chats.filter(({ handle }) => handle !== value)))
    ),
    removeContactExclusion: vi.fn<Imessage['removeContactExclusion']>(async (_id, revision, contactId) => {
      // The filtered list is assigned to the owner policy inside the shared record, and only once
      // the revision has been accepted.
      const { owner_policy: owner } = policy
      return change(revision, () => (owner.exclusions = owner.exclusions.filter(({ subject_id }) => subject_id !== contactId)))
    }),
    listHistoryImports: vi.fn<Imessage['listHistoryImports']>(async () => mac.imports),
    getHistoryImportState: vi.fn<Imessage['getHistoryImportState']>(async () => mac.imported),
    startHistoryImport: vi.fn<Imessage['startHistoryImport']>(async () => {}),
    queueHistoryImport: vi.fn<Imessage['queueHistoryImport']>(async () => {}),
    cancelHistoryImport: vi.fn<Imessage['cancelHistoryImport']>(async () => {}),
    getContactMessages: vi.fn<Imessage['getContactMessages']>(async (contactId) => ({
      contactId,
      totalCount: 0,
      nextCursor: null,
      messages: []
    })),
    listPendingPrompts: vi.fn<Imessage['listPendingPrompts']>(async () => []),
    answerPrompt: vi.fn<Imessage['answerPrompt']>(async () => {}),
    onHistoryImportProgress: progress.subscribe,
    onContactMessagesChanged: messagesChanged.subscribe,
    onPendingPromptsChanged: promptsChanged.subscribe,
    onPromptAlert: alert.subscribe
  } satisfies Partial<Imessage>

  // Wraps each record the way the list endpoints answer, as an object with the record under
  // "data".
  const listOf = (records: object[]) => answer(200, { list_data: records.map((data) => ({ data })) })
  fakeReplies(
    {
      'contacts/_list': () => listOf(names.map((name) => ({ id: name, display_name: name }))),
      'domain_object_lists/_list': () => listOf(mac.lists)
    },
    { platform: 'darwin', imessage }
  )
  setTextSyncFlag(true)
  // The list draws what fits into its box, and here nothing has a size.
  const heights = [
    vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(320),
    vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(49)
  ]
  // Registered here so that the clean-up also runs when a test fails. Without it the faked sizes,
  // the flag and any stored markers would reach the next test.
  onTestFinished(() => {
    for (const height of heights) height.mockRestore()
    setFeatureFlagValues(undefined)
    localStorage.clear()
  })
  // Adds to the same object that the mocks read and does not copy it. That is why setting
  // mac.snapshot in a test changes the next status answer.
  return Object.assign(mac, { imessage, tell, messagesChanged, promptsChanged, alert })
}
