import type { EventEmitter } from 'node:events'
import {
  type FailedRecordingStart,
  isHeardMeanwhile,
  type RecordingInterruption,
  type RecordingNeed
} from '#shared/recording/recording-events.ts'
import { type RecordingAutoStopReason, START_WITHDRAWN_MESSAGE } from '#shared/recording/recording-state.ts'
import { detach } from '../core/detach.ts'
import { LONGEST_REPAIR_MS } from '../meetings/call/call.ts'
import type { Calls } from '../meetings/call/calls.ts'
import { RecordedCall } from '../meetings/call/recorded-call.ts'
import type { GatewayRecordingProvider } from '../transcription/gateway-recording-provider.ts'
import type { EchoCancellationWishes } from '../transcription/hearing.ts'
import type { ProviderEvents } from '../transcription/provider-events.ts'
import type { PageDelivery } from './page-delivery.ts'
import { findRecorded, noteRecorded, type RecordedMeeting } from './recorded-meetings.ts'
import { watchUnrecorded } from './recording-watch.ts'
import { Recording, type RecordingFacts, recordingFactsSchema, type RecordingStart } from './recording.ts'
import type { Writing } from './writing.ts'

const LOOK_INTERVAL_MS = 15_000
/** What is said until the next look is lost. A microphone comes back without a word, and looking for it costs little. */
const INTERVALS_MS: Record<RecordingNeed, number> = {
  microphone: 2000,
  connection: 5000,
  'sign-in': LOOK_INTERVAL_MS,
  meeting: LOOK_INTERVAL_MS,
  turn: LOOK_INTERVAL_MS
}
/** By then the user wonders whether anything is being recorded. */
const PATIENCE_MS = 10_000
/** Mostly a microphone that is back is recorded by then, and its user need not hear of the wait. */
const PROMPT_MS = 2000
/** A microphone can be there and deliver nothing. After a recording that was shorter than this, it is given ever more time. */
const STEADY_RECORDING_MS = 60_000
/** But no more than this: somebody mends it in mid-call, and looks at the call. */
const LONGEST_MUTE_MS = 120_000
/** Whoever presses Stop sooner has pressed the wrong button before. */
const SHORTEST_WISH_MS = 2000
/** By then they have seen which meeting they have begun, which may not be the one whose call is on. */
const LONGEST_MISTAKE_MS = 30_000

type Press = Pick<RecordingFacts, 'meetingId' | 'meetingTitle' | 'mode'>

/** The provider, or one that plays it in a test. */
export type RecordingProvider = EventEmitter<ProviderEvents> &
  Omit<GatewayRecordingProvider, keyof EventEmitter | 'capabilities' | 'coverageSnapshot' | 'identityForStream'>

export interface RecordingsParts {
  calls: Calls
  provider: RecordingProvider
  page: Pick<PageDelivery, 'sendToRenderer' | 'sendIfReady'>
  /** Who is signed in; empty when nobody is. */
  account: () => string
  readEchoCancellationWishes: () => EchoCancellationWishes
  /** Resolves when the recording is being written down. Once the signal aborts it gives up. After a failure nothing of it is left running. */
  write: (recording: Recording, request: RecordingStart, signal: AbortSignal) => Promise<Writing>
  /** The microphone has been opened for a recording, with a connection or without. */
  onHeard: () => void
  onWriting: (writing: Writing) => void
  /** Resolves when the last words are here, or will not come. It never fails. */
  finish: (writing: Writing) => Promise<void>
  onWritten: (writing: Writing, end: Recording['end']) => void
}

/**
 * Every recording from the press on its button until its last word is written down. At most one is heard, at most one is written down, and
 * the newest press ends the others.
 *
 * A recording that is heard and not written down waits for something. Here it is looked whether all that it needs is back, and then the
 * page does what the user's "Resume" does. When nothing is wanted, the same is done for those that are over and have something left to
 * write down, the oldest first, with the microphone closed.
 */
export class Recordings {
  readonly #parts: RecordingsParts
  /** The recordings that are over stand in the order of their turns. */
  #all: Recording[] = []
  /** They were refused in their first moments. What was said until then waits for the next press for its meeting, or the app's next start. */
  #refusedStarts: Recording[] = []
  /** Their user has pressed Stop, and what was said until then is still being read. */
  readonly #stopping = new Set<Recording>()
  /** Settles when nothing is being written down any more, nor begun. */
  #whenFree: Promise<unknown> = Promise.resolve()
  #nextLook: NodeJS.Timeout | undefined
  /** The user has clicked for a recording, in this call, and the page is about to take it. */
  clicked: RecordedCall | undefined
  /** Until then nothing is written down again of what has just been left. */
  #pauseUntil = 0
  /** What the page was told last, as JSON. */
  #told = '[]'
  #isClosed = false

  constructor(parts: RecordingsParts) {
    this.#parts = parts
  }

  /** The recording that has the microphone, unless that is missing. */
  get heard(): Recording | undefined {
    return this.#all.find(({ end }) => !end)
  }

  /** The recording that is being written down, be it only its last words. */
  get written(): Recording | undefined {
    return this.#all.find(({ writing }) => writing)
  }

  /** The recording that ended last, until its last word is written down. */
  get left(): Recording | undefined {
    return this.#all.findLast(({ end }) => end)
  }

  /** What is known of the user's last recording of this meeting, also of one in an earlier run of the app. */
  findLast(meetingId: string): RecordedMeeting | undefined {
    return findRecorded(meetingId, this.#parts.account())
  }

  /** The app in which a meeting was recorded last. */
  readonly apps = {
    get: (meetingId: string) => this.findLast(meetingId)?.app,
    set: (meetingId: string, app: string) => {
      const isSure = this.heard && Date.now() - this.heard.pressedAt >= LONGEST_MISTAKE_MS
      if (isSure) noteRecorded(meetingId, { account: this.#parts.account(), app })
    }
  }

  get writing(): Writing | undefined {
    return this.written?.writing
  }

  /** The same, unless somebody has ended it. */
  get running(): Writing | undefined {
    return this.writing?.lastWords ? undefined : this.writing
  }

  /** The recording whose start a further request has to share or leave alone. */
  get starting(): Recording | undefined {
    return this.#all.find(({ start }) => start)
  }

  /** Takes over what earlier runs of the app have left. */
  restore(): void {
    for (const { about, log: sound } of this.#parts.provider.sounds.left()) {
      const { data: facts } = recordingFactsSchema.safeParse(about)
      // Nobody can ask for the rest of one that had no name. What cannot be read may be of a newer version of the app.
      if (facts?.meetingId === null) sound.clear()
      if (!facts?.meetingId) continue
      const recording = new Recording(facts, sound)
      recording.end ??= 'stop'
      this.#all.push(recording)
    }
    this.look()
  }

  /** The user has pressed the button that starts this recording. */
  press({ meetingId, meetingTitle, mode }: Press): Recording {
    this.#endStopped()
    const { clicked } = this
    this.clicked = undefined
    const known = this.#find(meetingId)
    for (const other of [...this.#all]) {
      if (other === known) continue
      this.#withdrawStart(other)
      if (!other.end) this.#end(other, 'stop')
    }
    // A recording that is over may have hours left to write down.
    if (this.written?.end) this.#parts.provider.leaveRest()
    const recording = known ?? this.#begin({ meetingId, meetingTitle, mode })
    const { end, need } = recording
    recording.note({ meetingTitle, mode })
    // The recording runs, or the page is about to start it.
    if (known && !end && !need) return recording
    // The start that was stopped may not come back to the page.
    if (end) {
      this.#withdrawStart(recording)
      recording.pressedAt = Date.now()
    }
    Object.assign(recording, { end: undefined, need: end && 'connection', muteUntil: 0, muteSince: undefined })
    // Its call may be over, and the user knows better.
    this.#follow(recording, clicked)
    this.#lookAfter(end ? 0 : PATIENCE_MS)
    this.update()
    return recording
  }

  /** This meeting's recording, if it is its turn and its user is there. */
  findToStart(meetingId: string | null): Recording | undefined {
    const next = this.#next
    const candidates = next?.end ? this.#waiting : [next]
    return candidates.find((recording) => recording?.isOf(meetingId) && recording.facts.account === this.#parts.account())
  }

  /** Resolves when it records. It fails when it is stopped before: then what was said is written down. */
  async start(recording: Recording, request: RecordingStart): Promise<void> {
    if (this.#isClosed) throw new Error('The app is about to quit')
    // The microphone may be back, and opening it is the surest way to know.
    if (recording.need) recording.need = 'connection'
    this.update()
    const abort = new AbortController()
    const outcome = this.#whenFree.then(() => this.#write(recording, request, abort.signal))
    recording.start = { request, abort, outcome }
    this.#whenFree = outcome.catch(() => undefined)
    await outcome
  }

  /** Has a start that failed tried again by itself, at the latest when what it lacked is back. Answers false when the user has to see to it. */
  async startLater(failed: FailedRecordingStart): Promise<boolean> {
    const { meetingId, lacked: known } = failed
    const start = this.#find(meetingId)
    const isOpen = () => start !== undefined && this.#all.includes(start) && !start.writing && !start.start
    if (!start || !isOpen()) return false
    if (known === null) return this.#refuse(start)
    const { account, provider } = this.#parts
    // What it lacked may be back since, and it is going to be tried again.
    const reason = account() === '' ? 'sign-in' : (known ?? start.need)
    // The recording is heard, and the page has to say so.
    start.need ??= 'connection'
    this.update()
    const isHeard = reason === 'sign-in' || reason === 'meeting' || reason === 'turn' || (await provider.hasMicrophone())
    const need = isHeard ? (reason ?? (await provider.findNeed())) : 'microphone'
    // The start lacks nothing any more, unless the microphone itself has failed.
    const lacked = need === undefined && start.hearing?.isOpen ? 'connection' : need
    // Its user may have stopped it meanwhile, and pressed again: the page carries both out as one.
    if (!isOpen()) return this.#find(meetingId) !== start && (await this.startLater(failed))
    start.need = lacked ?? undefined
    // The start has just been tried.
    if (lacked === 'turn' || (lacked && start === this.#next)) this.#lookAfter(INTERVALS_MS[lacked])
    else this.look()
    this.update()
    return start.need !== undefined
  }

  /** A new note has got its meeting, or another note has taken its place. */
  meetingMade(noteId: string, meetingId: string): void {
    const recording = this.#find(noteId)
    if (!recording) return
    recording.note({ noteId, meetingId })
    if (recording.need === 'meeting') recording.need = 'connection'
    if (recording.end) this.look()
    else this.update()
  }

  /**
   * Ends this meeting's recordings, or the one that has the microphone. What was said and cannot be written down now is kept. Resolves when
   * nothing more is written down for them.
   */
  async stop(meetingId?: string): Promise<void> {
    const isMeant = (recording: Recording) => (meetingId === undefined ? !recording.end || recording.writing : recording.isOf(meetingId))
    const stopped = this.#all.filter(isMeant)
    const starts = stopped.map(({ start }) => start?.outcome)
    // All that was said until the press is written down.
    const behind = stopped.find(({ hearing }) => hearing?.isBehind)
    for (const recording of stopped) this.#stopping.add(recording)
    if (behind) await behind.hearing!.catchUp()
    this.#endStopped()
    this.look()
    await Promise.allSettled([...starts, ...stopped.map(({ writing }) => writing?.lastWords)])
  }

  /** A sentence has come, or the session is another one: there the rest is written down, also after a crash. */
  noteSession(): void {
    this.written?.note({ session: this.writing?.session })
  }

  /** Its meeting is over. */
  async endWithMeeting(recording: Recording, reason: RecordingAutoStopReason): Promise<void> {
    const { writing, interruption } = recording
    this.#end(recording, reason)
    if (!writing && !this.#all.includes(recording)) this.#tellOfEnd(interruption)
    this.look()
    await writing?.lastWords
  }

  /** The running recording broke off: for want of something that can come back, or for good. */
  breakOff(lacked: RecordingNeed | undefined): void {
    const { written, running } = this
    if (!written || !running) return
    const isRefused = !lacked && !written.end
    written.need = lacked
    // Nobody can mend that in mid-call, and what was said may be taken later.
    if (isRefused) {
      written.end = 'stop'
      this.#remember(written)
      written.sound.keep()
    }
    this.#written(written, running)
    if (isRefused) this.#tellOfEnd(written.interruption)
  }

  /** An expired sign-in interrupts it. It goes on after the next one, unless its user stops it. */
  async interruptForSignIn(): Promise<void> {
    const { written, running, starting } = this
    if (starting) this.#withdrawStart(starting)
    if (!written || !running) return
    written.need = 'sign-in'
    await this.#finish(written, running)
  }

  /** Nobody wants this meeting's recording any more, nor what was said for it. */
  discard(meetingId: string): void {
    for (const recording of this.#waiting) if (recording.isOf(meetingId)) this.#remove(recording)
    // Without sound, its writing down is over.
    const { written } = this
    if (written?.end && written.isOf(meetingId)) written.sound.clear()
    this.#takeRefusedStart(meetingId)?.sound.clear()
    this.look()
  }

  /** Something may just have come back, be it the page or the turn of what was said for an earlier recording. */
  look(): void {
    const next = this.#next
    // The clock may have been set back.
    const pauseMs = Math.min(this.#pauseUntil - Date.now(), LOOK_INTERVAL_MS)
    if (next?.end || next?.need) this.#lookAfter(next.end ? pauseMs : 0)
    this.update()
  }

  /** Somebody may be speaking while it waits. */
  noteAudioLevel(level: number): void {
    this.heard?.watch?.noteAudioLevel(level)
  }

  /** Another user must neither hear of a recording nor be heard for it. The same one may be back. */
  accountChanged(): void {
    const account = this.#parts.account()
    const { heard } = this
    if (heard && account !== '' && account !== heard.facts.account) this.#end(heard, 'stop')
    this.look()
  }

  /** A page that has just begun to listen learns what is waited for. */
  pageReady(): void {
    this.#told = '[]'
    this.look()
  }

  /** The next page goes on with what this one prepared. */
  pageGone(): void {
    const { heard } = this
    if (!heard || heard.writing || heard.need) return
    heard.need = 'connection'
    this.look()
  }

  /** Opens or closes the microphone, and tells the page, as things are now. */
  update(): void {
    this.#openOrCloseMicrophone()
    const news = this.writing ? [] : this.#waiting.map(({ interruption }) => interruption).filter(({ waitsFor }) => waitsFor)
    if (JSON.stringify(news) === this.#told) return
    this.#told = JSON.stringify(news)
    this.#parts.page.sendToRenderer('recording:interruption', news)
  }

  /** Nothing begins any more. What waits comes back with the next start of the app. */
  close(): void {
    this.#endStopped()
    this.#isClosed = true
    if (this.heard) this.#remember(this.heard)
    clearTimeout(this.#nextLook)
    for (const recording of this.#all) {
      const { start, watch, hearing, sound } = recording
      start?.abort.abort()
      watch?.stop()
      hearing?.close()
      sound.keep()
    }
  }

  /** The recordings that wait for something, the one that is heard first. What others have said is none of this user's business. */
  get #waiting(): Recording[] {
    const { heard } = this
    const account = this.#parts.account()
    const over = this.#all.filter(({ end, facts }) => end && facts.account === account)
    return [...(heard ? [heard] : []), ...over].filter(({ writing }) => !writing)
  }

  /** The recording whose turn it is. One that is over and has no meeting keeps no others waiting. */
  get #next(): Recording | undefined {
    return this.#waiting.find(({ end, need }) => !end || need !== 'meeting')
  }

  /** This user's recording of a meeting, but for one that only ends. */
  #find(meetingId: string | null): Recording | undefined {
    const account = this.#parts.account()
    const isEnding = ({ writing }: Recording) => writing && (writing.lastWords || !this.#parts.provider.isRecordingActive())
    return this.#all.find(
      (recording) => recording.isOf(meetingId) && ['', recording.facts.account].includes(account) && !isEnding(recording)
    )
  }

  #begin(wanted: Press): Recording {
    const facts = { ...wanted, account: this.#parts.account(), hasBegun: false }
    const recording = new Recording(facts, this.#parts.provider.sounds.begin(facts))
    const refused = this.#takeRefusedStart(facts.meetingId)
    if (refused) recording.sound.putBefore(refused.sound)
    this.#all.push(recording)
    return recording
  }

  /** What it waits for can be outlasted by its meeting. */
  #follow(recording: Recording, call = new RecordedCall(this.#parts.calls)): void {
    const onAutoStop = (reason: RecordingAutoStopReason) =>
      detach(this.endWithMeeting(recording, reason), 'end a recording with its meeting')
    const onWarning = () => {
      const { meetingId, meetingTitle } = recording.facts
      this.#parts.page.sendToRenderer('recording:max-duration-warning', { windowId: null, meetingId, meetingTitle })
    }
    recording.watch?.stop()
    recording.watch = watchUnrecorded(call, { onAutoStop, onWarning })
  }

  #withdrawStart(recording: Recording): void {
    recording.start?.abort.abort()
    recording.start = undefined
  }

  async #write(recording: Recording, request: RecordingStart, signal: AbortSignal): Promise<void> {
    try {
      // The user may wish otherwise by now.
      signal.throwIfAborted()
      const writing = await this.#parts.write(recording, request, signal)
      recording.writing = writing
      recording.need = undefined
      recording.watch?.stop()
      recording.note({
        hasBegun: true,
        session: writing.session,
        meetingTitle: writing.details.meetingTitle ?? recording.facts.meetingTitle
      })
      this.update()
      this.#parts.onWriting(writing)
      if (signal.aborted || recording.end) await this.#finish(recording, writing)
    } catch (error) {
      // Nobody can ask for it again.
      if (recording.facts.meetingId === null) this.#remove(recording)
      if (!signal.aborted) throw error
    } finally {
      if (recording.start?.request === request) recording.start = undefined
    }
    if (signal.aborted || recording.end) throw new Error(START_WITHDRAWN_MESSAGE)
  }

  #finish(recording: Recording, writing: Writing): Promise<void> {
    writing.lastWords ??= this.#parts.finish(writing).then(() => this.#written(recording, writing))
    this.#whenFree = Promise.allSettled([this.#whenFree, writing.lastWords])
    return writing.lastWords
  }

  #written(recording: Recording, writing: Writing): void {
    recording.writing = undefined
    // The meeting is finished with its last word, not each time that a part of it is written down.
    const hasMore = writing.isOver && !recording.sound.isEmpty
    this.#parts.onWritten(writing, hasMore ? 'stop' : recording.end)
    if (recording.end) this.#keepRest(recording)
    else if (recording.need && recording.facts.meetingId !== null) this.#goOnLater(recording, writing)
    else {
      this.#remove(recording)
      this.#tellOfEnd(recording.interruption)
    }
    // A gateway that opens a stream can still refuse the sound.
    if (this.#next?.end && !recording.sound.isEmpty) this.#pauseUntil = Date.now() + LOOK_INTERVAL_MS
    this.look()
  }

  /** What could not be written down waits for its turn. */
  #keepRest(recording: Recording): void {
    const { meetingId, account } = recording.facts
    const isSame = (other: Recording) =>
      other !== recording && other.facts.account === account && (other.isOf(meetingId) || recording.isOf(other.facts.meetingId))
    // The meeting may be wanted again by now.
    const next = this.#all.find(isSame)
    next?.sound.putBefore(recording.sound)
    if (recording.sound.isEmpty || meetingId === null) this.#remove(recording)
  }

  #goOnLater(recording: Recording, { call, details }: Writing): void {
    recording.note({ session: undefined })
    recording.wasMute = false
    const isMute = recording.need === 'microphone'
    const isSteady = Date.now() - details.startedAt >= STEADY_RECORDING_MS
    recording.vainStarts = isMute && !isSteady ? recording.vainStarts + 1 : 0
    const pauseMs = Math.min(LOOK_INTERVAL_MS * 2 ** (recording.vainStarts - 1), LONGEST_MUTE_MS)
    recording.muteUntil = recording.vainStarts && Date.now() + pauseMs
    if (isMute) call.noteMicrophoneGone()
    this.#follow(recording, call)
  }

  #endStopped(): void {
    for (const recording of this.#stopping) if (!recording.end && this.#all.includes(recording)) this.#end(recording, 'stop')
    this.#stopping.clear()
  }

  /** Nothing more is heard for it. What was said is written down, now or in its turn. */
  #end(recording: Recording, reason: NonNullable<Recording['end']>): void {
    const { hearing, writing, sound, facts } = recording
    const wasHeard = hearing?.isOpen === true
    recording.end = reason
    recording.watch?.stop()
    hearing?.close()
    const isMistake = !facts.hasBegun && sound.lengthMs < SHORTEST_WISH_MS
    if (!isMistake) this.#remember(recording)
    // The app may crash before it is written down.
    sound.keep()
    this.#putLast(recording)
    if (writing) return detach(this.#finish(recording, writing), 'end a recording')
    const { meetingId, meetingTitle } = facts
    if (meetingId !== null) this.#parts.page.sendToRenderer('recording:unwanted', { meetingId, meetingTitle, reason, wasHeard })
    if (isMistake || sound.isEmpty) this.#remove(recording)
  }

  #remember({ facts: { meetingId, account }, end, watch }: Recording): void {
    if (meetingId === null) return
    const call = watch?.call.current
    // Whoever has left the call, too, has not begun this meeting by mistake, however short it was.
    const app = findRecorded(meetingId, account)?.app ?? (call?.isAway ? call.app : undefined)
    noteRecorded(meetingId, { account, app, leftAt: end && Date.now() })
  }

  #putLast(recording: Recording): void {
    this.#all = [...this.#all.filter((other) => other !== recording), recording]
  }

  /** What was said for it goes with it. */
  #remove(recording: Recording): void {
    this.#letGo(recording)
    recording.sound.clear()
  }

  #letGo(recording: Recording): void {
    this.#all = this.#all.filter((other) => other !== recording)
    this.#withdrawStart(recording)
    recording.watch?.stop()
    recording.hearing?.close()
  }

  #takeRefusedStart(meetingId: string | null): Recording | undefined {
    const account = this.#parts.account()
    const refused = this.#refusedStarts.find((start) => start.isOf(meetingId) && start.facts.account === account)
    this.#refusedStarts = this.#refusedStarts.filter((start) => start !== refused)
    return refused
  }

  #openOrCloseMicrophone(): void {
    const { heard } = this
    if (!heard || heard.writing || this.#isClosed) return
    const { account, provider, readEchoCancellationWishes, onHeard } = this.#parts
    const isHeard = (!heard.need || isHeardMeanwhile(heard.interruption)) && heard.facts.account === account()
    if (!isHeard) heard.hearing?.close()
    else if (!heard.hearing?.isOpen) {
      heard.hearing = provider.hear(readEchoCancellationWishes(), heard.sound)
      onHeard()
    }
  }

  #lookAfter(delayMs: number): void {
    clearTimeout(this.#nextLook)
    if (!this.#isClosed) this.#nextLook = setTimeout(() => detach(this.#look(), 'look whether a recording can go on'), delayMs)
  }

  async #look(): Promise<void> {
    const next = this.#next
    if (!next) return this.update()
    const isFree = () => next === this.#next && !this.writing && !this.starting
    // The page has had its time.
    next.need ??= 'connection'
    if (!next.end) next.watch?.check()
    this.update()
    const need = isFree() ? await this.#findNeed(next) : undefined
    if (next !== this.#next) return this.look()
    const { muteSince = Date.now(), end } = next
    if (!end && !next.facts.hasBegun && Date.now() - muteSince > LONGEST_REPAIR_MS) return await this.endWithMeeting(next, 'meeting_closed')
    if (!end && need === null) return await this.#refused(next)
    next.muteSince = need === 'microphone' ? muteSince : undefined
    // Also when it can go on, since the page may fail to resume it.
    this.#lookAfter(need ? INTERVALS_MS[need] : LOOK_INTERVAL_MS)
    if (!isFree()) return
    next.need = need ?? (end ? next.need : 'connection')
    // What is said from now on is part of it. The page hears of a wait for the backend only if there is one.
    if (need !== undefined) return this.update()
    this.#openOrCloseMicrophone()
    const { wasMute, interruption } = next
    const { meetingId, meetingTitle, mode, session } = next.facts
    const resumption = { ...interruption, meetingId: meetingId!, meetingTitle, mode, sessionId: session?.id, wasMute }
    this.#parts.page.sendIfReady('recording:resume', resumption)
    // The backend may refuse it.
    if (end) this.#putLast(next)
  }

  async #findNeed(recording: Recording): Promise<RecordingNeed | null | undefined> {
    const { account, provider } = this.#parts
    if (account() !== recording.facts.account) return 'sign-in'
    if (recording.end) return await provider.findNeed()
    if (!(await provider.hasMicrophone())) {
      // The microphone was pulled out, and is as good as new when it is back.
      recording.vainStarts = recording.muteUntil = 0
      return 'microphone'
    }
    if (Date.now() < recording.muteUntil) return 'microphone'
    // An app that has let go may take the microphone again in a moment, and else its call counts as over.
    const isAway = () => recording.watch?.call.current?.isAway
    if (recording.need === 'microphone' && !isAway()) {
      // The gateway may take its time, and somebody speaks.
      recording.need = 'connection'
      recording.wasMute = true
      this.#openOrCloseMicrophone()
      setTimeout(() => this.update(), PROMPT_MS)
    }
    const need = await provider.findNeed()
    return need === undefined && isAway() ? recording.need : need
  }

  /** Its user has been told of no wait yet, and is told of none for the moments until the refusal. Answers that it does not wait. */
  #refuse(start: Recording): false {
    if (start.facts.hasBegun || start.need || start.sound.lengthMs >= PATIENCE_MS) return false
    this.#letGo(start)
    this.#refusedStarts.push(start)
    // The app may end before that press. A moment without words is not worth a request at its next start.
    if (start.sound.lengthMs >= SHORTEST_WISH_MS) start.sound.keep()
    return false
  }

  /** Hearing more would be in vain, and the recording's user may still be in the call. */
  async #refused(recording: Recording): Promise<void> {
    this.#end(recording, 'stop')
    this.#tellOfEnd(recording.interruption)
    this.look()
  }

  #tellOfEnd(recording: RecordingInterruption): void {
    this.#told = '[]'
    this.#parts.page.sendToRenderer('recording:interruption', [{ ...recording, isOver: false, waitsFor: null }])
  }
}
