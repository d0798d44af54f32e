import { settings } from '../storage.ts'

const PROMPT_KEY = 'speakerIdentification.accessibilityPrompt'
const SUGGESTION_KEY = 'speakerIdentification.extensionSuggestion'

/** How often, and when last, the user has waved away the question for speakers' names. */
export interface SpeakerNamesPromptHistory {
  lastDismissedAt?: number
  dismissCount: number
}

/** An offer to install the browser extension, made after a call that could not be read. */
export interface SpeakerNamesExtensionSuggestion {
  meetingId: string
  browserBundleId: string
  recordedAt: number
  bannerDismissed: boolean
}

export function getSpeakerNamesPromptHistory(): SpeakerNamesPromptHistory {
  const { lastDismissedAt, dismissCount } = Object(settings().get(PROMPT_KEY)) as Record<string, unknown>
  return {
    ...(typeof lastDismissedAt === 'number' && { lastDismissedAt }),
    dismissCount: typeof dismissCount === 'number' ? dismissCount : 0
  }
}

export function setSpeakerNamesPromptHistory(history: SpeakerNamesPromptHistory): void {
  settings().set(PROMPT_KEY, history)
}

/** The stored suggestion as `parse` reads it: only speaker identification knows which browsers have the extension. */
export function getSpeakerNamesExtensionSuggestion(
  parse: (stored: unknown) => SpeakerNamesExtensionSuggestion | undefined
): SpeakerNamesExtensionSuggestion | undefined {
  return parse(settings().get(SUGGESTION_KEY))
}

export function setSpeakerNamesExtensionSuggestion(suggestion: SpeakerNamesExtensionSuggestion | undefined): void {
  if (suggestion) settings().set(SUGGESTION_KEY, suggestion)
  else settings().delete(SUGGESTION_KEY)
}
