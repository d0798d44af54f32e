/*
 * Reads a meeting's transcript, shortens it and posts it through the desktop bridge for a title
 * and summary. Failures are logged and answered with a fallback.
 */
import { API_BASE_URL, MeetingService } from '#packages/openapi-client/index.ts'
import { assembleTranscript } from './assemble-transcript.ts'

const SHORT_RECORDING_FALLBACK = 'Looks like the recording is really short, we do not have a summary yet.'
const REQUEST_LIMIT_MS = 60_000

interface QuickIntel {
  title: string | null
  summary: string | null
  /** Null when the transcript could not be read. */
  hasTranscript: boolean | null
}

/** A title and a few words about a meeting, long before its summary. It never fails. */
export async function fetchMeetingQuickIntel(meetingId: string): Promise<QuickIntel> {
  // Changed on the way: it begins with an unknown transcript, and a failure after the reading
  // returns it with the transcript confirmed.
  const fallback: QuickIntel = { title: null, summary: SHORT_RECORDING_FALLBACK, hasTranscript: null }
  try {
    const { data } = await MeetingService.getTranscriptsApiV1MeetingsMeetingIdTranscriptsGet({
      path: { meeting_id: meetingId },
      throwOnError: true
    })
    // Sentences of nothing but white space do not count, so a transcript made only of them is
    // taken as empty.
    const sentences = (data.transcript_sentences ?? []).filter(({ text }) => text.trim())
    if (sentences.length === 0) {
      console.warn('[QuickIntel] No transcript sentences')
      // The one case that gives false, by which finalizeForSummary knows that no summary will
      // come.
      return { title: null, summary: null, hasTranscript: false }
    }
    fallback.hasTranscript = true

    const { ok, body } = await window.desktopBridge.apiFetch({
      url: `${API_BASE_URL}/meeting-quick-intel`,
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ transcript: assembleTranscript(sentences), meetingId }),
      timeoutMs: REQUEST_LIMIT_MS
    })
    if (!ok) {
      console.warn('[QuickIntel] BFF error body:', body)
      return fallback
    }
    const { title, summary } = JSON.parse(body) as Partial<QuickIntel>
    // Only a missing or null summary is replaced; an empty one stays.
    return { title: title ?? null, summary: summary ?? SHORT_RECORDING_FALLBACK, hasTranscript: true }
  } catch (error) {
    console.error('[QuickIntel] Error:', error)
    return fallback
  }
}
