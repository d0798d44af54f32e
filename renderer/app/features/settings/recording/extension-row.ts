import type { SpeakerIdentificationStatus } from '#shared/speakers/speaker-identification.ts'

export type ExtensionRowChoice = { kind: 'connected' } | { kind: 'install'; browser: string | null }

/** What to say of the browser extension. Where Google Meet can be read without it, it is offered only after a call that lacked it. */
export function extensionRow(status: SpeakerIdentificationStatus | undefined, meetReaderOn: boolean): ExtensionRowChoice | null {
  if (!status?.bridgeAvailable) return null
  if (status.extensionConnected) return { kind: 'connected' }
  if (status.extensionSuggestion) return { kind: 'install', browser: status.extensionSuggestion.browser }
  return meetReaderOn ? null : { kind: 'install', browser: null }
}
