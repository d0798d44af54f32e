import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, screen, within } from '@testing-library/react'
import { onTestFinished, vi } from 'vitest'
import { setCurrentMainWindow } from '#main/core/main-window/current-main-window.ts'
import { permissions } from '#main/core/permissions/permissions.ts'
import { preferencesService } from '#main/core/preferences/preferences-service.ts'
import { AUTH_EVENTS, authEmitter } from '#main/core/session/auth-events.ts'
import { settings } from '#main/core/storage.ts'
import { calls } from '#main/meetings/call/calls.ts'
import type { DetectedProcess } from '#main/meetings/detection/detection-update.ts'
import { meetingDetectionService } from '#main/meetings/detection/meeting-detection-service.ts'
import { registerRecordingHandlers } from '#main/recording/recording-handlers.ts'
import { recordingService } from '#main/recording/recording-service.ts'
import { notificationManager } from '#main/windows/notices/notification-manager.ts'
import { registerNotificationAdapters } from '#main/windows/notices/notification-adapters.ts'
import { registerNotificationHandlers } from '#main/windows/notices/meeting-closed-notifier.ts'
import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import { pageChannels } from '#native/shell/page-channels.ts'
import type { BridgeShell } from '#shared/channels/bridge-shell.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { RecordingInterruption, RecordingNeed } from '#shared/recording/recording-events.ts'
import type { ApiFetchRequest, ApiFetchResponse, AttachTextBody } from '#packages/openapi-client/operations/index.ts'
import createDesktopBridge from '../../bridges/main-window.ts'
import { answer } from '../../renderer/app/base/testing/fake-desktop-bridge.ts'
import { closePage, renderSignedIn } from '../../renderer/app/base/testing/signed-in-page.tsx'
import { useAuth } from '../../renderer/app/base/session/use-auth.ts'
import { RecordingReplacementDialog } from '../../renderer/app/features/dock/island/recording-replacement-dialog.tsx'
import { useRecordingStoreAdapter } from '../../renderer/app/features/dock/widget/use-recording-store-adapter.ts'
import { useCurrentRouteMeetingId } from '../../renderer/app/features/meeting-records/meeting-route-id.ts'
import { NotRecordingNotice } from '../../renderer/app/features/meetings/page/local-first/not-recording-notice.tsx'
import { makeMeetingOf } from '../../renderer/app/features/meetings/page/local-first/provision-draft.ts'
import { useHandOver } from '../../renderer/app/features/meetings/page/local-first/use-hand-over.ts'
import { useProvisioning } from '../../renderer/app/features/meetings/page/local-first/use-provisioning.ts'
import { evictAllLocalNoteDrafts } from '../../renderer/app/features/notes/drafts/draft-registry.ts'
import type { LocalNoteDraft } from '../../renderer/app/features/notes/drafts/local-note-draft.ts'
import { getLocalNoteDraftForMeetingRoute } from '../../renderer/app/features/notes/drafts/open-draft.ts'
import { useDraftFacts } from '../../renderer/app/features/notes/drafts/use-draft-facts.ts'
import { useMeetingRouteDraft } from '../../renderer/app/features/notes/drafts/use-meeting-route-draft.ts'
import { useRecordingIpcListeners } from '../../renderer/app/features/recording/listening/use-recording-ipc-listeners.ts'
import { useNotificationIpcListeners } from '../../renderer/app/features/recording/notices/use-notification-ipc-listeners.ts'
import { useAdhocRecordingState } from '../../renderer/app/features/recording/starting/use-adhoc-recording-state.ts'
import { useCreateAdhocMeeting } from '../../renderer/app/features/recording/starting/use-create-adhoc-meeting.ts'
import { useNoteRequests } from '../../renderer/app/features/recording/starting/use-note-requests.ts'
import { useStartCalendarEventRecording } from '../../renderer/app/features/recording/starting/use-start-calendar-event-recording.ts'
import { type ActiveRecording, useActiveRecordingStore } from '../../renderer/app/features/recording/state/active-recording-store.ts'
import { useOwnRecordingsStore } from '../../renderer/app/features/recording/state/own-recordings-store.ts'
import { useRecordingReplacementStore } from '../../renderer/app/features/recording/state/recording-replacement-store.ts'
import { useRecordingStore } from '../../renderer/app/features/recording/state/recording-store.ts'
import { useShownRecording } from '../../renderer/app/features/recording/state/use-shown-recording.ts'
import { WaitingRecordingBanner } from '../../renderer/app/features/recording/waiting-recording-banner.tsx'
import { UpdateListener } from '../../renderer/app/features/updates/update-listener.tsx'
import { performAuthReset } from '../../renderer/app/window/sign-out/auth-reset.ts'
import { finishWork } from '../../renderer/app/window/sign-out/finish-work.ts'
import { MainProcess } from './main-process.ts'
import { microphone } from './scripted-microphone.ts'

/** Apps that can hold the microphone, by their ids. The last one is on no list. */
export const APPS = {
  zoom: 'us.zoom.xos',
  'zoom helper': 'us.zoom.ZoomHybridConf',
  teams: 'com.microsoft.teams2',
  slack: 'com.tinyspeck.slackmacgap',
  chrome: 'com.google.Chrome',
  firefox: 'org.mozilla.firefox',
  phone: 'com.acme.phone'
}
export type App = keyof typeof APPS

/** A meeting of the calendar, whose times are given in minutes from now. */
interface PlannedMeeting {
  id: string
  from: number
  to: number
  provider?: string
  /** A colleague has recorded it on their own computer, and left just now. */
  wasLeftByColleague?: boolean
}

app.setPath('userData', mkdtempSync(join(tmpdir(), 'played-computer-')))
await registerRecordingHandlers()
registerNotificationHandlers()

/** Lets so much time pass. */
export const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))

/**
 * The page's own code and the real recording service, joined by the real bridge and its channels, with a scripted microphone and a
 * small backend. The clock is the test's, so that hours pass at once.
 */
export class PlayedComputer {
  /** Does the page reach the backend? "silence" takes 30 s to fail, as the main process's requests do. */
  backend: 'answers' | 'silence' | 'unreachable' = 'answers'
  /** What the backend refuses, by the end of its address, with the status that it answers. */
  readonly refusals = new Map<string, [status: number, type: string]>()
  /** How long its answers take, by the end of their address. */
  readonly delays = new Map<string, number>()
  /** What the backend has of each meeting. */
  readonly transcripts: Record<string, string[]> = {}
  /** What the last summary of each meeting is of. */
  readonly summaries: Record<string, string[]> = {}
  /** When each sentence was said, as the backend dates it. */
  readonly datedAt: Record<string, number> = {}
  readonly requests: string[] = []
  /** Why recordings ended by themselves, as their users are told on the notices over all windows. */
  readonly autoStops: string[] = []
  /** Whether such notices come, too, beside those of `followMeetings`. */
  tellsOfEnds = false
  #window!: AppWindow
  #controls!: Controls
  #dock!: DockControls
  readonly #sessions = new Map<string, { meetingId: string; isOpen: boolean; beganAt: number; endedAt?: number }>()
  readonly #listeners = new Map<string, Set<(...values: never[]) => void>>()
  readonly #segmentIds = new Set<string>()
  readonly #messages: (() => void)[] = []
  readonly #mainProcess: MainProcess
  #atMicrophone: App[] = []
  #noteCount = 0
  #router: ReturnType<typeof createPageRouter> | undefined

  readonly #polls: NodeJS.Timeout
  /** What its user's recordings wait for. */
  #waiting: RecordingInterruption[] = []
  readonly #noteWaiting = (news: RecordingInterruption[]) => void (this.#waiting = news)

  /** Signed in, on the home page, unless that is still to be opened. It ends with the test. */
  static async start({ isPageOpen = true } = {}): Promise<PlayedComputer> {
    const computer = new PlayedComputer()
    onTestFinished(() => computer.end())
    if (isPageOpen) await computer.openPage()
    return computer
  }

  /** Its window is still empty. There is one at a time, until its `end`. */
  constructor() {
    // The same on every run, so that a walk can be repeated.
    vi.useFakeTimers({ now: new Date(2027, 0, 4, 10) })
    let random = 1
    vi.spyOn(Math, 'random').mockImplementation(() => (random = (random * 48_271) % 0x7fff_ffff) / 0x7fff_ffff)
    this.#mainProcess = new MainProcess()
    microphone.repair()
    for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
    vi.spyOn(meetingDetectionService, 'start').mockImplementation(() => {})
    vi.spyOn(meetingDetectionService, 'stop').mockImplementation(() => {})
    for (const [name, value] of Object.entries({ token: 'token', userId: 'ann', orgId: 'acme', userEmail: '' }))
      settings().set(`auth.${name}`, value)
    vi.spyOn(permissions, 'arePermissionsGranted').mockImplementation(async () => microphone.isPluggedIn)
    for (const store of [useRecordingStore, useActiveRecordingStore]) store.getState().reset()
    useRecordingReplacementStore.getState().clear()
    useOwnRecordingsStore.setState({ byMeetingId: {} })
    calls.all = []
    for (const known of ['meetings', 'datedUntil']) settings().delete(`recording.${known}`)
    this.#polls = setInterval(() => this.#poll(), 1000)
    recordingService.on('recording:interruption', this.#noteWaiting)
    this.#openWindow()
  }

  async end(): Promise<void> {
    closePage()
    this.setOnline(true)
    await Promise.all([recordingService.stopRecording(), pass(120_000)])
    clearInterval(this.#polls)
    // What its user has left goes with them.
    for (const { meetingId } of this.#waiting) recordingService.recordings.discard(meetingId!)
    recordingService.off('recording:interruption', this.#noteWaiting)
    settings().set('auth.userId', 'ben')
    authEmitter.emit(AUTH_EVENTS.LOGIN_SUCCESS)
    evictAllLocalNoteDrafts()
    vi.restoreAllMocks()
    vi.useRealTimers()
  }

  /** The user is signed in, and the page listens from now on. */
  async openPage(): Promise<void> {
    const window = this.#window
    const invoke = async (channel: string, ...values: unknown[]) => {
      await this.#mainProcess.standstill
      const reply = await this.#answer(window, channel, values)
      await this.#mainProcess.standstill
      // Each message between the processes is a task of its own.
      return await new Promise((resolve) => setTimeout(resolve, 0, structuredClone(reply)))
    }
    const shell = {
      hostPlatform: 'win32',
      invoke,
      send: async (channel: string, ...values: unknown[]) => {
        await this.#mainProcess.standstill
        pageChannels.post(window, channel, values)
      },
      on: (channel: string, listener: (...values: never[]) => void) => this.#listen(channel, listener)
    }
    vi.stubGlobal('desktopBridge', createDesktopBridge(shell as unknown as BridgeShell))
    this.#router = createPageRouter(
      (controls) => void (this.#controls = controls),
      (dock) => void (this.#dock = dock)
    )
    renderSignedIn(<RouterProvider router={this.#router} />)
    await pass(100)
  }

  /** The address of the open page. */
  get path(): string {
    return this.#router!.state.location.pathname
  }

  /** The open note, if it began on this computer. */
  get openDraft(): LocalNoteDraft | null {
    return getLocalNoteDraftForMeetingRoute('acme', 'ann', this.path.split('/').at(-1)!)
  }

  /** What the top bar shows on the other pages. */
  get recordedMeeting(): ActiveRecording {
    return this.#controls.shown
  }

  /** What the page says that a recording waits for. */
  get waitsFor(): RecordingNeed | null | undefined {
    return useRecordingStore.getState().interruptions[0]?.waitsFor
  }

  /** Whether it says that nothing more is heard, and what was said is still to be written down. */
  get isOver(): boolean {
    return useRecordingStore.getState().interruptions[0]?.isOver === true
  }

  /** The meetings that the backend takes for being recorded. */
  get openSessions(): string[] {
    return [...this.#sessions.values()].flatMap(({ meetingId, isOpen }) => (isOpen ? [meetingId] : []))
  }

  /** The words on the page's notices. */
  get notices(): string[] {
    return [...document.querySelectorAll('[data-sonner-toast]:not([data-removed="true"])')].map(({ textContent }) => textContent)
  }

  async open(path: string): Promise<void> {
    await act(() => this.#router!.navigate({ to: path }))
    await pass(10)
  }

  /** "New note", wherever it is pressed. */
  async pressNewNote(): Promise<void> {
    void this.#controls.createAndNavigate()
    await pass(100)
  }

  /** "Take notes" on a meeting of the calendar, or on the notice of its call. */
  async pressTakeNotes(meetingId: string): Promise<void> {
    void this.#controls.startRecordingAndNavigate(meetingId, meetingId, 'dock')
    await pass(100)
  }

  /** The dock's button on the open meeting's page. */
  async press(button: 'start' | 'stop'): Promise<void> {
    void (button === 'start' ? this.#dock.startRecording() : this.#dock.stopRecording())
    await pass(100)
  }

  /** The button of the open new note's notice that nothing is being recorded. */
  async pressStartMeeting(): Promise<void> {
    screen.getByRole('button', { name: 'Start meeting' }).click()
    await pass(100)
  }

  /** The button of the notice that something is not written down yet. */
  async pressDiscard(): Promise<void> {
    screen.getByRole('button', { name: 'Discard' }).click()
    await pass(100)
    within(screen.getByRole('alertdialog')).getByRole('button', { name: 'Discard' }).click()
    await pass(100)
  }

  async pressLogOut(): Promise<void> {
    void this.#controls.logout()
    await pass(1000)
  }

  /** What the main process does for that. */
  async signInAs(userId: string): Promise<void> {
    settings().set('auth.userId', userId)
    authEmitter.emit(AUTH_EVENTS.LOGIN_SUCCESS)
    await pass(100)
  }

  /** A new version of the app is there. */
  async downloadUpdate(): Promise<void> {
    this.#send(IPC_CHANNELS.UPDATE_DOWNLOADED, [{ version: '99.0.0' }])
    await pass()
    await pass(100)
  }

  /** The network goes, or comes back. */
  setOnline(isOnline: boolean): void {
    this.backend = isOnline ? 'answers' : 'unreachable'
    this.#mainProcess.do(() => microphone.setGatewayThere(isOnline))
    if (isOnline) dispatchEvent(new Event('online'))
  }

  /** A meeting app takes the microphone, or lets go of it. */
  async setInCall(isInCall: boolean): Promise<void> {
    this.hold(...(isInCall ? (['zoom'] as const) : []))
    await pass(2000)
  }

  /** These apps, and no others, use the microphone from now on. */
  hold(...apps: App[]): void {
    this.#atMicrophone = apps
  }

  /** The calendar's reminders and the offers to take notes come, as `notices` of `scripted-notices.ts`. */
  async followMeetings(...meetings: PlannedMeeting[]): Promise<void> {
    const now = Date.now()
    const at = (minutes: number) => new Date(now + minutes * 60_000).toISOString()
    const toEvent = ({ id, from, to, provider = 'Zoom', wasLeftByColleague }: PlannedMeeting) => ({
      data: { id: `event ${id}`, meeting_id: id, title: id, starts_at: at(from), ends_at: at(to), conferencing_provider: provider },
      related_records: {
        user_calendar_event__to__meeting: [
          { data: { id, meeting_url: 'https://zoom.us/j/1', ...(wasLeftByColleague ? leftBy('ben', now) : this.#endOf(id)) } }
        ]
      }
    })
    const isNear = ({ from }: PlannedMeeting) => from <= (Date.now() - now) / 60_000 + 10
    vi.stubGlobal('fetch', async () => Response.json({ list_data: meetings.filter(isNear).map(toEvent) }))
    preferencesService.setNotificationPreferences({ scheduledMeetings: true, meetingDetection: true })
    registerNotificationAdapters()
    notificationManager.startAll()
    onTestFinished(() => notificationManager.stopAll())
    await pass(10)
  }

  /** The lid is closed for so long: no timer runs, and the clock has moved on afterwards. */
  sleep(ms: number): void {
    vi.setSystemTime(Date.now() + ms)
  }

  /** The main process does nothing meanwhile: what is said and pressed reaches it afterwards. */
  async standStill(meanwhile: () => Promise<void>): Promise<void> {
    this.#mainProcess.standStill()
    microphone.standStill()
    // Moments don't count.
    await pass(1000)
    await meanwhile()
    microphone.goOn()
    this.#mainProcess.goOn()
    await pass(1)
  }

  #openWindow(): void {
    const page = { on: () => page, send: (channel: string, ...values: unknown[]) => this.#send(channel, values) }
    this.#window = { page, isDestroyed: false, isOutOfSight: false, on: () => {}, isFocused: true } as unknown as AppWindow
    setCurrentMainWindow(this.#window)
    notificationManager.setMainWindow(this.#window)
    recordingService.setMainWindow(this.#window)
  }

  #answer(window: AppWindow, channel: string, values: unknown[]): unknown {
    if (channel === IPC_CHANNELS.API_FETCH) return this.#fetch(values[0] as ApiFetchRequest)
    if (channel.startsWith('recording:')) return pageChannels.invoke(window, channel, values)
    if (channel === IPC_CHANNELS.NOTIFICATION_SCHEDULE_MEETING_CLOSED) {
      this.autoStops.push((values[0] as { reason: string }).reason)
      if (this.tellsOfEnds) return pageChannels.invoke(window, channel, values)
    }
    if (channel === IPC_CHANNELS.NOTE_DRAFT_LOAD) return null
    if (channel === IPC_CHANNELS.UPDATE_GET_CHANNEL) return 'latest'
    return channel === IPC_CHANNELS.NOTE_DRAFT_LIST_UNSENT ? [] : { success: true }
  }

  async #fetch({ url, body, timeoutMs = 30_000 }: ApiFetchRequest): Promise<ApiFetchResponse> {
    const path = url.split('?')[0]!
    this.requests.push(path.split('/').at(-1)!)
    if (this.backend === 'unreachable') return { ...answer(0, {}, true), isUnsent: true }
    for (const end = Date.now() + timeoutMs; this.backend === 'silence'; await new Promise((resolve) => setTimeout(resolve, 100)))
      if (Date.now() >= end) return answer(0, {}, true)
    const delay = [...this.delays].find(([ending]) => path.endsWith(ending))?.[1]
    if (delay) await new Promise((resolve) => setTimeout(resolve, delay))
    const refusal = [...this.refusals].find(([ending]) => path.endsWith(ending))?.[1]
    if (refusal) return answer(refusal[0], { body: { error_response_type: refusal[1] } })
    return this.#reply(path, JSON.parse(body ?? '{}') as Record<string, string>)
  }

  #reply(path: string, body: Record<string, string>): ApiFetchResponse {
    const sessions = [...this.#sessions]
    if (path.endsWith('/_create_adhoc')) return answer(200, { meeting_id: `note-${++this.#noteCount}` })
    if (path.endsWith('/start')) {
      if (this.openSessions.includes(body.meeting_id!)) return answer(409, { body: { error_response_type: 'CONFLICT' } })
      const session_id = crypto.randomUUID()
      this.#sessions.set(session_id, { meetingId: body.meeting_id!, isOpen: true, beganAt: Date.now() })
      return answer(200, { session_id, user_id: 'ann', status: 'RECORDING' })
    }
    if (path.endsWith('/end')) {
      const session = this.#sessions.get(body.session_id!)
      if (session) Object.assign(session, { isOpen: false, endedAt: Date.now() })
      return answer(200, { session_status: 'COMPLETED' })
    }
    if (path.endsWith('/active_local_session')) {
      const meetingId = path.split('/').at(-2)
      if (this.refusals.get('/start')?.[1] === 'CONFLICT') return answer(200, { session_id: 'of a colleague', user_id: 'ben' })
      const open = sessions.find(([, session]) => session.isOpen && session.meetingId === meetingId)
      return answer(200, open ? { session_id: open[0], user_id: 'ann' } : null)
    }
    if (path.endsWith('/_attach_text')) {
      const { meetingId, beganAt } = this.#sessions.get(body.reference_id!)!
      const { segment_id, start_ms } = (body as unknown as AttachTextBody).live_metadata!
      const id = `${body.reference_id}/${segment_id}`
      if (this.#segmentIds.has(id)) return answer(200, {})
      this.#segmentIds.add(id)
      ;(this.transcripts[meetingId] ??= []).push(body.text!)
      this.datedAt[body.text!] = beganAt + start_ms
      return answer(200, {})
    }
    if (path.endsWith('/_process_meeting_completion')) {
      this.summaries[body.meeting_id!] = [...(this.transcripts[body.meeting_id!] ?? [])]
      return answer(200, { success: true })
    }
    return path.endsWith('_list') ? answer(200, { list_data: [] }) : answer(404, {})
  }

  /** What a meeting's record says of its end. */
  #endOf(meetingId: string): ReturnType<typeof leftBy> | undefined {
    const sessions = [...this.#sessions.values()].filter((session) => session.meetingId === meetingId)
    const endedAt = sessions.some(({ isOpen }) => isOpen) ? undefined : sessions.at(-1)?.endedAt
    return endedAt === undefined ? undefined : leftBy('ann', endedAt)
  }

  #send(channel: string, values: unknown[]): void {
    const copies = structuredClone(values) as never[]
    // Messages keep their order, which timers of the same moment do not.
    this.#messages.push(() => this.#listeners.get(channel)?.forEach((listener) => listener(...copies)))
    setTimeout(() => act(() => this.#messages.shift()!()))
  }

  #listen(channel: string, listener: (...values: never[]) => void): () => void {
    const listeners = this.#listeners.get(channel) ?? new Set()
    this.#listeners.set(channel, listeners.add(listener))
    return () => void listeners.delete(listener)
  }

  #poll(): void {
    if (this.#mainProcess.standstill) return
    const apps = microphone.isPluggedIn ? this.#atMicrophone : []
    const [processes, otherProcesses] = [true, false].map((isKnown) =>
      apps
        .filter((app) => isKnown === (app !== 'phone'))
        .map((app) => ({ bundleId: APPS[app], pid: process.pid, deviceUID: '', deviceName: '' }))
    ) as [DetectedProcess[], DetectedProcess[]]
    meetingDetectionService.emit('update', { pollAt: Date.now(), processes, otherProcesses, activeInputCount: 1, isApiSupported: true })
  }
}

/** What a meeting's record says once its only recorder has left. */
function leftBy(userId: string, endedAt: number) {
  return { ended_at: new Date(endedAt).toISOString(), attendee_user_id_list: [userId] }
}

/** What stands on every page. */
function useControls() {
  return {
    ...useCreateAdhocMeeting(),
    ...useStartCalendarEventRecording(),
    ...useAuth({ finishWork, performAuthReset }),
    shown: useShownRecording()
  }
}

type Controls = ReturnType<typeof useControls>
type DockControls = ReturnType<typeof useAdhocRecordingState>

function createPageRouter(onControls: (controls: Controls) => void, onDock: (dock: DockControls) => void) {
  const root = createRootRoute({
    component: function Frame() {
      useRecordingIpcListeners(makeMeetingOf)
      useRecordingStoreAdapter()
      useNotificationIpcListeners()
      useNoteRequests()
      onControls(useControls())
      const meetingId = useCurrentRouteMeetingId()
      return (
        <>
          <RecordingReplacementDialog />
          <WaitingRecordingBanner />
          <UpdateListener />
          {meetingId && <MeetingPage key={meetingId} meetingId={meetingId} />}
          {meetingId && <Dock key={`dock ${meetingId}`} meetingId={meetingId} onDock={onDock} />}
        </>
      )
    },
    notFoundComponent: () => null
  })
  const meeting = createRoute({ getParentRoute: () => root, path: '/meetings/$meetingId' })
  return createRouter({ routeTree: root.addChildren([meeting]), history: createMemoryHistory() })
}

function Dock({ meetingId, onDock }: { meetingId: string; onDock: (dock: DockControls) => void }) {
  onDock(useAdhocRecordingState(meetingId))
  return null
}

function MeetingPage({ meetingId }: { meetingId: string }) {
  const local = useMeetingRouteDraft(meetingId, undefined)
  return local.state === 'found' ? <NewNote draft={local.draft} /> : null
}

/** All of a new note's page that has to do with its recording. */
function NewNote({ draft }: { draft: LocalNoteDraft }) {
  const facts = useDraftFacts(draft)
  const provisioning = useProvisioning(draft, facts)
  useHandOver(draft, facts.meetingId)
  return <NotRecordingNotice {...provisioning} />
}
