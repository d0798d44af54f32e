import type { MeetingApp } from './speaker-identification.ts'

/** Why no tile was read although a meeting's window is there. */
export const ROSTER_BLIND_REASONS = ['empty-roster', 'controls-only', 'truncated-walk'] as const

export interface RosterParticipant {
  name: string
  active: boolean
  isSelf: boolean
  /** Teams only. */
  handRaised?: boolean
}

/** One reading of a meeting app's tiles. */
export interface MeetingAxRoster {
  app: MeetingApp
  meetingWindowPresent: boolean
  participants: RosterParticipant[]
  unnamedTiles: number
  /** Who on the far side is talking, in the parser's view. */
  participantName: string | null
  selfDisplayName: string | null
  selfActive: boolean
  /** The app's own count, which only Zoom shows. */
  participantCount: number | null
  layoutRegime: 'gallery' | 'floating' | 'compact' | 'controls-only' | 'pre-meeting' | 'unknown'
  appVersion: string | null
  /** The walk stopped at one of its budgets, so tiles may be missing. */
  truncated: boolean
  blindReason: (typeof ROSTER_BLIND_REASONS)[number] | null
  observedAtMs: number
  /** Meet only: a tile marked as the user's has been seen. */
  selfConfirmed?: boolean
  /** Meet only: one other tile doesn't prove that only one other person is there. */
  countRequired?: true
}
