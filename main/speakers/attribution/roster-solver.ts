import { normalizeDisplayName } from '#shared/speakers/normalize-display-name.ts'

const SOLE_REMOTE_RESET_MS = 7000
const SOLE_REMOTE_STABILITY_MS = 15_000
const MAX_SPANS = 500

/** One reading of who is in a call, the user left out. */
export interface RosterObservation {
  remoteNames: string[]
  unnamedRemoteTiles: number
  participantCount: number | null
  countRequired?: boolean
  /** The reading broke off, so there may be others. */
  truncated?: boolean
  observedAtMs: number
  selfKnown: boolean
}

interface SoleRemoteSpan {
  name: string
  key: string
  sinceMs: number
  qualifiesAtMs: number
  lastSeenMs: number
  closedAtMs?: number
}

/** Knows when only one other person was in the call, whose every word on the far side must then have been. */
export class RosterSolver {
  readonly #spans: SoleRemoteSpan[] = []
  readonly #seenNames = new Set<string>()

  update(reading: RosterObservation): void {
    const { observedAtMs: atMs } = reading
    const names = reading.remoteNames.map((name) => name.trim()).filter(Boolean)
    for (const name of names) this.#seenNames.add(normalizeDisplayName(name))
    const newest = this.#spans.at(-1)
    const open = newest?.closedAtMs === undefined ? newest : undefined
    const [name] = names
    if (!name || names.length > 1 || !showsEverybody(reading)) {
      if (open) open.closedAtMs = Math.max(atMs, open.sinceMs)
      return
    }
    const key = normalizeDisplayName(name)
    if (open?.key === key && atMs - open.lastSeenMs <= SOLE_REMOTE_RESET_MS) {
      open.lastSeenMs = Math.max(open.lastSeenMs, atMs)
      return
    }
    // Where others have been seen, one tile may only be a view that shows whoever speaks.
    const qualifiesAtMs = atMs + (this.#seenNames.size > 1 ? SOLE_REMOTE_STABILITY_MS : 0)
    this.#spans.push({ name, key, sinceMs: atMs, qualifiesAtMs, lastSeenMs: atMs })
    if (this.#spans.length > MAX_SPANS) this.#spans.shift()
  }

  candidateAt(atMs: number): string | undefined {
    const span = this.#spans.findLast(({ sinceMs }) => sinceMs <= atMs)
    if (!span) return undefined
    const endMs = Math.min(span.lastSeenMs + SOLE_REMOTE_RESET_MS, span.closedAtMs ?? Infinity)
    return atMs >= span.qualifiesAtMs && atMs <= endMs ? span.name : undefined
  }
}

function showsEverybody({ unnamedRemoteTiles, participantCount, countRequired, truncated, selfKnown }: RosterObservation): boolean {
  const countFits = participantCount === 2 || (participantCount === null && !countRequired)
  return countFits && selfKnown && unnamedRemoteTiles === 0 && !truncated
}
