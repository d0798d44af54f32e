import type { ChatRooms } from './chat/chat-rooms.ts'
import type { TranscriptionGateway } from './gateway/transcription-gateway.ts'
import type { RequestTrouble } from './http/request-trouble.ts'
import type { InsightAgents } from './insights/insight-agents.ts'
import type { InsightRooms } from './insights/insight-rooms.ts'
import type { DeviceSessions } from './meetings/device-sessions.ts'
import type { MeetingAnalysis } from './meetings/meeting-analysis.ts'
import type { MissingBots } from './meetings/missing-bots.ts'
import type { NoteRooms } from './notes/note-rooms.ts'
import type { Recordings } from './recordings/recordings.ts'
import type { FeatureFlags } from './sinks/feature-flags.ts'
import type { Received } from './sinks/received.ts'
import type { Secrets } from './sign-in/secrets.ts'
import type { SignIns } from './sign-in/sign-ins.ts'
import type { Records } from './storage/records.ts'
import type { TextsControls } from './texts/texts-controls.ts'

/** What the answers of the backend are made from. */
export interface BackendParts {
  records: Records
  signIns: SignIns
  /** Each admits one audio stream to the transcription gateway. */
  transcriptionSessions: Secrets<{ userId: string }>
  gateway: TranscriptionGateway
  /** Each admits a person's pages to the realtime rooms until it expires. */
  realtimeSessions: Secrets<{ userId: string }>
  noteRooms: NoteRooms
  chatRooms: ChatRooms
  insightRooms: InsightRooms
  insightAgents: InsightAgents
  analysis: MeetingAnalysis
  missingBots: MissingBots
  deviceSessions: DeviceSessions
  texts: TextsControls
  recordings: Recordings
  featureFlags: FeatureFlags
  received: Received
  /** Plays a slow network: every request of the app waits this long for its turn. */
  latency: { ms: number }
  requestTrouble: RequestTrouble
}
