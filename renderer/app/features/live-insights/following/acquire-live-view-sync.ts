/*
 * Joins a meeting's shared sync to the query cache, the recording state and the window's signals.
 * An acquire notes the account, then asks the registry for the sync under a key made from backend,
 * account and meeting; `create` builds the sync with its bindings, and its `dispose` undoes them.
 * Views flow from the sync through `applyView` into both `latestViews` and the query cache, while
 * the capture state flows into the sync through `bindRecording`.
 */
import type { QueryClient } from '@tanstack/react-query'
import {
  bindEnvironmentSignals,
  createLiveViewSync,
  liveInsightAgentViewQueryKey,
  liveViewSyncKey,
  type AgentViewEnvelope,
  type CaptureState,
  type LiveInsightAgentBackend,
  type LiveViewSync,
  type SyncLease,
  type ViewQueryKey
} from '#packages/live-insights/index.ts'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'
import { refreshMeetingTranscripts } from '../../meeting-records/use-meeting-transcript.ts'
import { liveInsightAgentCapture } from '../../recording/capture-reports/live-insight-agent-capture.ts'
import { isNativeCaptureActiveFor } from '../../recording/state/native-capture.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { isSignedInAccount, latestViews, noteSignedInAccount, registry, type Account } from './live-view-syncs.ts'

/** The recording store also changes with every audio level and every partial. */
const CAPTURE_FIELDS = ['meetingId', 'status', 'isReconnecting', 'pausedMeetingId'] as const

export interface LiveViewLease extends SyncLease {
  /** Where the sync writes the view. */
  queryKey: ViewQueryKey
}

interface WantedView {
  backend: LiveInsightAgentBackend
  account: Account
  meetingId: string
  queryClient: QueryClient
}

/** A lease on the meeting's one sync, which writes each view into the query cache. */
export function acquireLiveViewSync({ backend, account, meetingId, queryClient }: WantedView): LiveViewLease {
  // Comes before the sync can be created, because `isCurrentAccount` compares with the account
  // noted last. Once another account is noted, it answers false for this sync.
  noteSignedInAccount(account)
  const queryKey = liveInsightAgentViewQueryKey({ sourceId: backend.sourceId, ...account, meetingId })
  const key = liveViewSyncKey(queryKey)

  // The former view has to be read before it is overwritten. Only a step from live to not live
  // counts as an end, so a first view that is already over, or a null one, refreshes nothing.
  function applyView(view: AgentViewEnvelope | null): void {
    const hasEnded = latestViews.get(key)?.is_live === true && view?.is_live === false
    latestViews.set(key, view)
    queryClient.setQueryData(queryKey, view)
    // What has ended may be a colleague's recording, and nothing else tells this page of that.
    if (!hasEnded) return
    invalidateMeetingCaches(queryClient)
    refreshMeetingTranscripts()
  }

  function create() {
    const { transport, connectRoom } = backend
    const sync = createLiveViewSync({ meetingId, transport, connectRoom, applyView, isCurrentAccount: () => isSignedInAccount(account) })
    const unbind = [...bindRecording(sync, meetingId), bindEnvironmentSignals({ sync, signals: { window, document } })]
    function dispose(): void {
      for (const end of unbind) end()
      latestViews.delete(key)
    }
    return { sync, dispose }
  }

  const lease = registry.acquire({ key, create })
  // The sync may be older than this lease and its cache entry gone. `has` is asked because null is
  // a stored view too.
  if (latestViews.has(key) && queryClient.getQueryData(queryKey) === undefined) queryClient.setQueryData(queryKey, latestViews.get(key))
  return { ...lease, queryKey }
}

function bindRecording(sync: LiveViewSync, meetingId: string): (() => void)[] {
  // Called once by hand, since the store's subscription reports only later changes.
  const setCapture = () => sync.setCapture(captureFor(meetingId))
  setCapture()
  return [
    useRecordingStore.subscribe((now, before) => CAPTURE_FIELDS.some((field) => now[field] !== before[field]) && setCapture()),
    liveInsightAgentCapture.onFinish((finishedMeetingId) => {
      if (finishedMeetingId !== meetingId) return
      setCapture()
      sync.nudge('capture')
    })
  ]
}

function captureFor(meetingId: string): CaptureState {
  // An active capture wins over a pause. A paused meeting that has finished gives 'none', even
  // while the store still names it.
  if (isNativeCaptureActiveFor(meetingId)) return 'recording'
  return useRecordingStore.getState().pausedMeetingId === meetingId && !liveInsightAgentCapture.hasFinished(meetingId) ? 'paused' : 'none'
}
