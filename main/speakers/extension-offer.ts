/*
 * Decides whether a finished call earns the user an offer of the browser extension, and keeps that
 * offer until it is taken up or replaced. One record in the preferences holds all the state: a new
 * call overwrites it, a dismissal marks it, and installing uses the browser it names. Reads go
 * through the schema, so the functions here can rely on a known browser and a non-empty meeting
 * id. Once a new offer is stored, the main window's page is told that the speaker status has
 * changed.
 */
import * as z from 'zod'
import { hostPlatform } from '#native/host/host-platform.ts'
import { openUrl } from '#native/shell/open-url.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { SpeakerIdentificationStatus } from '#shared/speakers/speaker-identification.ts'
import { buildSettings } from '../core/build-settings.ts'
import { sendToPage } from '../core/channels/send-to-page.ts'
import { messageOf } from '../core/errors/message-of.ts'
import { systemTools } from '../core/install-location/system-tools.ts'
import { getMainWindow } from '../core/main-window/current-main-window.ts'
import {
  getSpeakerNamesExtensionSuggestion,
  setSpeakerNamesExtensionSuggestion,
  type SpeakerNamesExtensionSuggestion
} from '../core/preferences/speaker-names-records.ts'
import { normalizeCalendarProvider } from '../meetings/calendar/calendar-provider.ts'
import { findCalendarEventForMeeting } from '../meetings/calendar/find-calendar-event.ts'
import { extensionBrowserName } from './meeting-apps.ts'
import type { NamedRecordingEnd } from './speaker-identification.ts'
import { log } from './speaker-log.ts'

/**
 * A record whose browser is not in the extension's list is refused as a whole, whereas a missing
 * or malformed `bannerDismissed` only falls back to false.
 */
const suggestionSchema = z.object({
  meetingId: z.string().min(1),
  browserBundleId: z.string().refine(extensionBrowserName),
  recordedAt: z.number(),
  bannerDismissed: z.boolean().catch(false)
})

/** After a Meet call in a browser that nothing could read, has the meeting's page offer the extension. */
export async function offerExtensionAfterCall(call: NamedRecordingEnd, isExtensionConnected: () => boolean): Promise<void> {
  const candidate = isExtensionConnected() ? undefined : extensionSuggestionCandidate(call)
  // The connection is checked again because the extension may connect while the calendar lookup is
  // awaited; without that, an offer could be stored for something already in use.
  if (!candidate || !(await wasGoogleMeet(candidate.meetingId)) || isExtensionConnected()) return
  setSpeakerNamesExtensionSuggestion({ ...candidate, recordedAt: Date.now(), bannerDismissed: false })
  log.info('Offering the Kiroa extension after a Google Meet call in %s', candidate.browserBundleId)
  sendToPage(getMainWindow(), IPC_CHANNELS.SPEAKER_ID_STATUS_CHANGED)
}

/** The offer that stands. One that has been taken up is forgotten. */
export function currentExtensionSuggestion(extensionConnected: boolean): SpeakerIdentificationStatus['extensionSuggestion'] {
  const suggestion = storedSuggestion()
  if (!suggestion) return null
  if (extensionConnected) {
    setSpeakerNamesExtensionSuggestion(undefined)
    return null
  }
  const { meetingId, browserBundleId, bannerDismissed } = suggestion
  // The schema lets only browsers with a known name through, so this lookup cannot come back
  // undefined.
  return { meetingId, browser: extensionBrowserName(browserBundleId)!, bannerDismissed }
}

export function dismissExtensionSuggestion(meetingId: string): void {
  const suggestion = storedSuggestion()
  // A dismissal that arrives late, for an earlier meeting's offer, must not hide the one stored
  // since.
  if (suggestion?.meetingId !== meetingId || suggestion.bannerDismissed) return
  setSpeakerNamesExtensionSuggestion({ ...suggestion, bannerDismissed: true })
}

/** Opens the extension's page in the store: in the browser that the call was in, which need not be the default one. */
export async function installSpeakerNamesExtension(): Promise<void> {
  const browser = hostPlatform() === 'darwin' ? storedSuggestion()?.browserBundleId : undefined
  // Without a stored browser, off macOS, or when opening in that browser fails, `openUrl` takes
  // over, and a failure there reaches the caller.
  if (!browser || !(await openListingIn(browser))) await openUrl(buildSettings.extensionListingUrl)
}

async function openListingIn(browser: string): Promise<boolean> {
  try {
    await systemTools.run('/usr/bin/open', ['-b', browser, buildSettings.extensionListingUrl])
    return true
  } catch (error) {
    log.warn('Opening the extension page in %s failed: %s', browser, messageOf(error, String(error)))
    return false
  }
}

function extensionSuggestionCandidate({ meetingId, browserWithoutReader, extensionReported }: NamedRecordingEnd) {
  return meetingId && browserWithoutReader && !extensionReported ? { meetingId, browserBundleId: browserWithoutReader } : undefined
}

async function wasGoogleMeet(meetingId: string): Promise<boolean> {
  try {
    const found = await findCalendarEventForMeeting(meetingId, { withMeetingUrl: true })
    return normalizeCalendarProvider(found?.event.conferencing_provider, found?.meetingUrl) === 'gmeet'
  } catch (error) {
    // A failed lookup counts as a no: unless the call is known to be Google Meet, no offer is
    // made.
    log.warn('Could not check whether the call was Google Meet: %s', messageOf(error, String(error)))
    return false
  }
}

function storedSuggestion(): SpeakerNamesExtensionSuggestion | undefined {
  return getSpeakerNamesExtensionSuggestion(parseExtensionSuggestionRecord)
}

function parseExtensionSuggestionRecord(stored: unknown): SpeakerNamesExtensionSuggestion | undefined {
  // A failed parse has no `data`, so a broken record reads the same as no offer.
  return suggestionSchema.safeParse(stored).data
}
