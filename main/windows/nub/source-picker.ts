/*
 * Keeps one picker session at a time, held in #open, and drives a side window and a list of
 * sources from it. Opening starts a listing and shows the window; the page receives each state as
 * it changes and can also ask for it. The main page hears through the host when the picker is
 * opened, hidden, closed or has a choice made in it. Hiding with the nub keeps the session, while
 * close, discard and a choice end it.
 */
import type { Rectangle } from '#native/shell/geometry.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { PERMISSION_DENIED, PERMISSION_TIMEOUT, type MeetingMediaSource } from '#shared/media/capture-source.ts'
import type { PickerSource, SourcePickerEvent, SourcePickerState } from '#shared/windows/source-picker.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { detach } from '../../core/detach.ts'
import { logger } from '../../core/log/logger.ts'
import { AuxiliaryWindowListeners } from '../auxiliary/auxiliary-window-listeners.ts'
import { chooseSchema } from './nub-schemas.ts'
import { SideWindow } from './side-window.ts'

const log = logger.child({ service: 'RecordingNub' })

const SOURCE_PICKER_HEIGHT = 440
/**
 * Errors with these names lead to the permission state instead of the general error.
 */
const PERMISSION_ERROR_NAMES = [PERMISSION_DENIED, PERMISSION_TIMEOUT]

/**
 * Only id and name are certain; toPickerSources copes without the rest.
 */
type CaptureSourceItem = Pick<MeetingMediaSource, 'id' | 'name'> & Partial<MeetingMediaSource>

/** Knows which screens and windows can be recorded. */
export interface CaptureSourceProvider {
  list(): Promise<readonly CaptureSourceItem[]>
  /** Asks the system for the permission to record the screen. */
  requestPermission(): Promise<unknown>
}

interface SourcePickerHost {
  bounds(preferredHeight: number): Rectangle | undefined
  notify(event: SourcePickerEvent): void
}

/** Lets the user choose beside the nub what a meeting's video shows, and tells the main window's page, which records it. */
export class RecordingNubSourcePicker {
  readonly #side = new SideWindow('source-picker', {
    // Without a session, or while suspended, there are no bounds and the side window refuses to
    // show. That is why resume and a late page load can call show without checking.
    bounds: () => (this.#open && !this.#isSuspended ? this.#host.bounds(SOURCE_PICKER_HEIGHT) : undefined),
    onShown: () => this.#announce(),
    onFailure: (error) => {
      log.warn('Source picker failed to load', error)
      this.close()
    }
  })
  readonly #listeners = new AuxiliaryWindowListeners(() => this.#side.window)
  readonly #host: SourcePickerHost
  #provider: CaptureSourceProvider | undefined
  #state: SourcePickerState = { status: 'loading' }
  /** Only the latest listing counts. */
  #listSequence = 0
  /**
   * isAnnounced records whether the main page was last told that the picker is in view, so that
   * 'opened' and 'hidden' alternate.
   */
  #open: { meetingId: string; auto: boolean; isAnnounced: boolean } | undefined
  #isSuspended = false

  constructor(host: SourcePickerHost) {
    this.#host = host
  }

  get isOpen(): boolean {
    return this.#open !== undefined
  }

  get isAutomatic(): boolean {
    return this.#open?.auto ?? false
  }

  setProvider(provider: CaptureSourceProvider): void {
    this.#provider = provider
  }

  registerIpc(): void {
    this.#listeners
      .answer(IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_GET_STATE, () => this.#state)
      .on(IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_REFRESH, () => this.#refresh())
      .onPayload(IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_CHOOSE, chooseSchema, ({ sourceId }) => this.#choose(sourceId))
      .on(IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_CLOSE, () => this.close())
      .on(IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_OPEN_SETTINGS, () => detach(this.#openSettings(), 'list the capture sources'))
  }

  /** Asked for by hand a second time, it closes. */
  open(meetingId: string, { auto }: { auto: boolean }): void {
    // A second automatic request for the same meeting leaves the picker as it is. A request for
    // another meeting closes the present session first, and its page hears 'closed'.
    if (this.#open?.meetingId === meetingId) return auto ? undefined : this.close()
    this.close()
    this.#open = { meetingId, auto, isAnnounced: false }
    this.#refresh()
    this.#side.show()
  }

  close(): void {
    // Read before discard, which clears the session.
    const meetingId = this.#open?.meetingId
    this.discard()
    if (meetingId) this.#host.notify({ meetingId, type: 'closed' })
  }

  /** Closes without telling anybody. */
  discard(): void {
    this.#open = undefined
    // Makes a listing that is still running outdated, so its result cannot fill a closed picker.
    // The state goes back to loading so that the next session does not begin with old sources.
    this.#listSequence++
    this.#side.hide()
    if (this.#state.status !== 'loading') this.#setState({ status: 'loading' })
  }

  /** Out of sight with the nub, but still open. */
  suspend(): void {
    this.#isSuspended = true
    this.#side.hide()
    // A picker that was not yet announced, such as one still loading, has nothing to take back.
    if (!this.#open?.isAnnounced) return
    this.#open.isAnnounced = false
    this.#host.notify({ meetingId: this.#open.meetingId, type: 'hidden' })
  }

  resume(): void {
    this.#isSuspended = false
    this.#side.show()
  }

  reposition(): void {
    this.#side.reposition()
  }

  destroy(): void {
    this.#listeners.teardown()
    // Discards instead of closing, so the host gets no message during teardown.
    this.discard()
    this.#side.destroy()
  }

  #announce(): void {
    // The side window reports every showing, also when it was visible already; only the first
    // after opening or hiding is passed on.
    if (!this.#open || this.#open.isAnnounced) return
    this.#open.isAnnounced = true
    this.#host.notify({ meetingId: this.#open.meetingId, type: 'opened' })
  }

  #choose(sourceId: string): void {
    const meetingId = this.#open?.meetingId
    // A choice counts only if the id is in the listing now shown. One that arrives during a
    // refresh, when the state is loading, is ignored.
    if (!meetingId || this.#state.status !== 'ready' || !this.#state.sources.some(({ id }) => id === sourceId)) return
    // The session ends through discard, so the main page hears 'chosen' without a 'closed' before
    // it.
    this.discard()
    this.#host.notify({ meetingId, type: 'chosen', sourceId })
  }

  async #openSettings(): Promise<void> {
    if (!this.#open || !this.#provider) return
    await this.#provider
      .requestPermission()
      .catch((error: unknown) => log.warn('Source picker could not open screen recording settings', error))
    // Lists again whether or not the request succeeded; #refresh itself does nothing if the picker
    // was closed meanwhile.
    this.#refresh()
  }

  #refresh(): void {
    if (!this.#open) return
    // If listing 4 is still running when a refresh starts listing 5, the result of 4 no longer
    // matches the counter and is dropped, whichever ends first.
    const sequence = ++this.#listSequence
    this.#setState({ status: 'loading' })
    detach(
      this.#loadSources().then((state) => sequence === this.#listSequence && this.#setState(state)),
      'list the capture sources'
    )
  }

  async #loadSources(): Promise<SourcePickerState> {
    try {
      // The await inside the try matters: a rejected listing becomes a state here instead of
      // leaving the page on loading.
      return this.#provider ? { status: 'ready', sources: toPickerSources(await this.#provider.list()) } : { status: 'error' }
    } catch (error) {
      if (error instanceof Error && PERMISSION_ERROR_NAMES.includes(error.name)) return { status: 'permission-required' }
      log.warn('Source picker could not list capture sources', error)
      return { status: 'error' }
    }
  }

  /** A page that is still loading asks for the state itself. */
  #setState(state: SourcePickerState): void {
    this.#state = state
    sendToPage(this.#side.window, IPC_CHANNELS.RECORDING_NUB_SOURCE_PICKER_STATE, state)
  }
}

/** The primary screen, the other screens, then the windows. A window's title stays in the main process. */
function toPickerSources(items: readonly CaptureSourceItem[]): PickerSource[] {
  const rank = (source: PickerSource): number => (source.kind === 'window' ? 2 : source.isPrimary ? 0 : 1)
  // Without a kind, an id such as 'screen:1:0' makes a screen and any other id a window. The sort
  // is stable, so sources of equal rank keep the provider's order, and it works on the new array
  // from map, not on the provider's.
  return items
    .map(({ id, kind, name, thumbnailDataUrl = null, isPrimary, appName, appIconDataUrl = null, portal }): PickerSource =>
      (kind ? kind === 'screen' : id.startsWith('screen:'))
        ? { id, kind: 'screen', thumbnailDataUrl, displayName: name, ...(isPrimary && { isPrimary }), ...(portal && { portal }) }
        : { id, kind: 'window', thumbnailDataUrl, ...(appName && { appName }), appIconDataUrl, ...(portal && { portal }) }
    )
    .sort((a, b) => rank(a) - rank(b))
}
