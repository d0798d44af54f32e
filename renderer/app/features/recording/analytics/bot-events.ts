import { eventReporter } from './event-reporter.ts'

interface OfBotRequest {
  /** The control that the user asked from. */
  source: string
  meeting_id: string
}

export const trackAdhocBotMenuOpened = eventReporter<{ source: 'header' }>('adhoc_bot_menu', 'opened')
export const trackAdhocBotOptionSelected = eventReporter<{ option: 'add_bot' | 'transcribe' }>('adhoc_bot_option', 'selected')
export const trackAdhocBotUrlSubmitted = eventReporter<{ url_host: string }>('adhoc_bot_url', 'submitted')
export const trackAdhocBotUrlSucceeded = eventReporter<{ url_host: string; meeting_id: string }>('adhoc_bot_url', 'succeeded')
export const trackAdhocBotUrlFailed = eventReporter<{ url_host: string; error_kind: string }>('adhoc_bot_url', 'failed')
export const trackMeetingBotRequestInitiated = eventReporter<OfBotRequest>('meeting_bot_request', 'initiated')
export const trackMeetingBotRequestSucceeded = eventReporter<OfBotRequest>('meeting_bot_request', 'succeeded')
export const trackMeetingBotRequestFailed = eventReporter<OfBotRequest & { error_kind: string }>('meeting_bot_request', 'failed')

/** All that analytics may know of a meeting's link: the rest of it lets anybody in. */
export function safeUrlHost(url: string): string {
  return (URL.canParse(url) && new URL(url).host) || 'unknown'
}

/** All that analytics may know of a failure. */
export function errorKindOf(error: unknown): string {
  return error instanceof Error ? error.name : 'unknown'
}
