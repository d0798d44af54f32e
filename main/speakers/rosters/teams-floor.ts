import type { RosterParticipant } from '#shared/speakers/meeting-ax-roster.ts'

const TEAMS_DUTY_WINDOW_MS = 20_000
const TEAMS_DUTY_MAX_STEP_MS = 2000
const TEAMS_DUTY_FIRST_STEP_MS = 500
const TEAMS_STUCK_MIN_OBSERVED_MS = 30_000
const TEAMS_STUCK_DUTY = 0.9

interface Poll {
  tiles: RosterParticipant[]
  nowMs: number
}

/** Who has the floor in Teams, whose frame also lights for a noisy microphone and for a raised hand. */
export class TeamsFloor {
  /** The duty is the share of the recent time for which a name was lit. */
  readonly #names = new Map<string, { duty: number; observedMs: number; lastUpdateMs: number }>()

  observe({ tiles, nowMs }: Poll): void {
    for (const { name, active } of tiles) {
      const key = name.toLocaleLowerCase()
      const { duty, observedMs, lastUpdateMs } = this.#names.get(key) ?? { duty: 0, observedMs: 0, lastUpdateMs: undefined }
      const stepMs = lastUpdateMs === undefined ? TEAMS_DUTY_FIRST_STEP_MS : Math.max(0, nowMs - lastUpdateMs)
      const weight = Math.min(stepMs, TEAMS_DUTY_MAX_STEP_MS) / TEAMS_DUTY_WINDOW_MS
      this.#names.set(key, { duty: duty * (1 - weight) + (active ? weight : 0), observedMs: observedMs + stepMs, lastUpdateMs: nowMs })
    }
  }

  isStuck(name: string): boolean {
    const entry = this.#names.get(name.toLocaleLowerCase())
    return entry !== undefined && entry.observedMs >= TEAMS_STUCK_MIN_OBSERVED_MS && entry.duty >= TEAMS_STUCK_DUTY
  }

  resolve({ tiles }: Poll): string | undefined {
    const candidates = tiles.filter(({ name, active }) => active && !this.isStuck(name))
    return (candidates.find(({ handRaised }) => !handRaised) ?? candidates[0])?.name
  }

  reset(): void {
    this.#names.clear()
  }
}
