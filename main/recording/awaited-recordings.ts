import { isHeardMeanwhile, type RecordingInterruption, type RecordingNeed, type WantedRecording } from '#shared/recording/recording-events.ts'
import type { RecordingAutoStopReason } from '#shared/recording/recording-state.ts'
import { detach } from '../core/detach.ts'
import type { Hearing } from '../transcription/hearing.ts'
import type { ActiveRecording } from './active-recording.ts'
import { type AwaitedRecording, hasWords, isOfMeeting } from './awaited-recording.ts'
import { type CallWatch, LONGEST_REPAIR_MS } from './call-watch.ts'
import type { PageDelivery } from './page-delivery.ts'
import { type MeetingDetection, watchUnrecorded } from './recording-watch.ts'

const LOOK_INTERVAL_MS = 15_000
/** What is said until the next look is lost. A microphone comes back without a word, and looking for it costs little. */
const INTERVALS_MS: Record<RecordingNeed, number> = {
  microphone: 2000,
  connection: 5000,
  'sign-in': LOOK_INTERVAL_MS,
  meeting: LOOK_INTERVAL_MS
}
/** By then the user wonders whether anything is being recorded. */
const PATIENCE_MS = 10_000
/** A microphone can be there and deliver nothing. After a recording that was shorter than this, it is given ever more time. */
const STEADY_RECORDING_MS = 60_000
/** But no more than this: somebody mends it in mid-call, and looks at the call. */
const LONGEST_MUTE_MS = 120_000
/** Whoever presses Stop sooner has pressed the wrong button before. */
const SHORTEST_WISH_MS = 2000

export interface AwaitedRecordingsParts {
  detection: MeetingDetection
  page: Pick<PageDelivery, 'sendToRenderer' | 'sendIfReady'>
  /** Who is signed in; empty when nobody is. */
  account: () => string
  hasMicrophone: () => Promise<boolean>
  /** What keeps sound from being written down now; null when that cannot come back by itself. */
  findNeed: () => Promise<RecordingNeed | null | undefined>
  /** Opens the microphone, unless a recording has it. */
  hear: (earlier: Hearing | undefined) => Hearing | undefined
  /** Whether one runs or ends, and whether one starts. */
  isRecording: () => boolean
  isStarting: () => boolean
}

interface Wish extends Partial<Pick<AwaitedRecording, 'hasBegun' | 'account' | 'hearing' | 'muteUntil' | 'noteId' | 'session'>> {
  recording: WantedRecording
  call?: CallWatch
}

/**
 * The recording that the user wants and that does not run: the page prepares it, or it broke off or could not start for want of something.
 * It looks whether all that a recording needs is back, and then has the page do what the user's "Resume" does. The microphone is open
 * meanwhile, unless it is what is missing.
 *
 * At most one is wanted. A Stop, the end of the meeting and the wish to record another one end it, and what was said until then is written
 * down as soon as nothing is wanted and that is possible.
 */
export class AwaitedRecordings {
  readonly #parts: AwaitedRecordingsParts
  #wanted: AwaitedRecording | undefined
  /** What was said for earlier ones, the oldest first. There is one for each meeting. */
  #kept: AwaitedRecording[] = []
  /** Recordings in a row that had a microphone for moments only. */
  #vainStarts = 0
  /** What the page was told last, as JSON. */
  #told = '[]'

  constructor(parts: AwaitedRecordingsParts) {
    this.#parts = parts
  }

  /** The one that is to record, and is heard. */
  get wanted(): AwaitedRecording | undefined {
    return this.#wanted
  }

  /** This meeting's, unless another one is wanted. Once its user is signed out, it has to wait for them. */
  mayStart(meetingId: string | null): AwaitedRecording | undefined {
    const account = this.#parts.account()
    const next = this.#next
    return (next?.end ? this.#kept : [next]).find((awaited) => awaited && isOfMeeting(awaited, meetingId) && awaited.account === account)
  }

  /** The one whose turn it is. One that has no meeting keeps no others waiting. */
  get #next(): AwaitedRecording | undefined {
    return this.#all.find(({ waitsFor }) => waitsFor !== 'meeting')
  }

  /** Whether one is going to record by itself. */
  get isWaiting(): boolean {
    return this.#wanted?.waitsFor !== undefined
  }

  /** Whether something that was said has still to be written down. */
  get hasWords(): boolean {
    return this.#all.some(hasWords)
  }

  has(awaited: AwaitedRecording | undefined): boolean {
    return this.#all.some((other) => other === awaited)
  }

  find(meetingId: string): AwaitedRecording | undefined {
    return this.#all.find((awaited) => isOfMeeting(awaited, meetingId))
  }

  /** The user has pressed the button that starts this recording. */
  press(recording: WantedRecording): void {
    const { meetingId } = recording
    const before = this.#wanted
    const isSame = before?.recording.meetingId === meetingId
    if (isSame && !before.waitsFor) return void Object.assign(before.recording, recording)
    if (before && !isSame) this.#end(before, 'stop')
    const known = this.find(meetingId)
    // Its call may be over, and the user knows better.
    if (known) this.#remove(known)
    const { hasBegun, hearing, noteId, session } = known ?? {}
    const press = this.#want({ recording, hasBegun, hearing, noteId, session }, isSame ? before : {})
    this.#lookAfter(PATIENCE_MS, press)
    // The start that was stopped may not come back to the page.
    if (known?.end) this.#waitFor('connection', press)
    this.update()
  }

  /** Its start has failed for want of something that can come back. Answers false when nobody wants it any more. */
  wait(meetingId: string, lacked: RecordingNeed): boolean {
    const start = this.find(meetingId)
    if (!start) return false
    start.waitsFor = lacked
    // It has just been tried.
    this.#lookAfter(INTERVALS_MS[lacked], start)
    if (start === this.#next) this.update()
    else this.look()
    return true
  }

  /** A recording broke off: for want of something that can come back, or for good. */
  goOn(recording: ActiveRecording, lacked: RecordingNeed | null): void {
    const { details, speech, call, hearing } = recording
    const { meetingId, meetingTitle, recordingMode: mode, startedAt } = details
    // Another one is wanted by now.
    if (this.#wanted) return this.keepRest(recording)
    if (!lacked || !meetingId) return this.#tellOfEnd({ meetingId, meetingTitle, hasBegun: true })
    const isSteady = Date.now() - startedAt >= STEADY_RECORDING_MS
    this.#vainStarts = lacked === 'microphone' && !isSteady ? this.#vainStarts + 1 : 0
    const muteUntil = this.#vainStarts && Date.now() + Math.min(LOOK_INTERVAL_MS * 2 ** (this.#vainStarts - 1), LONGEST_MUTE_MS)
    if (lacked === 'microphone') call.noteMicrophone(false)
    const { account } = speech
    const interrupted = this.#want({ recording: { meetingId, meetingTitle, mode }, hasBegun: true, account, hearing, muteUntil, call })
    this.#waitFor(lacked, interrupted)
  }

  /** A recording has ended, and not all that was said could be written down. */
  keepRest({ details, speech, hearing, autoStopReason }: ActiveRecording): void {
    const { meetingId, meetingTitle, recordingMode: mode } = details
    const { account, sessionId: id, sessionBeganMs, heardCount: sentenceCount } = speech
    const isOfAnother = ![account, ''].includes(this.#parts.account())
    if (!meetingId || !hearing || hearing.log.isEmpty || isOfAnother) return
    // The meeting may be wanted again by now.
    const later = this.find(meetingId)
    if (later?.hearing) return later.hearing.log.putBefore(hearing.log)
    if (later) return void (later.hearing = hearing)
    const end = autoStopReason ?? 'stop'
    const session = id === null ? undefined : { id, beganAt: details.datedFrom + sessionBeganMs, sentenceCount }
    this.#kept.push({ recording: { meetingId, meetingTitle, mode }, hasBegun: true, account, hearing, end, muteUntil: 0, session })
  }

  /** A new note has got its meeting. */
  meetingMade(noteId: string, meetingId: string): void {
    const note = this.find(noteId)
    if (!note) return
    note.recording.meetingId = meetingId
    note.noteId = noteId
    if (note.waitsFor === 'meeting') note.waitsFor = 'connection'
    if (note.end) this.look()
    else this.update()
  }

  /** Nothing more is heard, nor will be. */
  stop(): void {
    if (this.#wanted) this.#end(this.#wanted, 'stop')
    this.look()
  }

  /** Nobody wants this recording any more, nor what was said for it. */
  discard(awaited: AwaitedRecording): void {
    this.#remove(awaited)
    awaited.hearing?.close()
    this.look()
  }

  discardAll(): void {
    for (const awaited of this.#all) this.discard(awaited)
  }

  /** This one records, or another one that nobody awaited. */
  began(awaited: AwaitedRecording | undefined): void {
    if (awaited) this.#remove(awaited)
    if (awaited?.end) this.update()
    else this.stop()
  }

  /** Something may just have come back, be it the page or the turn of what was said for an earlier recording. */
  look(): void {
    const next = this.#next
    if (next?.end || next?.waitsFor) this.#lookAfter(0, next)
    this.update()
  }

  /** Somebody may be speaking while it waits. */
  noteAudioLevel(level: number): void {
    this.#wanted?.watch?.noteAudioLevel(level)
  }

  /** Another user must not hear of it. The same one may be back. */
  accountChanged(): void {
    const account = this.#parts.account()
    for (const awaited of this.#all) if (account !== '' && account !== awaited.account) this.discard(awaited)
    this.update()
  }

  /** A page that has just begun to listen learns what is waited for. */
  pageReady(): void {
    this.#told = '[]'
    this.look()
  }

  /** The next page goes on with what this one prepared. */
  pageGone(): void {
    if (this.#wanted && !this.#wanted.waitsFor) this.#waitFor('connection', this.#wanted)
  }

  /** Opens or closes the microphone, and tells the page, as things are now. */
  update(): void {
    this.#openOrCloseMicrophone()
    const { isRecording, page } = this.#parts
    const news = isRecording() ? [] : this.#all.map(describe).filter(({ waitsFor }) => waitsFor)
    if (JSON.stringify(news) === this.#told) return
    this.#told = JSON.stringify(news)
    page.sendToRenderer('recording:interruption', news)
  }

  #openOrCloseMicrophone(): void {
    const { account, hear } = this.#parts
    const wanted = this.#wanted
    if (!wanted) return
    const isHeard = (!wanted.waitsFor || isHeardMeanwhile(describe(wanted))) && wanted.account === account()
    if (!isHeard) wanted.hearing?.close()
    else if (!wanted.hearing?.isOpen) wanted.hearing = hear(wanted.hearing) ?? wanted.hearing
  }

  get #all(): AwaitedRecording[] {
    return this.#wanted ? [this.#wanted, ...this.#kept] : [...this.#kept]
  }

  /** One that was wanted before stays the same, since it may just be starting. */
  #want({ call, hasBegun = false, ...wish }: Wish, before: Partial<AwaitedRecording> = {}): AwaitedRecording {
    const { detection, hasMicrophone, account } = this.#parts
    const onAutoStop = (reason: RecordingAutoStopReason) => this.#giveUp(awaited, reason)
    const watch = watchUnrecorded(detection, { onAutoStop, hasMicrophone }, call)
    const afresh = { account: account(), waitsFor: undefined, muteUntil: 0, muteSince: undefined, watch, hasBegun }
    const awaited: AwaitedRecording = Object.assign(before, afresh, wish)
    return (this.#wanted = awaited)
  }

  #remove(awaited: AwaitedRecording): void {
    clearTimeout(awaited.nextLook)
    this.#kept = this.#kept.filter((other) => other !== awaited)
    if (awaited !== this.#wanted) return
    this.#wanted = undefined
    awaited.watch?.stop()
  }

  /** Nothing more is heard for the one that was wanted. */
  #end(awaited: AwaitedRecording, reason: NonNullable<AwaitedRecording['end']>): void {
    const { hearing, hasBegun } = awaited
    this.#remove(awaited)
    hearing?.close()
    awaited.end = reason
    this.#parts.page.sendIfReady('recording:unwanted', awaited.recording.meetingId)
    const isMistake = !hasBegun && hearing && hearing.log.lengthMs < SHORTEST_WISH_MS
    if (!isMistake && hasWords(awaited)) this.#kept.push(awaited)
  }

  /** Its meeting is over. */
  #giveUp(awaited: AwaitedRecording, reason: RecordingAutoStopReason): void {
    this.#end(awaited, reason)
    if (!this.has(awaited)) this.#tellOfEnd(describe(awaited))
    this.look()
  }

  /** It is no use to hear any more, and its user may still be in the call. */
  #refused(awaited: AwaitedRecording): void {
    this.#end(awaited, 'stop')
    this.#tellOfEnd(describe(awaited))
    this.look()
  }

  #waitFor(need: RecordingNeed, awaited: AwaitedRecording): void {
    awaited.waitsFor = need
    this.look()
  }

  #lookAfter(delayMs: number, awaited: AwaitedRecording): void {
    clearTimeout(awaited.nextLook)
    awaited.nextLook = setTimeout(() => detach(this.#look(awaited), 'look whether the recording can go on'), delayMs)
  }

  async #look(awaited: AwaitedRecording): Promise<void> {
    const { isRecording, isStarting, page } = this.#parts
    const isNext = () => awaited === this.#next && !isRecording() && !isStarting()
    if (awaited.wasAsked && isNext()) return this.#letOthersGoFirst(awaited)
    // The page has had its time.
    awaited.waitsFor ??= 'connection'
    if (!awaited.end) awaited.watch?.check()
    this.update()
    const need = isNext() ? await this.#findNeed(awaited) : undefined
    if (!this.has(awaited)) return
    const { muteSince = Date.now(), hasBegun, end } = awaited
    if (!hasBegun && !end && Date.now() - muteSince > LONGEST_REPAIR_MS) return this.#giveUp(awaited, 'meeting_closed')
    if (need === null && !end) return this.#refused(awaited)
    awaited.muteSince = need === 'microphone' ? muteSince : undefined
    // Also when it can go on, since the page may fail to resume it.
    this.#lookAfter(need ? INTERVALS_MS[need] : LOOK_INTERVAL_MS, awaited)
    if (!isNext()) return
    awaited.waitsFor = need ?? 'connection'
    if (need !== undefined) return this.update()
    // What is said from now on is part of it. The page hears of a wait for the backend only if there is one.
    this.#openOrCloseMicrophone()
    awaited.wasAsked = awaited.end !== undefined
    page.sendIfReady('recording:resume', { ...describe(awaited), ...awaited.recording, sessionId: awaited.session?.id })
  }

  /** The backend may refuse it, or its note have no meeting. */
  #letOthersGoFirst(awaited: AwaitedRecording): void {
    awaited.wasAsked = false
    this.#kept = [...this.#kept.filter((other) => other !== awaited), awaited]
    this.look()
  }

  async #findNeed(awaited: AwaitedRecording): Promise<RecordingNeed | null | undefined> {
    const { account, hasMicrophone, findNeed } = this.#parts
    if (account() !== awaited.account) return 'sign-in'
    if (awaited.end) return await findNeed()
    if (!(await hasMicrophone())) {
      // It was pulled out, and is as good as new when it is back.
      this.#vainStarts = 0
      awaited.muteUntil = 0
      return 'microphone'
    }
    if (Date.now() < awaited.muteUntil) return 'microphone'
    if (awaited.waitsFor === 'meeting') return 'meeting'
    // An app that has let go may take the microphone again in a moment, and else its call counts as over.
    const need = await findNeed()
    return need === undefined && awaited.watch?.call.isAway ? awaited.waitsFor : need
  }

  #tellOfEnd(recording: Omit<RecordingInterruption, 'waitsFor'>): void {
    this.#told = '[]'
    this.#parts.page.sendToRenderer('recording:interruption', [{ ...recording, isOver: false, waitsFor: null }])
  }
}

function describe({ recording, hasBegun, end, waitsFor }: AwaitedRecording): RecordingInterruption {
  const { meetingId, meetingTitle } = recording
  const need = end && waitsFor !== 'meeting' ? 'connection' : waitsFor
  return { meetingId, meetingTitle, waitsFor: need ?? null, hasBegun, isOver: end !== undefined }
}
