import { refuseCalls } from '../core/channels/refuse-calls.ts'

/** Names the people who speak on the far side of a call. It knows nobody yet. */
class SpeakerIdentification {
  resetConfigForSession(): void {}
}

export const speakerIdentification = new SpeakerIdentification()

export function registerSpeakerIdentificationHandlers(): void {
  refuseCalls('speaker-identification')
}

export function wireSpeakerIdentification(): void {}
