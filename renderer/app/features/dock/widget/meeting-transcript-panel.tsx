import { useMemo, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { inSpokenOrder, mergeTranscriptEntries } from '#packages/transcript-view/index.ts'
import { displayNameOf } from '../../../base/session/desktop-session.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useMeetingTranscript } from '../../meeting-records/use-meeting-transcript.ts'
import { useSelfSpeaker } from '../../recording/live-entries/self-speaker-store.ts'
import { useLiveTranscriptEntries } from '../../recording/live-entries/use-live-transcript-entries.ts'
import { TranscriptWidgetPanel } from '../transcript/transcript-widget-panel.tsx'

interface MeetingTranscriptPanelProps {
  meetingId: string
  /** Without it there are the saved sentences alone. */
  hasLiveLines?: boolean
  emptyLabel: string
  banner?: ReactNode
  onMinimize: () => void
}

/** A meeting's saved sentences, then its live lines. Joining them is work for every word, done only while the panel is open. */
export function MeetingTranscriptPanel({ meetingId, hasLiveLines = false, emptyLabel, ...panel }: MeetingTranscriptPanelProps) {
  const { sentences, isLoading, isError } = useMeetingTranscript(meetingId)
  const { entries: live } = useLiveTranscriptEntries(hasLiveLines ? meetingId : null)
  const selfSpeaker = useSelfSpeaker(meetingId)
  const selfName = displayNameOf(useCurrentUser())
  const saved = useMemo(
    () => sentences.map(({ speaker, text, start_timestamp }) => ({ speaker, text, startTimestampMs: Date.parse(start_timestamp) })),
    [sentences]
  )
  const entries = useMemo(
    () => mergeTranscriptEntries(saved, inSpokenOrder(live), selfSpeaker, selfName),
    [saved, live, selfSpeaker, selfName]
  )
  // A transcript that could not be read must not pass for one that was never recorded.
  const whyEmpty = isError ? translate('desktop:transcript.loadFailed', 'The saved transcript could not be loaded') : emptyLabel
  return <TranscriptWidgetPanel entries={entries} isLoading={isLoading} emptyLabel={whyEmpty} {...panel} />
}
