import type { MeetAxConfig } from '#shared/speakers/meet-ax-config.ts'
import type { MeetingApp, SpeakerSource } from '#shared/speakers/speaker-identification.ts'
import type { Person, SelfIdentity, SpeakerObservation } from '#shared/speakers/speaker-timeline.ts'
import type { RosterObservation } from './attribution/roster-solver.ts'
import type { SpeakerDiagnostics } from './speaker-diagnostics.ts'

/** Where one source puts what it sees during one recording. Without a time, it was seen now. */
export interface SpeakerEventSink {
  readonly diagnostics: SpeakerDiagnostics
  readonly source: SpeakerSource
  observe(observation: SpeakerObservation): void
  observeSelf(eventTimeMs?: number): void
  clear(eventTimeMs?: number): void
  setSelf(identity: SelfIdentity): void
  confirmSelfTile(): void
  updateRoster(reading: Omit<RosterObservation, 'selfKnown'> & { selfTileSeen: boolean }): void
  isSelf(person: Person): boolean
}

/** Starts reading a meeting app's window. If it can't, it is asked again at the next look at the microphone. */
export type MeetingAppReaderFactory = (wish: { app: MeetingApp; sink: SpeakerEventSink; meetAx: MeetAxConfig }) => { stop(): void } | null
