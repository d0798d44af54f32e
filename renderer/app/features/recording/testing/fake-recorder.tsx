/*
 * Plays the two sides that a recording page talks to: a main process behind the bridge and a
 * backend behind faked replies. begin, say and end change the state or outbox and send events; the
 * page answers through the main and backend mocks, which update outbox, openSession and done. A
 * FakeRecorder has to be created inside a running test, and openPage has to come before events
 * that the page is to hear at once, as send drops what has no listener. Time stands still until
 * pass moves it.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act } from '@testing-library/react'
import { onTestFinished, vi } from 'vitest'
import type { AttachTextBody } from '#packages/openapi-client/operations/index.ts'
import { windowKeyOf, type TranscriptPersisted } from '#packages/transcription-protocol/index.ts'
import type { IpcResult } from '#shared/channels/ipc-result.ts'
import type { FailedRecordingStart, RecordingTranscriptEvent, SpeechOrigin } from '#shared/recording/recording-events.ts'
import { NO_RECORDING, type RecordingMode } from '#shared/recording/recording-state.ts'
import type { ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import { SessionProvider } from '../../../base/session/session-provider.tsx'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { useRecordingIpcListeners } from '../listening/use-recording-ipc-listeners.ts'
import { DEFAULT_SUMMARY_TEMPLATE_ID } from '../../meeting-records/summary-view.ts'
import { forgetPresses } from '../starting/presses.ts'
import { useActiveRecordingStore } from '../state/active-recording-store.ts'
import { useRecordingReplacementStore } from '../state/recording-replacement-store.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { useRecordingWorkStore } from '../state/recording-work-store.ts'
import { useSummaryGenerationStore } from '../summaries/summary-generation-store.ts'
import { WaitingRecordingBanner } from '../waiting-recording-banner.tsx'

const NOTE = { dca__note__to__meeting: [{ data: { id: 'n1' } }] }

/**
 * Lets a mock answer at once or with a promise, so that a test can put never or noAnswer in a
 * route's place.
 */
type Reply = ApiFetchResponse | Promise<ApiFetchResponse>

const makeNoMeeting = async () => {}

/** What never answers. */
export const never = () => new Promise<never>(() => {})

/** A backend that never answers: the main process gives the request up. */
export const noAnswer = () => new Promise<ApiFetchResponse>((resolve) => setTimeout(resolve, 30_000, answer(0, {}, true)))

/** Lets so much time pass. */
export const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))

/** A main process with its outbox and a backend with its sessions, behind the page's bridge. The clock is the test's. */
export class FakeRecorder {
  state = NO_RECORDING
  /** The finals that the page has not acknowledged. */
  outbox: RecordingTranscriptEvent[] = []
  /** What the backend has done, in its order. */
  readonly done: string[] = []
  readonly attached: AttachTextBody[] = []
  /** The open session, on whichever meeting. */
  openSession: { session_id: string; user_id: string } | null = null
  /** When the summary of "m1" was written. */
  summarizedAt: string | null = null
  /**
   * One listener per event name: a later subscription replaces the earlier one.
   */
  readonly #listeners = new Map<string, (event: object) => void>()
  /**
   * The session that the page last noted; startRecording falls back to it when called without a
   * session id.
   */
  #mirroredSession: string | null = null
  /**
   * Finals said since the recording began. It gives positions, default start times and
   * sessionBeganMs, and begin sets it back to 0.
   */
  #count = 0

  readonly backend = {
    attach: vi.fn((body: AttachTextBody): Reply => {
      this.attached.push(body)
      return this.#do(`save ${body.text}`, {})
    }),
    start: vi.fn((): Reply => {
      this.openSession = { session_id: crypto.randomUUID(), user_id: 'ann' }
      return this.#do('start', { ...this.openSession, status: 'RECORDING' })
    }),
    end: vi.fn(({ session_id }: { session_id: string }): Reply => {
      // Another session's id gets a 404 and leaves both the open session and done as they were.
      if (session_id !== this.openSession?.session_id) return answer(404, { body: { error_response_type: 'NOT_FOUND' } })
      this.openSession = null
      return this.#do('end', { session_status: 'COMPLETED' })
    }),
    complete: vi.fn((): Reply => this.#do('complete', { success: true })),
    quickIntel: vi.fn((): Reply => answer(200, { title: 'Pricing', summary: 'About the price.' })),
    rename: vi.fn(({ title }: { title: string }): Reply => this.#do(`rename ${title}`, { title }))
  }

  readonly main = {
    getState: vi.fn(async () => this.state),
    getDiagnostics: async () => ({}),
    noteLocalSessionId: vi.fn(async (sessionId: string | null, lostSessionId?: string) => {
      this.#mirroredSession = sessionId
      // After three sentences a lost session id is answered with 3 × 1000 = 3000 ms; without a
      // lost id the field is absent.
      return { success: true, ...(lostSessionId && { sessionBeganMs: this.#count * 1000 }) }
    }),
    notifyTranscriptPersisted: vi.fn(async ({ window }: TranscriptPersisted) => {
      // Matched by the receipt in origin and not by window, which is null for a windowless final;
      // such a final can therefore still be acknowledged.
      this.outbox = this.outbox.filter((final) => windowKeyOf(final.origin!.receipt) !== windowKeyOf(window))
    }),
    startRecording: vi.fn(
      async (meetingId: string, mode: RecordingMode, _terms?: string[], title?: string, sessionId?: string): Promise<IpcResult> => {
        this.begin(meetingId, sessionId ?? this.#mirroredSession, mode, title)
        return { success: true }
      }
    ),
    hearAhead: vi.fn(async () => ({ success: true })),
    discard: vi.fn(async () => ({ success: true })),
    startLater: vi.fn(async ({ lacked }: FailedRecordingStart) => ({ success: true, isWaiting: lacked !== undefined })),
    stopRecording: vi.fn(async (meetingId?: string): Promise<IpcResult> => {
      // A call without a meeting id stops whatever runs; the id of another meeting changes
      // nothing, yet still gets success.
      if ([undefined, this.state.currentMeetingId].includes(meetingId)) this.end('onRecordingEnded')
      return { success: true }
    })
  }

  readonly reportOnline = vi.fn()
  /**
   * Sends the unacknowledged finals again, oldest first. It walks a copy, so changes to the outbox
   * made by a listener do not disturb the pass.
   */
  readonly signalReady = vi.fn(() => this.outbox.slice().forEach((final) => this.send('onRealtimeTranscript', final)))
  readonly scheduleMeetingClosed = vi.fn(async () => ({ success: true }))

  constructor() {
    vi.useFakeTimers()
    for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
    // These stores are module state that outlives a test, so leftovers of an earlier recording are
    // cleared before the page is opened.
    for (const store of [useRecordingStore, useActiveRecordingStore]) store.getState().reset()
    forgetPresses()
    useRecordingReplacementStore.getState().clear()
    useSummaryGenerationStore.setState({ requestedAtByMeetingId: {} })
    useRecordingWorkStore.setState({ endings: [] })
    // The 120 seconds have to run while the timers are still fake, and they outlast the 30 of
    // noAnswer. The real clock comes back last.
    onTestFinished(async () => {
      // The page has gone by now; what it had begun runs out.
      await pass(120_000)
      vi.useRealTimers()
    })

    const subscribeTo = (name: string) => (listener: (event: object) => void) => {
      this.#listeners.set(name, listener)
      return () => this.#listeners.delete(name)
    }
    // Names that main defines reach its mocks; any other name becomes a subscription under that
    // name. A misspelt method therefore yields a subscriber and not an error.
    const recording = new Proxy(this.main, { get: (main, name: string) => Reflect.get(main, name) ?? subscribeTo(name) })
    // The routes hold these very functions, so a test changes a reply by giving the mock another
    // implementation. The arrow handlers below read openSession, summarizedAt and attached when
    // they are called.
    const { attach, start, end, complete, quickIntel, rename } = this.backend
    fakeReplies(
      {
        _attach_text: attach,
        '/start': start,
        '/end': end,
        _process_meeting_completion: complete,
        'meeting-quick-intel': quickIntel,
        '/meetings/m1': rename,
        '/meetings/_list': () => answer(200, { list_data: [{ data: { id: 'm1', title: 'Demo' }, related_records: NOTE }] }),
        '/views/_list': () =>
          answer(200, [{ template_id: DEFAULT_SUMMARY_TEMPLATE_ID, content: this.summarizedAt, content_updated_at: this.summarizedAt }]),
        active_local_session: () => answer(200, this.openSession),
        '/transcripts': () => answer(200, { transcript_sentences: this.attached })
      },
      {
        recording,
        signalReady: this.signalReady,
        reportOnline: this.reportOnline,
        notification: { scheduleMeetingClosed: this.scheduleMeetingClosed }
      }
    )
  }

  /** Opens a page that listens, and that uses a hook. */
  async openPage<Result>(useHook: () => Result = () => undefined as Result, userId = 'ann') {
    const hook = { current: undefined as Result }
    function Page() {
      useRecordingIpcListeners(makeNoMeeting)
      hook.current = useHook()
      return <WaitingRecordingBanner />
    }
    const routeTree = createRootRoute({ component: Page, notFoundComponent: () => null })
    const router = createRouter({ routeTree, history: createMemoryHistory() })
    const { unmount } = renderSignedIn(
      <SessionProvider session={{ user: { id: userId }, organization_id: 'acme' }}>
        <RouterProvider router={router} />
      </SessionProvider>
    )
    await pass(1)
    return { hook, router, unmount }
  }

  send(subscription: string, event: object): void {
    this.#listeners.get(subscription)?.(event)
  }

  /** Begins to record "m1" in an open session. Answers with the session. */
  record(title?: string): string {
    // Opened here directly and not through backend.start, so done gets no 'start'.
    this.openSession = { session_id: crypto.randomUUID(), user_id: 'ann' }
    this.begin('m1', this.openSession.session_id, 'adhoc', title)
    return this.openSession.session_id
  }

  begin(meetingId: string, sessionId: string | null, recordingMode: RecordingMode = 'adhoc', meetingTitle: string | null = null): void {
    const [windowId, startedAt] = [crypto.randomUUID(), Date.now()]
    this.#count = 0
    // The state is set before the event goes out, so a listener that asks getState sees the new
    // recording. The outbox is left alone: finals of an earlier recording stay unacknowledged.
    this.state = {
      ...NO_RECORDING,
      isRecording: true,
      currentWindowId: windowId,
      startedAt,
      currentMeetingId: meetingId,
      recordingMode,
      sessionId
    }
    this.send('onRecordingStarted', { windowId, startedAt, meetingId, meetingTitle, recordingMode, sessionId })
  }

  end(subscription: 'onRecordingEnded' | 'onAutoStopped', details: object = {}): void {
    // Read before the reset, as the event must still name the window and meeting that ended.
    const { currentWindowId: windowId, currentMeetingId: meetingId } = this.state
    this.state = NO_RECORDING
    this.send(subscription, { windowId, meetingId, ...details })
  }

  /** Somebody finishes a sentence: the recording's next, unless the test says otherwise. */
  say(
    text: string,
    {
      startTime,
      isWindowless,
      isHost = false,
      ...origin
    }: Partial<SpeechOrigin> & { startTime?: number; isWindowless?: boolean; isHost?: boolean } = {}
  ): void {
    const { currentWindowId, currentMeetingId: meetingId, sessionId } = this.state
    const [position, windowId] = [++this.#count, origin.windowId ?? currentWindowId ?? '']
    // Times are fractional by default: position 1 starts at 1000.4 and ends 500.2 later, at
    // 1500.6. A given start time is kept, even 0.
    startTime ??= position * 1000 + 0.4
    // Uses the chosen window id, so receipt and origin agree. windowSequence follows the running
    // count even when a test overrides the position in origin.
    const window = { streamId: windowId, providerEpoch: 0, track: 1, windowSequence: position } as const
    const final: RecordingTranscriptEvent = {
      segment: { id: text, speaker: 'Speaker 2', text, startTime, endTime: startTime + 500.2, isHost, words: [] },
      isPartial: false,
      window: isWindowless ? null : window,
      origin: {
        receipt: window,
        windowId,
        meetingId,
        meetingTitle: 'Demo',
        startedAt: Date.now(),
        sessionId,
        sessionBeganMs: 0,
        position,
        isAbandoned: false,
        isOnDisk: true,
        ...origin
      }
    }
    // Stored before it is sent, so an acknowledgement made while the listener runs finds the
    // final.
    this.outbox.push(final)
    this.send('onRealtimeTranscript', final)
  }

  /**
   * Notes the deed when the request is handled, so done shows the order of handling. quickIntel
   * and a refused end do not pass through here.
   */
  #do(what: string, reply: object): ApiFetchResponse {
    this.done.push(what)
    return answer(200, reply)
  }
}
