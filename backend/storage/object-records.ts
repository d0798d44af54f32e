import type {
  Account,
  Citation,
  Contact,
  CustomObjectRecord,
  CustomWord,
  DomainObjectList,
  EmailAccount,
  EmailTemplate,
  EventSchedule,
  Meeting,
  MeetingParticipant,
  MeetingShare,
  Note,
  NoteView,
  PermissionSetGroup,
  Pipeline,
  PreMeetingPrep,
  Sequence,
  Team,
  Tracker,
  User
} from '#packages/openapi-client/operations/index.ts'
import type { AgentSessionRecord, ChatFileRecord, ChatMessageRecord, ChatRecord } from '../chat/chat-records.ts'
import type { InsightItemRecord, InsightViewRecord } from '../insights/insight-records.ts'
import type { TextRecords } from '../texts/text-records.ts'
import type { RecordingRecord } from '../recordings/recording-record.ts'

/** A record as it is kept: with every field, null where there is nothing. */
type Full<Type> = { [Field in keyof Type]-?: Exclude<Type[Field], undefined> }

export interface UserRecord extends Full<Omit<User, 'primary_email'>> {
  first_name: string
  last_name: string
  display_name: string
  email: string
  job_title: string
  roles: string[]
  organization_association_status: 'ACTIVE' | 'INACTIVE'
}

export interface OrganizationRecord {
  id: string
  display_name: string
  organization_profile: { custom_words: CustomWord[] }
}

/** The switches of the desktop app that follow a person to another computer. Its id is the user's. */
interface DesktopPreferencesRecord {
  id: string
  meeting: Record<string, boolean>
}

/** A signed-in desktop app. Its id is a digest of its token, so the data folder opens no account. */
interface DesktopSignInRecord {
  id: string
  user_id: string
  created_at: string
}

/** A feature flag whose value was set here. Its id is the flag's key. */
interface FeatureFlagRecord {
  id: string
  setting: boolean | { payload: unknown }
}

export interface CalendarEventRecord {
  id: string
  /** Whose calendar holds this copy of the event. */
  user_id: string
  group_key: string
  meeting_id: string | null
  title: string
  description: string | null
  starts_at: string
  ends_at: string
  is_all_day_event: boolean
  location: string | null
  html_link: string
  conferencing_provider: string | null
  conferencing_details: { url: string } | null
  participants: MeetingParticipant[]
}

export interface MeetingRecord extends Full<Omit<Meeting, 'is_editable' | 'active_local_meeting_session_id'>> {
  title: string
  updated_at: string
  created_at: string
  invitee_user_id_list: string[]
  attendee_user_id_list: string[]
  invitee_contact_id_list: string[]
  attendee_contact_id_list: string[]
  account_id_list: string[]
  pipeline_id_list: string[]
  meeting_participants: MeetingParticipant[]
}

/** A recording on somebody's device. */
export interface LocalSessionRecord {
  id: string
  meeting_id: string
  user_id: string
  /** One that was left can go on. */
  status: 'RECORDING' | 'LEFT' | 'COMPLETED'
  started_at: string
  ended_at: string | null
  /** How the device says that its capture stopped, and the number of its last sentence. */
  capture?: { action: 'pause' | 'finish'; last_seq: number }
}

/** One sentence of a meeting. Its id is made of its session's and the one that the sender gave it, so a repeated one replaces itself. */
export interface TranscriptSentenceRecord {
  id: string
  meeting_id: string
  text: string
  speaker: string | null
  /** The colleague who said it, where that is known. */
  speaker_user_id: string | null
  start_timestamp: string
  duration_ms?: number
  /** Its number in the session of the device that recorded it. */
  seq?: number
}

export interface NoteRecord extends Full<Note> {
  meeting_ids: string[]
}

export interface NoteViewRecord extends Full<NoteView> {
  note_id: string
  content: string
}

export interface CitationRecord extends Full<Citation> {
  /** The note view whose text it stands behind. */
  for_object_id: string
  /** Which sentences it quotes, by their ids: several of one turn can be quoted, each for itself. */
  quoted_ids?: string
}

/** Its id is the meeting's. */
interface PreMeetingPrepRecord extends Full<PreMeetingPrep> {
  id: string
}

export interface MeetingShareRecord extends MeetingShare {
  meeting_id: string
  /** The shared page shows the summary too. */
  include_ai_content: boolean
}

/** The advice to link a meeting to a record. Its id is made of theirs. */
export interface SuggestionRecord {
  id: string
  meeting_id: string
  object_name: 'account' | 'contact'
  record_id: string
  status: 'PENDING' | 'ACCEPTED' | 'REJECTED'
}

export interface AccountRecord extends Full<Account> {
  display_name: string
  industry: string
  employee_count: number
  category_list: string[]
  technology_list: string[]
  location_list: string[]
  /** These three hold values of select lists. */
  tier_id: string
  stage_id: string
  shift_pattern_id_list: string[]
  account_list_id: string | null
}

export interface ContactRecord extends Full<Contact> {
  display_name: string
  primary_email: string
  job_title: string | null
  account_id: string | null
  /** With a plus and the country code. */
  phone_numbers?: string[]
  contact_list_ids?: string[]
  /** Nothing may be added to the record. */
  is_locked?: boolean
}

/** An opportunity. */
export interface PipelineRecord extends Full<Pipeline> {
  display_name: string
  account_id: string
  owner_user_id: string
  amount: number
  stage_id: string
  expected_close_date: string
  stage_list_id: string
  /** Per cent. */
  probability: number
  product_id: string
  team_id: string
  permission_set_group_id: string
  /** How the team has reached the customer. */
  sequence_id: string | null
  event_schedule_id: string | null
  contact_list_id: string | null
  email_account_id: string | null
}

interface TrackerRecord extends Full<Tracker> {
  id: string
  name: string
}

/** Each kind of record by the name under which list requests ask for it. */
export interface ObjectRecords extends TextRecords {
  organization: OrganizationRecord
  user: UserRecord
  desktop_preferences: DesktopPreferencesRecord
  desktop_sign_in: DesktopSignInRecord
  feature_flag: FeatureFlagRecord
  user_calendar_event: CalendarEventRecord
  /** A day for which the team's calendar was filled. Its id is the date. */
  planned_day: { id: string }
  meeting: MeetingRecord
  local_session: LocalSessionRecord
  transcript_sentence: TranscriptSentenceRecord
  insight_view: InsightViewRecord
  insight_item: InsightItemRecord
  note: NoteRecord
  note_view: NoteViewRecord
  /** A change of a note view's shared document: a Yjs update in base64. */
  note_update: { id: string; view_id: string; update: string }
  /** The shared document of a note view as it was each time before it was written anew: a Yjs update in base64. */
  note_past: { id: string; view_id: string; update: string }
  citation: CitationRecord
  pre_meeting_prep: PreMeetingPrepRecord
  meeting_recording: RecordingRecord
  meeting_share: MeetingShareRecord
  suggestion: SuggestionRecord
  chat: ChatRecord
  agent_session: AgentSessionRecord
  chat_message: ChatMessageRecord
  chat_file: ChatFileRecord
  account: AccountRecord
  contact: ContactRecord
  pipeline: PipelineRecord
  /** The organization's one custom object. */
  product: Omit<Full<CustomObjectRecord>, 'name'>
  tracker: TrackerRecord
  team: Full<Team>
  sequence: Full<Sequence> & { status: string }
  event_schedule: Full<EventSchedule>
  domain_object_list: Full<DomainObjectList>
  permission_set_group: Full<PermissionSetGroup>
  email_account: Full<EmailAccount>
  email_template: Full<EmailTemplate>
}

export type ObjectName = keyof ObjectRecords
