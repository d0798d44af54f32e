import type { MeetingMediaSource } from '../media/capture-source.ts'

/** What the picker beside the nub draws. */
export type SourcePickerState =
  { status: 'loading' } | { status: 'ready'; sources: PickerSource[] } | { status: 'permission-required' } | { status: 'error' }

export type PickerSource = Pick<MeetingMediaSource, 'id' | 'thumbnailDataUrl' | 'portal'> &
  ({ kind: 'screen'; displayName: string; isPrimary?: true } | { kind: 'window'; appName?: string; appIconDataUrl: string | null })

/** What became of the picker, for the main window's page, which records the chosen source. */
export type SourcePickerEvent =
  { meetingId: string; type: 'opened' | 'closed' | 'hidden' } | { meetingId: string; type: 'chosen'; sourceId: string }
