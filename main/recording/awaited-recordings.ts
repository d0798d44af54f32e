import type { RecordingNeed, WantedRecording } from '#shared/recording/recording-events.ts'
import type { RecordingAutoStopReason } from '#shared/recording/recording-state.ts'
import { detach } from '../core/detach.ts'
import type { DetectionUpdate } from '../meetings/detection/detection-update.ts'
import type { Hearing } from '../transcription/hearing.ts'
import type { ActiveRecording } from './active-recording.ts'
import type { CallWatch } from './call-watch.ts'
import type { PageDelivery } from './page-delivery.ts'
import { type MeetingDetection, type RecordingWatch, watchUnrecorded } from './recording-watch.ts'

const LOOK_INTERVAL_MS = 15_000
/** What is said until the next look is lost. A microphone comes back without a word, and looking for it costs little. */
const INTERVALS_MS: Record<RecordingNeed, number> = {
  microphone: 2000,
  connection: 5000,
  'sign-in': LOOK_INTERVAL_MS
}
/** By then the user wonders whether anything is being recorded. */
const PATIENCE_MS = 10_000
/** A microphone can be there and deliver nothing. After a recording that was shorter than this, it is given ever more time. */
const STEADY_RECORDING_MS = 60_000
/** But no more than this: somebody mends it in mid-call, and looks at the call. */
const LONGEST_MUTE_MS = 120_000
/** Without a microphone no call can be seen. Whoever plugs one in later than this may have left it. */
const LONGEST_START_WITHOUT_MICROPHONE_MS = 2 * 60_000

/** Whoever presses Stop sooner has pressed the wrong button before. */
const SHORTEST_WISH_MS = 2000

export interface AwaitedRecordingsParts {
  detection: MeetingDetection
  page: Pick<PageDelivery, 'sendToRenderer' | 'sendIfReady'>
  /** Who is signed in; empty when nobody is. */
  account: () => string
  hasMicrophone: () => Promise<boolean>
  /** What keeps sound from being written down now. */
  findNeed: () => Promise<RecordingNeed | undefined>
  /** Opens the microphone, unless a recording has it. */
  hear: (earlier: Hearing | undefined) => Hearing | undefined
  /** Whether one runs or ends, and whether one starts. */
  isRecording: () => boolean
  isStarting: () => boolean
}

/** A recording that is wanted and does not run, or what was said for it. */
export interface AwaitedRecording {
  readonly recording: WantedRecording
  /** Whether something of it was recorded before. */
  readonly hasBegun: boolean
  /** Whose recording it is. */
  readonly account: string
  /** Undefined for as long as the page seems to get on with its start. */
  waitsFor?: RecordingNeed
  /** The microphone and what was said. */
  hearing?: Hearing | undefined
  /** Why nothing more is heard for it. */
  end?: 'stop' | RecordingAutoStopReason
  readonly watch: RecordingWatch
  /** Until then the microphone that delivered nothing counts as missing. */
  muteUntil: number
  /** Since when there is no microphone. */
  muteSince?: number | undefined
  nextLook?: NodeJS.Timeout
}

interface Beginning extends Partial<Pick<AwaitedRecording, 'account' | 'hearing' | 'muteUntil'>> {
  recording: WantedRecording
  hasBegun?: boolean | undefined
  call?: CallWatch
}

/**
 * The recording that the user wants and that does not run: the page prepares it, or it broke off or could not start for want of something.
 * It looks whether all that a recording needs is back, and then has the page do what the user's "Resume" does.
 *
 * The microphone is open meanwhile, unless it is what is missing. A Stop, the end of the meeting and the wish to record another one all
 * close it, and what was said until then is written down as soon as that is possible.
 */
export class AwaitedRecordings {
  readonly #parts: AwaitedRecordingsParts
  /** In the order of their presses. Until the newest records, an earlier one may still go on if nothing comes of that. */
  #all: AwaitedRecording[] = []
  /** Recordings in a row that had a microphone for moments only. */
  #vainStarts = 0
  /** What the page was told last, as JSON. */
  #told = 'null'

  constructor(parts: AwaitedRecordingsParts) {
    this.#parts = parts
    parts.detection.on('update', this.#noteUpdate)
  }

  /** Whether one is going to record by itself. */
  get isWaiting(): boolean {
    return this.#all.some(({ end, waitsFor }) => !end && waitsFor)
  }

  /** Whether something that was said has still to be written down. */
  get hasWords(): boolean {
    return this.#all.some(hasWords)
  }

  /** The one that has its way first. */
  get newest(): AwaitedRecording | undefined {
    return this.#all.at(-1)
  }

  has(awaited: AwaitedRecording): boolean {
    return this.#all.includes(awaited)
  }

  /** The user has pressed the button that starts this recording. */
  press(recording: WantedRecording): void {
    // A new note is heard before it has its id.
    const known = this.#find(recording.meetingId) ?? this.#find('')
    if (known && !known.end && !known.waitsFor) return void Object.assign(known.recording, recording)
    // Its call may be over, and the user knows better.
    if (known) this.#remove(known)
    const press = this.#add({ recording, hasBegun: known?.hasBegun, hearing: known?.hearing })
    this.#lookAfter(PATIENCE_MS, press)
    // The start that was stopped may not come back to the page.
    if (known?.end) this.#waitFor('connection', press)
    this.update()
  }

  /** Its start has failed for want of something that can come back. Answers false when nobody wants it any more. */
  wait(meetingId: string, lacked: RecordingNeed): boolean {
    const start = this.#find(meetingId)
    if (start) this.#waitFor(lacked, start)
    return start !== undefined
  }

  /** A recording broke off: for want of something that can come back, or for good. */
  goOn(recording: ActiveRecording, lacked: RecordingNeed | null): void {
    const { details, speech, scheduledEndAt, call, hearing } = recording
    const { meetingId, meetingTitle, recordingMode: mode, startedAt } = details
    if (!lacked || !meetingId) return this.#tellOfEnd(meetingId, true)
    const isSteady = Date.now() - startedAt >= STEADY_RECORDING_MS
    this.#vainStarts = lacked === 'microphone' && !isSteady ? this.#vainStarts + 1 : 0
    const muteUntil = this.#vainStarts && Date.now() + Math.min(LOOK_INTERVAL_MS * 2 ** (this.#vainStarts - 1), LONGEST_MUTE_MS)
    if (lacked === 'microphone') call.noteMicrophone(false)
    const { account } = speech
    const interrupted = this.#add({ recording: { meetingId, meetingTitle, mode }, hasBegun: true, account, hearing, muteUntil, call })
    if (scheduledEndAt !== undefined) interrupted.watch.setScheduledEnd(scheduledEndAt)
    this.#waitFor(lacked, interrupted)
  }

  /** A recording has ended, and not all that was said could be written down. */
  keepRest({ details, speech, hearing, autoStopReason }: ActiveRecording): void {
    const { meetingId, meetingTitle, recordingMode: mode } = details
    if (!meetingId || !hearing || hearing.log.isEmpty) return
    const { account } = speech
    const rest = this.#add({ recording: { meetingId, meetingTitle, mode }, hasBegun: true, account, hearing }, this.#wanted)
    this.#end(rest, autoStopReason ?? 'stop')
  }

  /** A new note has got its meeting. */
  meetingMade(noteId: string, meetingId: string): void {
    const note = this.#find(noteId)
    if (!note) return
    note.recording.meetingId = meetingId
    if (note.end) this.look()
    else this.update()
  }

  /** Nothing more is heard, nor will be. */
  stop(): void {
    for (const awaited of this.#all) if (!awaited.end) this.#end(awaited, 'stop')
    this.look()
  }

  /** Nobody wants this recording any more, nor what was said for it. */
  discard(meetingId: string | null): void {
    const unwanted = this.#find(meetingId)
    if (!unwanted) return
    this.#remove(unwanted)
    unwanted.hearing?.close()
    this.look()
  }

  discardAll(): void {
    for (const { recording } of this.#all) this.discard(recording.meetingId)
  }

  /** A recording has begun. Answers whether it is over already, and only writes down what was said. */
  began(meetingId: string | null): boolean {
    const recorded = this.#find(meetingId)
    if (recorded) this.#remove(recorded)
    if (recorded?.end) this.update()
    else this.stop()
    return recorded?.end !== undefined
  }

  /** Something may just have come back, be it the page or the turn of what was said for an earlier recording. */
  look(): void {
    const { newest } = this
    if (newest?.end || newest?.waitsFor) this.#lookAfter(0, newest)
    this.update()
  }

  /** Somebody may be speaking while it waits. */
  noteAudioLevel(level: number): void {
    this.#wanted?.watch.noteAudioLevel(level)
  }

  /** Another user must not hear of it. The same one may be back. */
  accountChanged(): void {
    const account = this.#parts.account()
    for (const awaited of this.#all) if (account !== '' && account !== awaited.account) this.discard(awaited.recording.meetingId)
    this.update()
  }

  /** A page that has just begun to listen learns what is waited for. */
  pageReady(): void {
    this.#told = 'null'
    this.look()
  }

  /** With the page goes what it prepared. */
  pageGone(): void {
    if (this.#wanted && !this.#wanted.waitsFor) this.discard(this.#wanted.recording.meetingId)
  }

  /** Opens or closes the microphone, and tells the page, as things are now. */
  update(): void {
    this.#openOrCloseMicrophone()
    const { isRecording, page } = this.#parts
    const { newest } = this
    const waitsFor = newest?.end ? 'connection' : newest?.waitsFor
    const news = newest && waitsFor && !isRecording() ? { ...describe(newest), waitsFor } : null
    if (JSON.stringify(news) === this.#told) return
    this.#told = JSON.stringify(news)
    page.sendToRenderer('recording:interruption', news)
  }

  #openOrCloseMicrophone(): void {
    const { account, hear } = this.#parts
    const wanted = this.#wanted
    const isHeard = wanted && (wanted.waitsFor ?? 'connection') === 'connection' && wanted.account === account()
    for (const awaited of this.#all) if (awaited !== wanted || !isHeard) awaited.hearing?.close()
    if (isHeard && !wanted.hearing?.isOpen) wanted.hearing = hear(wanted.hearing) ?? wanted.hearing
  }

  /** The one that is to record, and is heard. */
  get #wanted(): AwaitedRecording | undefined {
    return this.newest?.end ? undefined : this.newest
  }

  #find(meetingId: string | null): AwaitedRecording | undefined {
    return this.#all.find(({ recording }) => recording.meetingId === meetingId)
  }

  #add({ call, hasBegun = false, ...beginning }: Beginning, next?: AwaitedRecording): AwaitedRecording {
    const { detection, hasMicrophone, account } = this.#parts
    const onAutoStop = (reason: RecordingAutoStopReason) => this.#giveUp(awaited, reason)
    const watch = watchUnrecorded(detection, { onAutoStop, hasMicrophone }, call)
    const awaited: AwaitedRecording = { account: account(), muteUntil: 0, watch, hasBegun, ...beginning }
    this.#all.splice(next ? this.#all.indexOf(next) : this.#all.length, 0, awaited)
    return awaited
  }

  #remove(awaited: AwaitedRecording): void {
    clearTimeout(awaited.nextLook)
    if (!awaited.end) awaited.watch.stop()
    this.#all = this.#all.filter((other) => other !== awaited)
  }

  #end(awaited: AwaitedRecording, reason: NonNullable<AwaitedRecording['end']>): void {
    const { hearing, hasBegun, watch } = awaited
    hearing?.close()
    watch.stop()
    awaited.end = reason
    const isMistake = !hasBegun && hearing && hearing.log.lengthMs < SHORTEST_WISH_MS
    if (isMistake || !hasWords(awaited)) this.#remove(awaited)
  }

  /** Its meeting is over. */
  #giveUp(awaited: AwaitedRecording, reason: RecordingAutoStopReason): void {
    this.#end(awaited, reason)
    if (!this.has(awaited)) this.#tellOfEnd(awaited.recording.meetingId, awaited.hasBegun)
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
    const isNext = () => awaited === this.newest && !isRecording() && !isStarting()
    // The page has had its time.
    awaited.waitsFor ??= 'connection'
    if (!awaited.end) awaited.watch.check()
    this.update()
    if (awaited.end && !hasWords(awaited)) return this.discard(awaited.recording.meetingId)
    const need = isNext() ? await this.#findNeed(awaited) : undefined
    if (!this.has(awaited)) return
    const { muteSince = Date.now(), hasBegun } = awaited
    if (!hasBegun && Date.now() - muteSince > LONGEST_START_WITHOUT_MICROPHONE_MS) return this.#giveUp(awaited, 'meeting_closed')
    awaited.muteSince = need === 'microphone' ? muteSince : undefined
    // Also when it can go on, since the page may fail to resume it.
    this.#lookAfter(need ? INTERVALS_MS[need] : LOOK_INTERVAL_MS, awaited)
    if (!isNext()) return
    awaited.waitsFor = need ?? 'connection'
    if (need) return this.update()
    // What is said from now on is part of it. The page hears of a wait for the backend only if there is one.
    this.#openOrCloseMicrophone()
    page.sendIfReady('recording:resume', { ...awaited.recording, ...describe(awaited) })
  }

  async #findNeed(awaited: AwaitedRecording): Promise<RecordingNeed | undefined> {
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
    // An app that has let go may take the microphone again in a moment, and else its call counts as over.
    return (await findNeed()) ?? (awaited.watch.call.isAway ? awaited.waitsFor : undefined)
  }

  #tellOfEnd(meetingId: string | null, hasBegun: boolean): void {
    this.#told = 'null'
    this.#parts.page.sendToRenderer('recording:interruption', { meetingId, waitsFor: null, hasBegun })
  }

  /** Without a microphone nobody listens, so silence proves nothing while a meeting app or a browser holds one. */
  readonly #noteUpdate = ({ processes }: DetectionUpdate): void => {
    if (processes.length > 0) for (const { watch } of this.#all) watch.noteAudioLevel(1)
  }
}

function describe({ recording, hasBegun, end }: AwaitedRecording) {
  return { meetingId: recording.meetingId, hasBegun, isOver: end !== undefined }
}

function hasWords({ hearing }: AwaitedRecording): boolean {
  return hearing !== undefined && !hearing.log.isEmpty
}
