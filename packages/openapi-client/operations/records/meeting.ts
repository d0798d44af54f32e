import type { RecordEntry } from '#packages/list-filter/index.ts'
import type { Account, Pipeline } from './crm.ts'
import type { KnownText } from './known-text.ts'
import type { Contact, User } from './person.ts'

/** Times are ISO texts. */
export interface Meeting {
  id: string
  title?: string | null
  description?: string | null
  /** The plan. */
  starts_at?: string | null
  ends_at?: string | null
  /** What happened. */
  started_at?: string | null
  ended_at?: string | null
  updated_at?: string | null
  /** "analyzing" while a recording is processed, "completed" once its summary is there. */
  meeting_status?: KnownText<'active' | 'manual_ended' | 'ended' | 'analyzing' | 'completed' | 'canceled'> | null
  analysis_stage?: KnownText<'transcribing' | 'correcting_transcript' | 'generating_summary' | 'extracting_insights'> | null
  processing_status?: KnownText<
    'ANALYSIS_SKIPPED_QUOTA_EXCEEDED_AI_CREDITS' | 'ANALYSIS_SKIPPED_QUOTA_EXCEEDED_MEETING_RECORDING_SECONDS'
  > | null
  /** The recording app that created the meeting ad hoc; null for one from the calendar. */
  origin_platform?: KnownText<'DESKTOP' | 'MOBILE'> | null
  meeting_platform?: KnownText<'phone' | 'voice'> | null
  meeting_url?: string | null
  /** With "user_calendar_event", `reference_id` is the calendar event's group key. */
  reference_id_type?: KnownText<'user_calendar_event'> | null
  reference_id?: string | null
  organizer_user_id?: string | null
  organizer_contact_id?: string | null
  owner_user_id?: string | null
  created_by_user_id?: string | null
  invitee_user_id_list?: string[] | null
  attendee_user_id_list?: string[] | null
  invitee_contact_id_list?: string[] | null
  attendee_contact_id_list?: string[] | null
  meeting_participants?: MeetingParticipant[] | null
  is_private?: boolean | null
  is_editable?: boolean | null
  is_recorded?: boolean | null
  has_transcript?: boolean | null
  is_no_show?: boolean | null
  is_sales_meeting?: boolean | null
  is_external_meeting?: boolean | null
  confirmation_state?: string | null
  is_bot_enabled?: boolean | null
  has_active_bot?: boolean | null
  meeting_bot_status?: MeetingBotStatus | null
  meeting_bot_status_history?: { status: MeetingBotStatus }[] | null
  /** A recording on a device that has not ended yet. */
  active_local_meeting_session_id?: string | null
  pre_signed_media_url?: string | null
  pre_signed_vtt_url?: string | null
  pre_signed_sprite_url?: string | null
  pre_signed_preview_thumbnail_url?: string | null
}

/** In either of these states the notetaker bot is recording. */
export type MeetingBotStatus = KnownText<'in_call_recording' | 'in_call_paused'>

export interface MeetingParticipant {
  user_id?: string | null
  contact_id?: string | null
  email?: string | null
  name?: string | null
  rsvp_status?: string | null
  is_host?: boolean | null
}

export interface MeetingRelations {
  dca__note__to__meeting?: RecordEntry<{ id: string }>[]
  dca__meeting__to__invitee_contact?: RecordEntry<Contact>[]
  dca__meeting__to__attendee_contact?: RecordEntry<Contact>[]
  dca__meeting__to__organizer_contact?: RecordEntry<Contact>[]
  dca__meeting__to__invitee_user?: RecordEntry<User>[]
  dca__meeting__to__account?: RecordEntry<Account>[]
  dca__meeting__to__pipeline?: RecordEntry<Pipeline>[]
}

export type MeetingEntry = RecordEntry<Meeting, MeetingRelations>

/** A past meeting in the list that groups the records of one occasion. */
export interface ConversationGroup {
  primary_meeting: MeetingEntry
}

export interface CreateAdhocMeetingBody {
  title: string
  origin_platform: 'DESKTOP'
  /** Sends the notetaker bot to this meeting at once. */
  meeting_url?: string
}

export interface PatchMeetingBody {
  title?: string
  /** Renames the meeting only while it still has this title. */
  expected_current_title?: string
  is_private?: boolean
}

export interface AttachBotBody {
  meeting_id: string
  is_verbal_consent_granted: boolean
  starts_at: string
}

export interface PreMeetingPrep {
  status: 'PENDING' | 'GENERATING' | 'COMPLETED' | 'FAILED' | 'SKIPPED'
  /** Present once the status is "COMPLETED". */
  content?: string | null
  error_message?: string | null
}

export interface CreateMeetingShareBody {
  meeting_id: string
  access_type: 'PUBLIC'
  authorized_emails: string[] | null
  include_ai_content: boolean
  start_offset: number | null
  end_offset: number | null
  expires_at: string | null
  notify_recipient: boolean
}

export interface MeetingShare {
  id: string
  created_at: string
  access_type: KnownText<'PUBLIC'>
  authorized_emails: string[] | null
  expires_at: string | null
}
