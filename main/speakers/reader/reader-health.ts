/*
 * Keeps running totals for one speaker reader and turns them into a log entry on request. The note
 * methods add what a pass, a poll or a roster brings, and the entry is built without resetting
 * anything, so its figures run from the reader's creation. Only a roster moves the clock that
 * decides whether the reader counts as blind.
 */
import { MEETING_AX_BLIND_REASONS, type AxArmAttribute, type MeetPassDetails } from '#shared/speakers/meeting-ax-messages.ts'
import { ROSTER_BLIND_REASONS, type MeetingAxRoster } from '#shared/speakers/meeting-ax-roster.ts'
import type { SpeakerSource } from '#shared/speakers/speaker-identification.ts'
import type { AppliedRoster } from './apply-roster.ts'

const BLIND_AFTER_MS = 10_000

/** How much a reader has seen; for the log. */
export class ReaderHealth {
  readonly #speakers = new Set<string>()
  /**
   * Each known reason starts at 0, so the log entry lists it even if it never came up, and
   * noteBlind can tell a known reason by its having a count.
   */
  readonly #blindPolls = new Map<unknown, number>([...MEETING_AX_BLIND_REASONS, ...ROSTER_BLIND_REASONS].map((reason) => [reason, 0]))
  readonly #meet = {
    host: null as string | null,
    armed_attribute: null as AxArmAttribute | null,
    selectors: null as string | null,
    window_id_unavailable: 0,
    picture_in_picture_passes: 0,
    self_tile: null as AppliedRoster['selfTile']
  }
  #rosters = 0
  #passes = 0
  #truncatedPolls = 0
  #lastRoster: MeetingAxRoster | undefined
  /**
   * Starts at creation, so a reader that never gets a roster counts as blind once more than 10,000
   * ms have gone by.
   */
  #lastEventAtMs = Date.now()

  noteArmed(attribute: AxArmAttribute): void {
    this.#meet.armed_attribute = attribute
  }

  notePass(meet: MeetPassDetails | undefined): void {
    this.#passes += 1
    if (!meet) return
    this.#meet.selectors = meet.selectors
    this.#meet.window_id_unavailable += meet.windowIdUnavailable
    if (meet.host) this.#meet.host = meet.host
    if (meet.page === 'picture-in-picture') this.#meet.picture_in_picture_passes += 1
  }

  noteBlind(reason: string | null): void {
    const count = this.#blindPolls.get(reason)
    if (count !== undefined) this.#blindPolls.set(reason, count + 1)
  }

  /**
   * Counts the roster's blind reason itself, so a further noteBlind for the same roster would
   * count it twice.
   */
  noteRoster(roster: MeetingAxRoster, { remoteSpeaker, selfTile }: AppliedRoster): void {
    this.#rosters += 1
    this.#lastRoster = roster
    this.#lastEventAtMs = Date.now()
    this.noteBlind(roster.blindReason)
    if (roster.truncated) this.#truncatedPolls += 1
    // Case is dropped, so "Bo" and "bo" are one speaker.
    if (remoteSpeaker) this.#speakers.add(remoteSpeaker.toLocaleLowerCase())
    this.#meet.self_tile ??= selfTile
  }

  line(source: SpeakerSource) {
    const sinceMs = Date.now() - this.#lastEventAtMs
    return {
      event: 'speaker-source-health',
      source,
      events: this.#rosters,
      passes: this.#passes,
      unique_speakers: this.#speakers.size,
      ms_since_last_event: sinceMs,
      blind: sinceMs > BLIND_AFTER_MS,
      layout: this.#lastRoster?.layoutRegime ?? 'unknown',
      app_version: this.#lastRoster?.appVersion ?? null,
      truncated_polls: this.#truncatedPolls,
      blind_polls: Object.fromEntries(this.#blindPolls) as Record<string, number>,
      ...(source === 'meet-ax' && this.#meet)
    }
  }
}
