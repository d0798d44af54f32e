/*
 * Translates each message from the browser extension into calls on the speaker sink, after
 * settling which time the event gets.
 */
import type { ExtensionMessage } from '#shared/speakers/bridge-protocol.ts'
import type { SpeakerEventSink } from '../speaker-event-sink.ts'

const MAX_CLOCK_SKEW_PAST_MS = 60_000
const MAX_CLOCK_SKEW_FUTURE_MS = 5000

/** Tells the sink what the extension has seen. */
export function applyMeetBridgeMessage({ message, sink, now }: { message: ExtensionMessage; sink: SpeakerEventSink; now: number }): void {
  const { observedAtMs } = message
  // A time too far from this clock is replaced by now, with both limits themselves still accepted.
  // With now at 100,000, the times 40,000 to 105,000 are kept, while 39,999 and 105,001 become
  // 100,000.
  const at = observedAtMs < now - MAX_CLOCK_SKEW_PAST_MS || observedAtMs > now + MAX_CLOCK_SKEW_FUTURE_MS ? now : observedAtMs
  switch (message.type) {
    case 'active-speaker-changed': {
      const { participantId, participantName, selfSpeaking } = message
      if (selfSpeaking) return sink.observeSelf(at)
      if (!participantId && !participantName) return sink.clear(at)
      return sink.observe({ participantId: participantId ?? undefined, participantName: participantName ?? undefined, eventTimeMs: at })
    }
    case 'meet-participants-changed': {
      const { selfParticipantIds, soleRemote } = message
      sink.setSelf({ participantIds: selfParticipantIds })
      // A sole remote makes a count of two, the user included. If it has no name it is passed on
      // as one unnamed tile, and without a sole remote the count is unknown, not zero.
      return sink.updateRoster({
        remoteNames: soleRemote?.participantName ? [soleRemote.participantName] : [],
        unnamedRemoteTiles: soleRemote && !soleRemote.participantName ? 1 : 0,
        participantCount: soleRemote ? 2 : null,
        observedAtMs: at,
        selfTileSeen: selfParticipantIds.length > 0
      })
    }
    case 'meeting-ended':
      return sink.clear(at)
    // These say nothing of speakers, and must not keep the reader of Meet's window from its work.
    case 'participant-count-changed':
    case 'meeting-presence':
  }
}
