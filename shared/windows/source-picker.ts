/** What the picker beside the nub draws. */
export type SourcePickerState =
  { status: 'loading' } | { status: 'ready'; sources: PickerSource[] } | { status: 'permission-required' } | { status: 'error' }

export type PickerSource =
  | { id: string; kind: 'screen'; thumbnailDataUrl: string | null; displayName: string; isPrimary?: true }
  | { id: string; kind: 'window'; thumbnailDataUrl: string | null; appName?: string; appIconDataUrl: string | null }

/** What became of the picker, for the main window's page, which records the chosen source. */
export type SourcePickerEvent =
  { meetingId: string; type: 'opened' | 'closed' | 'hidden' } | { meetingId: string; type: 'chosen'; sourceId: string }
