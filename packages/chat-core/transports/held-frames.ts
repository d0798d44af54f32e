import { WSMessageType, type ChatRoomFrame } from '../model/index.ts'
import type { ChatTransportLogger } from '../room/room-log.ts'

const MAX_HELD_NEXT_TURN_FRAMES = 2000
const HELD_NEXT_TURN_MAX_AGE_MS = 15_000

/** A room may follow an error with a "done" that is numbered as if it began a turn. It ends nothing. */
export function isTrailingDoneAfterError(previous: ChatRoomFrame | undefined, frame: ChatRoomFrame): boolean {
  const isFirstDone = frame.type === WSMessageType.ASSISTANT_DONE && frame.seq === 0
  return isFirstDone && previous?.type === WSMessageType.ERROR && previous.stream_id === frame.stream_id
}

/** The frames of an answer that began before the page has attached to it. */
export class HeldFrames {
  readonly #log: ChatTransportLogger
  #heldNextTurnFrames: ChatRoomFrame[] = []
  #heldNextTurnSince = 0
  #hasLostFrames = false

  constructor(log: ChatTransportLogger) {
    this.#log = log
  }

  hold(frame: ChatRoomFrame): void {
    const last = this.#heldNextTurnFrames.at(-1)
    if (isTrailingDoneAfterError(last, frame)) return
    if (frame.seq === 0) {
      this.clear()
      this.#heldNextTurnSince = Date.now()
    } else if (
      last?.stream_id !== frame.stream_id ||
      frame.seq !== this.#heldNextTurnFrames.length ||
      frame.seq >= MAX_HELD_NEXT_TURN_FRAMES
    ) {
      this.#log.warn('Dropped held next-turn frames', { got: frame.seq, held: this.#heldNextTurnFrames.length })
      this.#heldNextTurnFrames = []
      this.#hasLostFrames = true
      return
    }
    this.#heldNextTurnFrames.push(frame)
  }

  /** Hands over what is held. Undefined means that the answer's beginning is lost, and has to be asked for on a new socket. */
  take(): ChatRoomFrame[] | undefined {
    const frames = this.#heldNextTurnFrames
    const isStale = frames.length > 0 && Date.now() - this.#heldNextTurnSince > HELD_NEXT_TURN_MAX_AGE_MS
    if (isStale) this.#log.warn('Discarded stale held next-turn frames', { held: frames.length })
    const isLost = isStale || this.#hasLostFrames
    this.clear()
    return isLost ? undefined : frames
  }

  clear(): void {
    this.#heldNextTurnFrames = []
    this.#hasLostFrames = false
  }
}
