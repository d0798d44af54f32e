import type { MeetingAxRoster, RosterParticipant } from '#shared/speakers/meeting-ax-roster.ts'
import type { SpeakerEventSink } from '../speaker-event-sink.ts'

export interface AppliedRoster {
  remoteSpeaker: string | null
  /** By what the user's tile in Meet was known. */
  selfTile: 'page' | 'name' | null
}

/** Tells the sink who talks and who is there. */
export function applyRoster({ roster, sink }: { roster: MeetingAxRoster; sink: SpeakerEventSink }): AppliedRoster {
  const { participants, observedAtMs: at } = roster
  // Other nonsense throws by itself or is gone with the next roster; this would spoil the time of every later event.
  if (!Number.isFinite(at)) throw new TypeError('The roster has no time')
  if (roster.selfDisplayName) sink.setSelf({ displayName: roster.selfDisplayName })
  const isMeet = roster.app === 'meet'
  const isYoursByName = ({ name }: RosterParticipant) => isMeet && sink.isSelf({ name })
  const yours = participants.filter((participant) => participant.isSelf || isYoursByName(participant))
  const selfTile = roster.selfConfirmed ? 'page' : participants.some(isYoursByName) ? 'name' : null
  if (selfTile) sink.confirmSelfTile()

  const talking = isMeet ? participants.find((one) => one.active && !yours.includes(one))?.name : roster.participantName
  const selfTalks = Boolean(talking && sink.isSelf({ name: talking }))
  const selfActive = roster.selfActive || yours.some(({ active }) => active)
  // In Meet, a tile that is lit together with the user's own is not to be trusted.
  const remoteSpeaker = talking && !selfTalks && !(isMeet && selfActive) ? talking : null
  if (remoteSpeaker) sink.observe({ participantName: remoteSpeaker, eventTimeMs: at })
  else if (selfActive || selfTalks) sink.observeSelf(at)
  else sink.clear(at)

  sink.updateRoster({
    remoteNames: participants.filter(({ name, isSelf }) => !isSelf && !sink.isSelf({ name })).map(({ name }) => name),
    unnamedRemoteTiles: roster.unnamedTiles,
    participantCount: roster.participantCount,
    countRequired: roster.countRequired,
    truncated: roster.truncated,
    observedAtMs: at,
    selfTileSeen: yours.length > 0
  })
  return { remoteSpeaker, selfTile }
}
