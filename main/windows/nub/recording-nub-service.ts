/*
 * Runs the nub from one set of facts: the followed recording, the sign-in, the always-visible
 * preference and the state of the main window. Events change a fact and then call #sync or
 * #syncNubVisibility, which compare what should be on screen with what is, so handlers need not
 * know the earlier state. Presses in the nub, in the transcript preview and in the main page come
 * back over IPC, through listeners that exist from the first main window until cleanup. The
 * preview and the source picker ask this class for their place beside the nub, and have none while
 * there is no nub.
 */
import * as z from 'zod'
import type { AppWindow } from '#native/shell/app-window.ts'
import { screens } from '#native/shell/screens.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { NubTranscriptState } from '#shared/windows/live-transcript.ts'
import type { NubSnapshot, NubTranscriptHover } from '#shared/windows/recording-nub.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { detach } from '../../core/detach.ts'
import { logger } from '../../core/log/logger.ts'
import { showMainWindow } from '../../core/main-window/main-window.ts'
import { preferencesService } from '../../core/preferences/preferences-service.ts'
import { AUTH_EVENTS, authEmitter } from '../../core/session/auth-events.ts'
import { hasStoredToken } from '../../core/session/stored-session.ts'
import { RECORDING_SERVICE_EVENTS } from '../../recording/recording-broadcaster.ts'
import { recordingService } from '../../recording/recording-service.ts'
import { askForNotes } from '../ask-for-notes.ts'
import { isLiveWindow } from '../auxiliary/auxiliary-window.ts'
import { AuxiliaryWindowListeners } from '../auxiliary/auxiliary-window-listeners.ts'
import { tellMainPage } from '../tell-main-page.ts'
import { type FollowedRecorder, FollowedRecording } from './followed-recording.ts'
import { recordingNubTranscriptHoverSchema, recordingNubVideoStateSchema } from './nub-schemas.ts'
import { NubWindow } from './nub-window.ts'
import { RecordingNubSourcePicker, type CaptureSourceProvider } from './source-picker.ts'
import { TranscriptPreview } from './transcript-preview.ts'

const log = logger.child({ service: 'RecordingNub' })

/** A nub whose page has crashed comes back by itself, unless the one before it crashed within this time too. */
const CRASH_CALM_MS = 10_000

/**
 * Names only what the service needs from the recorder, so that any object with these members can
 * be passed to the constructor.
 */
type Recorder = FollowedRecorder & { stopRecording(meetingId?: string, pressedAt?: number): Promise<void> }

export interface SpeakerNamesPromptActions {
  allow(): void
  dismiss(): void
}

/** The small widget that stands in for the app while the main window is out of view: when it shows, and what its buttons do. */
export class RecordingNubService {
  readonly #recorder: Recorder
  readonly #recording: FollowedRecording
  /**
   * Both helpers get functions instead of values because the nub does not exist yet and may be
   * replaced later. Without a nub the bounds are undefined, and a side window then does not show
   * itself.
   */
  readonly #preview = new TranscriptPreview({ state: () => this.#getTranscriptState(), bounds: (height) => this.#nub?.sideBounds(height) })
  readonly #picker = new RecordingNubSourcePicker({
    bounds: (height) => this.#nub?.sideBounds(height),
    notify: (event) => sendToPage(this.#mainWindow, IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_EVENT, event)
  })
  /** What ends the listening to signing in and to the windows; empty until there is a main window. */
  #removals: (() => void)[] = []
  #mainWindow: AppWindow | undefined
  #nub: NubWindow | undefined
  /**
   * Minus infinity makes the first crash count as long after the previous one, so it is answered
   * by reopening.
   */
  #crashedAt = -Infinity
  #alwaysVisible = false
  #isAuthenticated = false
  /**
   * Allows one automatic opening of the picker per recording; #beginAnew resets it.
   */
  #hasPickerOpenedItself = false
  #showSpeakerNamesPrompt = false
  #speakerNamesPromptActions: SpeakerNamesPromptActions | undefined

  constructor(recorder: Recorder) {
    this.#recorder = recorder
    this.#recording = new FollowedRecording(recorder)
      .on('started', () => this.#beginAnew())
      .on('ended', () => {
        // #syncNubVisibility does nothing during a drag, so the drag has to end before #beginAnew
        // syncs. Otherwise the nub could stay on screen after its recording.
        this.#showSpeakerNamesPrompt = false
        this.#nub?.endDrag()
        this.#beginAnew()
      })
      .on('status', () => this.#broadcastSnapshot())
      .on('transcript', () => this.#preview.broadcastTranscriptState())
      .on('video', () => {
        // The preview is taller with a video (496) than without (317), so showing it again gives
        // it the right size. If nobody asked for the preview, it has no bounds and stays hidden.
        this.#broadcastSnapshot()
        this.#preview.side.show()
        this.#syncSourcePicker()
      })
    recorder.on(RECORDING_SERVICE_EVENTS.MAIN_WINDOW_CHANGED, (window) => this.#adopt(window))
    recorder.on(RECORDING_SERVICE_EVENTS.CLEANUP, () => this.#cleanup())
  }

  setCaptureSourceProvider(provider: CaptureSourceProvider): void {
    this.#picker.setProvider(provider)
  }

  setAlwaysVisible(isVisible: boolean): void {
    this.#alwaysVisible = isVisible
    this.#syncNubVisibility()
  }

  setSpeakerNamesPrompt(show: boolean): void {
    // An unchanged value is not broadcast, since the transcript state can be large.
    if (show === this.#showSpeakerNamesPrompt) return
    this.#showSpeakerNamesPrompt = show
    this.#preview.broadcastTranscriptState()
  }

  setSpeakerNamesPromptActions(actions: SpeakerNamesPromptActions): void {
    this.#speakerNamesPromptActions = actions
  }

  /**
   * Runs for each new main window. The IPC is set up only for the first one after start or
   * cleanup, because the listeners look the main window up when they need it. Video state and
   * picker are dropped because both depend on the page of the window before.
   */
  #adopt(window: AppWindow): void {
    if (this.#removals.length === 0) this.#initializeIpc()
    this.#mainWindow = window
    this.#isAuthenticated = hasStoredToken()
    this.#recording.forgetVideo()
    this.#picker.discard()
    // Whether a recording needs the nub depends on the main window's focus and visibility, so each
    // of these changes leads to a new decision.
    for (const event of ['focus', 'blur', 'show', 'hide', 'closed'] as const) window.on(event, () => this.#sync())
    this.#syncNubVisibility()
  }

  #initializeIpc(): void {
    this.#alwaysVisible = preferencesService.getNotificationPreferences().floatingWidgetVisible
    // Looked up at the moment of the press: a press that arrives after the prompt was withdrawn
    // finds no actions and does nothing.
    const prompt = () => (this.#showSpeakerNamesPrompt ? this.#speakerNamesPromptActions : undefined)
    // Each group is given a function that finds its window, as nub, preview and main window can
    // all be made or replaced after this point.
    const listeners = [
      new AuxiliaryWindowListeners(() => this.#nub?.window)
        .answer(IPC_CHANNELS.RECORDING_NUB_GET_SNAPSHOT, () => this.#currentSnapshot())
        .on(IPC_CHANNELS.RECORDING_NUB_OPEN_MEETING, () => this.#openMeeting())
        .on(IPC_CHANNELS.RECORDING_NUB_OPEN_KIROA, () => detach(showMainWindow(), 'show the main window'))
        .onPayload(IPC_CHANNELS.RECORDING_NUB_STOP_RECORDING, z.optional(z.number()), (pressedAt) => this.#stopRecording(pressedAt))
        .on(IPC_CHANNELS.RECORDING_NUB_CREATE_NOTE, () => detach(askForNotes(IPC_CHANNELS.RECORDING_NUB_CREATE_NOTE), 'start a new note'))
        .onPayload(IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_HOVER, recordingNubTranscriptHoverSchema, (hover) => this.#noteHover(hover))
        .on(IPC_CHANNELS.RECORDING_NUB_VIDEO_CONTROL, () => this.#openPicker({ auto: false })),
      new AuxiliaryWindowListeners(() => this.#preview.side.window)
        .answer(IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_GET_STATE, () => this.#getTranscriptState())
        .on(IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_CLOSE, () => this.#preview.hideTranscriptWindow())
        .on(IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_OPEN_MEETING, () => this.#isUsersRecording && this.#openMeeting())
        .on(IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_ALLOW_ACCESSIBILITY, () => prompt()?.allow())
        .on(IPC_CHANNELS.RECORDING_NUB_TRANSCRIPT_DISMISS_SPEAKER_NAMES, () => prompt()?.dismiss()),
      new AuxiliaryWindowListeners(() => this.#mainWindow).onPayload(
        IPC_CHANNELS.RECORDING_NUB_UPDATE_VIDEO_STATE,
        recordingNubVideoStateSchema,
        (state) => this.#recording.updateVideo(state)
      )
    ]
    this.#picker.registerIpc()
    // A filled list also marks the service as running: #adopt and #shouldShowNub both test its
    // length.
    this.#removals = [
      ...listeners.map((group) => () => group.teardown()),
      authEmitter.on(AUTH_EVENTS.LOGIN_SUCCESS, () => this.#noteUser(true)),
      authEmitter.on(AUTH_EVENTS.LOGOUT, () => this.#noteUser(false))
    ]
  }

  #cleanup(): void {
    // splice empties the list before anything is destroyed. #shouldShowNub is false from then on,
    // so the closing of the nub below cannot bring it back through #comeBack.
    for (const remove of this.#removals.splice(0)) remove()
    this.#preview.destroy()
    this.#picker.destroy()
    this.#nub?.window.destroy()
    this.#mainWindow = undefined
  }

  #noteUser(isAuthenticated: boolean): void {
    this.#isAuthenticated = isAuthenticated
    // Signing out drops what belongs to the user: video, transcript, prompt, picker and preview
    // window. The nub itself is judged afresh below.
    if (!isAuthenticated) {
      this.#recording.forgetVideo()
      this.#recording.forgetTranscript()
      this.#showSpeakerNamesPrompt = false
      this.#picker.discard()
      this.#preview.destroy()
    }
    this.#syncNubVisibility()
  }

  /**
   * Runs when a recording starts and when it ends. The old picker and preview go first, so that
   * #sync can open a picker for the new state.
   */
  #beginAnew(): void {
    this.#hasPickerOpenedItself = false
    this.#picker.discard()
    this.#preview.clear()
    this.#sync()
  }

  get #isUsersRecording(): boolean {
    return this.#isAuthenticated && this.#recording.snapshot !== undefined
  }

  /** A main window that the user has in view shows the recording itself. */
  get #shouldShowRecordingNub(): boolean {
    // A visible window without focus counts as out of view. With the main window on a second
    // screen and the user typing elsewhere, the nub is shown.
    return !isLiveWindow(this.#mainWindow) || !this.#mainWindow.isVisible || !this.#mainWindow.isFocused
  }

  get #shouldShowNub(): boolean {
    if (this.#removals.length === 0) return false
    // The preference needs a signed-in user but no recording, and holds even while the main window
    // has focus. A recording needs no preference, but gives way to a focused main window.
    return (this.#alwaysVisible && this.#isAuthenticated) || (this.#recording.snapshot !== undefined && this.#shouldShowRecordingNub)
  }

  #currentSnapshot(): NubSnapshot | null {
    // Idle is reported only when there is no recording and the nub is there by preference. The
    // result is null without a nub, since its docking is part of the snapshot.
    const shown = this.#recording.snapshot ?? (this.#alwaysVisible && this.#isAuthenticated && ({ mode: 'idle' } as const))
    return shown && this.#nub ? { ...shown, ...this.#nub.docking.snapshot } : null
  }

  #broadcastSnapshot(): void {
    const snapshot = this.#currentSnapshot()
    if (snapshot) sendToPage(this.#nub?.window, IPC_CHANNELS.RECORDING_NUB_SNAPSHOT, snapshot)
  }

  #getTranscriptState(): NubTranscriptState | null {
    const state = this.#recording.previewState
    return state ? { ...state, showSpeakerNamesPrompt: this.#showSpeakerNamesPrompt } : null
  }

  #sync(): void {
    this.#syncNubVisibility()
    this.#syncSourcePicker()
  }

  #syncNubVisibility(): void {
    // A nub in the user's hand is neither hidden nor shown; the drag-end handler calls this again
    // and catches up.
    if (this.#nub?.isDragging) return
    if (!this.#shouldShowNub) return this.#hideNub()
    this.#showNub().catch((error: unknown) => this.#shouldShowNub && log.warn('The nub could not be shown:', error))
  }

  #hideNub(): void {
    this.#hideSideWindows()
    this.#nub?.hide()
  }

  /**
   * What is wanted can change during both waits, so it is checked again after each. Concurrent
   * calls share one window, as nothing is awaited between the test for a nub and its creation.
   */
  async #showNub(): Promise<void> {
    await screens.ready()
    if (!this.#shouldShowNub) return
    const nub = (this.#nub ??= this.#createNubWindow())
    await nub.loaded
    // The nub may have closed, or been replaced, while its page loaded.
    if (nub !== this.#nub || !this.#shouldShowNub) return
    // Sent before showing, so that the nub does not appear with an outdated snapshot.
    this.#broadcastSnapshot()
    nub.show()
    this.#picker.resume()
  }

  #createNubWindow(): NubWindow {
    const nub = new NubWindow(() => this.#preview.bounds)
      .on('docking', () => this.#broadcastSnapshot())
      .on('drag-start', () => this.#hideSideWindows())
      .on('drag-end', () => this.#syncNubVisibility())
      .on('pointer', (over) => this.#preview.notePointer(over))
    nub.window.on('move', () => this.#picker.reposition())
    nub.window.once('closed', () => {
      // Cleared first, so that a later #showNub makes a new window instead of using the closed
      // one.
      this.#nub = undefined
      this.#hideSideWindows()
      // A nub that could not even be loaded is tried again only when something else has changed.
      void nub.loaded.then(
        () => this.#comeBack(),
        () => {}
      )
    })
    return nub
  }

  #comeBack(): void {
    // With crashes at 0 s, 6 s and 12 s, the first is answered, the second is not and leaves
    // #crashedAt at 0, and the third is answered again if something else had reopened the nub
    // meanwhile.
    if (!this.#shouldShowNub || Date.now() - this.#crashedAt < CRASH_CALM_MS) return
    this.#crashedAt = Date.now()
    log.warn('The page of the nub ended unexpectedly and is opened again')
    this.#syncNubVisibility()
  }

  #hideSideWindows(): void {
    this.#preview.hideTranscriptWindow()
    // Suspended, not discarded: the picker remains open for its meeting and returns with the nub,
    // whereas the transcript has to be hovered again.
    this.#picker.suspend()
  }

  /**
   * The transcript is refused while the nub is dragged or settling, or while the picker is open. A
   * refusal counts as leaving the trigger, so a preview already shown closes after its grace time.
   */
  #noteHover({ inside, surface }: NubTranscriptHover): void {
    const isFree = !this.#nub?.isDragging && !this.#nub?.docking.isSettling && !this.#picker.isOpen
    const hasSomethingToShow = this.#isUsersRecording && (surface === 'transcript' || this.#recording.previewState?.video !== undefined)
    this.#preview.setTriggerHovered(inside && isFree && hasSomethingToShow)
  }

  /** The meeting whose video can take a source now. */
  get #choosableMeetingId(): string | undefined {
    const { video } = this.#recording
    return video?.status === 'ready' || video?.status === 'error' ? video.meetingId : undefined
  }

  #syncSourcePicker(): void {
    const { status, awaitingSource } = this.#recording.video ?? {}
    // A picker that opened itself goes once no source is awaited; one opened by hand stays as long
    // as the meeting can take a source.
    if (this.#picker.isOpen && (!this.#choosableMeetingId || (this.#picker.isAutomatic && !awaitingSource))) this.#picker.discard()
    // If the user closes the automatic picker while a source is still awaited, the next sync finds
    // #hasPickerOpenedItself set and leaves it closed.
    if (!awaitingSource || status !== 'ready' || this.#picker.isOpen || this.#hasPickerOpenedItself || !this.#shouldShowRecordingNub) return
    this.#hasPickerOpenedItself = true
    this.#openPicker({ auto: true })
  }

  #openPicker(how: { auto: boolean }): void {
    const meetingId = this.#choosableMeetingId
    if (!meetingId) return
    // Preview and picker are both placed beside the nub, so the one makes room for the other.
    this.#preview.hideTranscriptWindow()
    this.#picker.open(meetingId, how)
  }

  #openMeeting(): void {
    this.#preview.hideTranscriptWindow()
    const meetingId = this.#recording.snapshot?.meetingId ?? null
    detach(tellMainPage(IPC_CHANNELS.RECORDING_NUB_OPEN_ACTIVE_MEETING, { meetingId }), 'open the meeting')
  }

  #stopRecording(pressedAt?: number): void {
    // The recorder gets no meeting id, only the time of the press if the page sent one. A press
    // without a signed-in user or a recording does nothing.
    if (this.#isUsersRecording)
      this.#recorder.stopRecording(undefined, pressedAt).catch((error: unknown) => log.error('Nub stop failed', error))
  }
}

export const recordingNubService = new RecordingNubService(recordingService)
