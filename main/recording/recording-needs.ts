import {
  type FailedRecordingStart,
  isHeardMeanwhile,
  type RecordingInterruption,
  type RecordingNeed
} from '#shared/recording/recording-events.ts'
import { detach } from '../core/detach.ts'
import { Outage } from '../core/network/outage.ts'
import { LONGEST_REPAIR_MS } from '../meetings/call/call.ts'
import type { Calls } from '../meetings/call/calls.ts'
import { RecordedCall } from '../meetings/call/recorded-call.ts'
import type { GatewayRecordingProvider } from '../transcription/gateway-recording-provider.ts'
import type { EchoCancellationWishes } from '../transcription/hearing.ts'
import type { PageDelivery } from './page-delivery.ts'
import type { RecordedMeetings } from './recorded-meetings.ts'
import type { RecordingList } from './recording-list.ts'
import { watchUnrecorded } from './recording-watch.ts'
import type { Recording } from './recording.ts'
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
/** A microphone can be there and deliver nothing. After a recording in which it delivered less than this, it is given ever more time. */
const LEAST_HEARD_MS = 2000
/** But no more than this: somebody mends it in mid-call, and looks at the call. */
const LONGEST_MUTE_MS = 120_000

export interface RecordingNeedsParts {
  calls: Calls
  provider: Pick<GatewayRecordingProvider, 'hasMicrophone' | 'findNeed' | 'hear'>
  page: Pick<PageDelivery, 'sendToRenderer' | 'sendIfReady'>
  readEchoCancellationWishes: () => EchoCancellationWishes
  /** The microphone has been opened for a recording, with a connection or without. */
  onHeard: () => void
}

interface RecordingNeedsTools extends RecordingNeedsParts {
  recordings: RecordingList
  meetings: RecordedMeetings
  /** Ends a recording whose meeting is over, or that is refused. */
  endByItself: (recording: Recording, reason: NonNullable<Recording['end']>) => void
}

/**
 * What recordings lack, and when it is looked whether that is back.
 *
 * A recording that is heard and not written down waits for something. Once all that it needs is back, the page does what the user's "Resume"
 * does. When nothing is wanted, the same is done for those that are over and have something left to write down, the oldest first, with the
 * microphone closed.
 */
export class RecordingNeeds {
  readonly #tools: RecordingNeedsTools
  #nextLook: NodeJS.Timeout | undefined
  /** Since when the gateway is tried in vain. */
  #outage: Outage | undefined
  /** Until then nothing is written down again of what has just been left. */
  #pauseUntil = 0
  /** What the page was told last, as JSON. */
  #told = '[]'

  constructor(tools: RecordingNeedsTools) {
    this.#tools = tools
  }

  /** Its user wants it, perhaps again after a stop, and the page is about to start it. */
  notePress(recording: Recording, wasOver: boolean, call: RecordedCall | undefined): void {
    // The start that was stopped may not come back to the page.
    recording.need = wasOver ? 'connection' : undefined
    recording.muteUntil = 0
    recording.muteSince = undefined
    // Whoever presses waits for it.
    this.#outage = undefined
    // Its call may be over, and the user knows better.
    this.#follow(recording, call)
    this.#lookAfter(wasOver ? 0 : PATIENCE_MS)
    this.update()
  }

  noteStart(recording: Recording): void {
    // The microphone may be back, and opening it is the surest way to know.
    if (recording.need) recording.need = 'connection'
    this.update()
  }

  noteWriting(recording: Recording): void {
    recording.need = undefined
    recording.watch?.stop()
    if (!recording.end) this.#outage = undefined
    this.update()
  }

  /** It is being written down, and breaks off for want of this. */
  noteBreak(recording: Recording, lacked: RecordingNeed | undefined): void {
    recording.need = lacked
  }

  noteMeeting(recording: Recording): void {
    if (recording.need === 'meeting') recording.need = 'connection'
    if (recording.end) this.look()
    else this.update()
  }

  /** Has a start that failed tried again by itself, at the latest when what it lacked is back. Answers false when the user has to see to it. */
  async startLater(failed: FailedRecordingStart): Promise<boolean> {
    const { meetingId, lacked: known } = failed
    const { recordings, provider } = this.#tools
    const start = recordings.find(meetingId)
    const isOpen = () => start !== undefined && recordings.all.includes(start) && !start.writing && !start.start
    if (!start || !isOpen()) return false
    if (known === null) return this.#refuse(start)
    // A colleague may be done at any moment.
    if (known === 'turn') this.#outage = undefined
    // What it lacked may be back since, and it is going to be tried again.
    const reason = recordings.account === '' ? 'sign-in' : (known ?? start.need)
    // The recording is heard, and the page has to say so.
    start.need ??= 'connection'
    this.update()
    const isHeard = reason === 'sign-in' || reason === 'meeting' || reason === 'turn' || (await provider.hasMicrophone())
    const need = isHeard ? (reason ?? (await provider.findNeed())) : 'microphone'
    // The start lacks nothing any more, unless the microphone itself has failed.
    const lacked = need === undefined && start.hearing?.isOpen ? 'connection' : need
    // Its user may have stopped it meanwhile, and pressed again: the page carries both out as one.
    if (!isOpen()) return recordings.find(meetingId) !== start && (await this.startLater(failed))
    start.need = lacked ?? undefined
    // The start has just been tried.
    if (lacked === 'turn' || (lacked && start === recordings.next)) this.#lookAfter(INTERVALS_MS[lacked])
    else this.look()
    this.update()
    return start.need !== undefined
  }

  /** It has broken off, and goes on as soon as what it lacks is back. */
  goOnLater(recording: Recording, { call }: Writing): void {
    recording.note({ session: undefined })
    recording.wasMute = false
    const isMute = recording.need === 'microphone'
    const wasVain = isMute && (recording.hearing?.heardMs ?? 0) < LEAST_HEARD_MS
    recording.vainStarts = wasVain ? recording.vainStarts + 1 : 0
    const pauseMs = Math.min(LOOK_INTERVAL_MS * 2 ** (recording.vainStarts - 1), LONGEST_MUTE_MS)
    recording.muteUntil = recording.vainStarts && Date.now() + pauseMs
    if (isMute) call.noteMicrophoneGone()
    this.#follow(recording, call)
  }

  /** Nothing more of it comes now. When some could not be written down, what is over is not tried again at once. */
  noteWritten({ sound }: Recording): void {
    // A gateway that opens a stream can still refuse the sound.
    if (sound.isEmpty) this.#outage = undefined
    else if (this.#tools.recordings.next?.end) this.#pauseUntil = Date.now() + LOOK_INTERVAL_MS
  }

  /** Something may just have come back, be it the page or the turn of what was said for an earlier recording. */
  look(): void {
    const { next } = this.#tools.recordings
    // The clock may have been set back.
    const pauseMs = Math.min(this.#pauseUntil - Date.now(), LOOK_INTERVAL_MS)
    if (next?.end || next?.need) this.#lookAfter(next.end ? pauseMs : 0)
    this.update()
  }

  /** A page that has just begun to listen learns what is waited for. */
  pageReady(): void {
    this.#told = '[]'
    this.look()
  }

  /** The next page goes on with what this one prepared. */
  pageGone(): void {
    const { heard } = this.#tools.recordings
    if (!heard || heard.writing || heard.need) return
    heard.need = 'connection'
    this.look()
  }

  /** Opens or closes the microphone, and tells the page, as things are now. */
  update(): void {
    const { recordings, page } = this.#tools
    this.#openOrCloseMicrophone()
    const news = recordings.writing ? [] : recordings.waiting.map(({ interruption }) => interruption).filter(({ waitsFor }) => waitsFor)
    if (JSON.stringify(news) === this.#told) return
    this.#told = JSON.stringify(news)
    page.sendToRenderer('recording:interruption', news)
  }

  /** It waits for nothing any more, and going on is left to its user. */
  tellOfEnd(interruption: RecordingInterruption): void {
    this.#told = '[]'
    this.#tools.page.sendToRenderer('recording:interruption', [{ ...interruption, isOver: false, waitsFor: null }])
  }

  close(): void {
    clearTimeout(this.#nextLook)
  }

  /** What it waits for can be outlasted by its meeting. */
  #follow(recording: Recording, call = new RecordedCall(this.#tools.calls)): void {
    const { page, endByItself } = this.#tools
    const onWarning = () => {
      const { meetingId, meetingTitle } = recording.facts
      page.sendToRenderer('recording:max-duration-warning', { windowId: null, meetingId, meetingTitle })
    }
    recording.watch?.stop()
    recording.watch = watchUnrecorded(call, { onAutoStop: (reason) => endByItself(recording, reason), onWarning })
  }

  /** Its user has been told of no wait yet, and is told of none for the moments until the refusal. Answers that it does not wait. */
  #refuse(start: Recording): false {
    if (start.recorded === 'text' || start.need || start.sound.lengthMs >= PATIENCE_MS) return false
    this.#tools.recordings.letGo(start)
    this.#tools.meetings.keepRefusedStart(start)
    return false
  }

  #openOrCloseMicrophone(): void {
    const { recordings, provider, readEchoCancellationWishes, onHeard } = this.#tools
    const { heard, account, isClosed } = recordings
    if (!heard || heard.writing || isClosed) return
    const isHeard = (!heard.need || isHeardMeanwhile(heard.interruption)) && heard.facts.account === account
    // What was said before can be still to come, since the app has stood still.
    if (!isHeard && heard.hearing) detach(heard.hearing.finish(), 'close the microphone')
    if (isHeard && !heard.hearing?.isOpen) {
      heard.hearing = provider.hear(readEchoCancellationWishes(), heard.sound, heard.pressedAt)
      onHeard()
    }
  }

  #lookAfter(delayMs: number): void {
    clearTimeout(this.#nextLook)
    if (this.#tools.recordings.isClosed) return
    this.#nextLook = setTimeout(() => detach(this.#look(), 'look whether a recording can go on'), delayMs)
  }

  async #look(): Promise<void> {
    const { recordings, page, endByItself } = this.#tools
    const { next } = recordings
    if (!next) return this.update()
    const isFree = () => next === recordings.next && !recordings.writing && !recordings.starting
    // The page has had its time.
    next.need ??= 'connection'
    if (!next.end) next.watch?.check()
    this.update()
    const need = isFree() ? await this.#findNeed(next) : undefined
    if (next !== recordings.next) return this.look()
    const { muteSince = Date.now(), end } = next
    if (!end && next.recorded === 'nothing' && Date.now() - muteSince > LONGEST_REPAIR_MS) return endByItself(next, 'meeting_closed')
    // Hearing more would be in vain, and the recording's user may still be in the call.
    if (!end && need === null) return endByItself(next, 'stop')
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
    page.sendIfReady('recording:resume', resumption)
    // The backend may refuse it.
    if (end) recordings.putLast(next)
  }

  async #findNeed(recording: Recording): Promise<RecordingNeed | null | undefined> {
    const { recordings, provider } = this.#tools
    if (recordings.account !== recording.facts.account) return 'sign-in'
    if (recording.end) return await this.#tryGateway()
    if (!(await provider.hasMicrophone())) {
      // The microphone was pulled out, and is as good as new when it is back.
      recording.vainStarts = recording.muteUntil = 0
      return 'microphone'
    }
    if (Date.now() < recording.muteUntil) return 'microphone'
    // An app that has let go may take the microphone again in a moment, and else its call counts as over.
    const isAway = () => recording.call?.current?.isAway
    if (recording.need === 'microphone' && !isAway()) {
      // The gateway may take its time, and somebody speaks.
      recording.need = 'connection'
      recording.wasMute = true
      this.#openOrCloseMicrophone()
      setTimeout(() => this.update(), PROMPT_MS)
    }
    const need = await this.#tryGateway()
    return need === undefined && isAway() ? recording.need : need
  }

  /** What keeps sound from being written down, though there is a microphone. In a long outage that is rarely asked. */
  async #tryGateway(): ReturnType<RecordingNeedsTools['provider']['findNeed']> {
    this.#outage ??= new Outage()
    if (this.#outage.restMs > 0) return 'connection'
    this.#outage.noteTry()
    return await this.#tools.provider.findNeed()
  }
}
