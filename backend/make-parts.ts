/*
 * Creates the parts of the backend around one store of records and returns them as a single
 * object. Parts that must know the same state are made first as constants and handed to each
 * other, so the order of these lines matters.
 */
import type { BackendParts } from './backend-parts.ts'
import { ChatRooms } from './chat/chat-rooms.ts'
import { TranscriptionGateway } from './gateway/transcription-gateway.ts'
import { RequestTrouble } from './http/request-trouble.ts'
import { InsightAgents } from './insights/insight-agents.ts'
import { InsightRooms } from './insights/insight-rooms.ts'
import { DeviceSessions } from './meetings/device-sessions.ts'
import { MeetingAnalysis } from './meetings/meeting-analysis.ts'
import { MissingBots } from './meetings/missing-bots.ts'
import { nameMeeting } from './meetings/name-meeting.ts'
import { NoteRooms } from './notes/note-rooms.ts'
import { Recordings } from './recordings/recordings.ts'
import { Secrets } from './sign-in/secrets.ts'
import { SignIns } from './sign-in/sign-ins.ts'
import { FeatureFlags } from './sinks/feature-flags.ts'
import { Received } from './sinks/received.ts'
import type { Records } from './storage/records.ts'
import { TextsControls } from './texts/texts-controls.ts'

/**
 * One hour: 60 times 60,000 is 3,600,000 ms. Both kinds of session use it.
 */
const ROOM_PASS_LIFETIME_MS = 60 * 60_000

interface PartsOptions {
  origin: string
  dataFolder?: string | undefined
  analysisStageMs: number
}

/** Puts the backend together around its records. */
export function makeParts(records: Records, { origin, dataFolder, analysisStageMs }: PartsOptions): BackendParts {
  // The gateway and the returned parts must hold this same instance; with one each, a secret kept
  // in one would be unknown to the other.
  const transcriptionSessions = new Secrets<{ userId: string }>(ROOM_PASS_LIFETIME_MS)
  // Note, chat and insight rooms share this instance in the same way.
  const realtimeSessions = new Secrets<{ userId: string }>(ROOM_PASS_LIFETIME_MS)
  const insightRooms = new InsightRooms(records, realtimeSessions)
  // The agents get a function instead of the rooms themselves, and each view they pass to it goes
  // on to the rooms created above.
  const insightAgents = new InsightAgents(records, (view) => insightRooms.announce(view))
  const recordings = new Recordings(records, origin, dataFolder)
  return {
    records,
    signIns: new SignIns(records),
    transcriptionSessions,
    gateway: new TranscriptionGateway(transcriptionSessions),
    realtimeSessions,
    noteRooms: new NoteRooms(records, realtimeSessions, (noteId) => {
      // Names each meeting that the note belongs to; a note that is gone or has no meetings leads
      // to nothing.
      for (const id of records.of('note').get(noteId)?.meeting_ids ?? []) nameMeeting(records, id)
    }),
    chatRooms: new ChatRooms({ records, recordings }, realtimeSessions),
    insightRooms,
    insightAgents,
    analysis: new MeetingAnalysis(records, analysisStageMs),
    missingBots: new MissingBots(records),
    deviceSessions: new DeviceSessions({ records, insightAgents }),
    texts: new TextsControls(records),
    recordings,
    featureFlags: new FeatureFlags(records),
    latency: { ms: 0 },
    requestTrouble: new RequestTrouble(),
    received: new Received()
  }
}
