import { useMemo, type ReactNode } from 'react'
import { mergeTranscriptEntries } from '#packages/transcript-view/index.ts'
import type { LiveTranscriptEntry } from '#shared/windows/live-transcript.ts'
import { useLastSeen } from '../../../base/time/use-last-seen.ts'
import { useMeetingTranscript } from '../../meeting-records/use-meeting-transcript.ts'
import { useSelfSpeaker } from '../../recording/live-entries/use-live-transcript-entries.ts'
import { TranscriptWidgetPanel } from '../transcript/transcript-widget-panel.tsx'

const NO_ENTRIES: LiveTranscriptEntry[] = []

interface MeetingTranscriptPanelProps {
  meetingId: string
  liveEntries?: readonly LiveTranscriptEntry[]
  emptyLabel: string
  banner?: ReactNode
  onMinimize: () => void
}

/** A meeting's saved sentences, then its live lines. Joining them is work for every word, done only while the panel is open. */
export function MeetingTranscriptPanel({ meetingId, liveEntries = NO_ENTRIES, ...panel }: MeetingTranscriptPanelProps) {
  const { sentences, isLoading } = useMeetingTranscript(meetingId)
  const selfSpeaker = useSelfSpeaker(meetingId)
  const saved = useMemo(
    () => sentences.map(({ speaker, text, start_timestamp }) => ({ speaker, text, startTimestampMs: Date.parse(start_timestamp) })),
    [sentences]
  )
  const live = useLastSeen(liveEntries)
  const entries = useMemo(() => mergeTranscriptEntries(saved, live, selfSpeaker), [saved, live, selfSpeaker])
  return <TranscriptWidgetPanel entries={entries} isLoading={isLoading} {...panel} />
}
