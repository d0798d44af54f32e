import type { RecordEntry } from '#packages/list-filter/index.ts'
import type { KnownText } from './known-text.ts'

export interface Note {
  id: string
  title?: string | null
  meeting_ids?: string[] | null
  contact_ids?: string[] | null
  account_ids?: string[] | null
  pipeline_ids?: string[] | null
  created_at?: string | null
  updated_at?: string | null
  deleted_at?: string | null
}

/** What a note can be about, as far as it takes to name it. */
type NoteSubject = RecordEntry<{ id: string; display_name?: string | null; title?: string | null; primary_email?: string | null }>

export type NoteEntry = RecordEntry<
  Note,
  { [Type in 'account' | 'contact' | 'pipeline' | 'meeting' as `note__to__${Type}`]?: NoteSubject[] }
>

export interface CreateNoteBody {
  title: string
  note_html: string
  meeting_ids: string[]
  contact_ids?: string[]
  account_ids?: string[]
  pipeline_ids?: string[]
}

/** One of a note's documents: what the user writes, the summary, the preparation. */
export interface NoteView {
  id: string
  view_name?: string | null
  is_default?: boolean | null
  /** Tells the summary from the others. */
  template_id?: string | null
  /** The text, where the request asked for it. */
  content?: string | null
  content_updated_at?: string | null
  created_at?: string | null
  updated_at?: string | null
  /** The revision of the content. */
  current_history_id?: string | null
}

export interface ListCitationsBody {
  /** The id of a note view. */
  for_object_id: string
  for_object_type: 'PRE_MEETING_PREP' | 'MEETING_SUMMARY'
}

/** What was said in a meeting and stands behind a sentence of a summary or a preparation. */
export interface Citation {
  id: string
  source_id?: string | null
  metadata?: {
    type?: KnownText<'meeting_summary' | 'meeting_chat' | 'email_chat' | 'web_chat' | 'pre_meeting_prep'> | null
    citation_number?: number | null
    meeting_title?: string | null
    source_text?: QuotedSentence[] | string | null
    /** Each type of source has fields of its own. */
    [field: string]: unknown
  } | null
}

export interface QuotedSentence {
  speaker: string | null
  text: string
  /** Milliseconds from the beginning of the meeting. */
  start_timestamp: number
}
