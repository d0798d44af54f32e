/*
 * Derives the one source under which a meeting is shown from its platform, recording flag,
 * pictures and origin, and finds the icon for it. The type, the table of icons and the check of
 * unknown values all rest on one list of sources, so a new source also needs its row in the table.
 */
import { FileText, Mic, type LucideIcon } from 'lucide-react'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'

/** What kind of conversation a meeting was, or what recorded it. */
export const MEETING_SOURCES = ['phone', 'meeting', 'mobile', 'desktop', 'recording'] as const

export type MeetingSource = (typeof MEETING_SOURCES)[number]

export interface MeetingSourceDetails {
  source: MeetingSource
  icon: LucideIcon
}

const MEETING_SOURCE_DETAILS: Record<MeetingSource, MeetingSourceDetails> = {
  phone: { source: 'phone', icon: Mic },
  meeting: { source: 'meeting', icon: FileText },
  mobile: { source: 'mobile', icon: Mic },
  desktop: { source: 'desktop', icon: Mic },
  recording: { source: 'recording', icon: Mic }
}

/**
 * Narrows a value of unknown origin, such as one read back from storage: 'phone' passes, 'fax'
 * does not.
 */
export function isMeetingSource(value: unknown): value is MeetingSource {
  return MEETING_SOURCES.some((source) => source === value)
}

export function getMeetingSourceDetails(meeting: MeetingEntry): MeetingSourceDetails {
  return MEETING_SOURCE_DETAILS[sourceOf(meeting)]
}

export function getMeetingSourceIcon(source: MeetingSource = 'meeting'): LucideIcon {
  return MEETING_SOURCE_DETAILS[source].icon
}

function sourceOf(meeting: MeetingEntry): MeetingSource {
  // The order matters: a recorded call would otherwise have to be told from other recordings
  // further down.
  if (isVoiceOrPhoneMeeting(meeting)) return 'phone'
  if (!isLocalRecording(meeting)) return 'meeting'
  if (meeting.data.origin_platform === 'MOBILE') return 'mobile'
  // A device recording with another origin, or with none, ends as 'recording'.
  return meeting.data.origin_platform === 'DESKTOP' ? 'desktop' : 'recording'
}

export function isVoiceOrPhoneMeeting({ data }: MeetingEntry): boolean {
  return data.meeting_platform === 'phone' || data.meeting_platform === 'voice'
}

/** Whether a device made the recording. The backend has pictures only of what a bot has recorded. */
export function isLocalRecording(meeting: MeetingEntry): boolean {
  const { is_recorded, pre_signed_sprite_url, pre_signed_preview_thumbnail_url } = meeting.data
  // sourceOf has ruled calls out before it asks, but other callers may not have.
  return is_recorded === true && !pre_signed_sprite_url && !pre_signed_preview_thumbnail_url && !isVoiceOrPhoneMeeting(meeting)
}
