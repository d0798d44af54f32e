import { useMemo, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { inSpokenOrder, mergeTranscriptEntries } from '#packages/transcript-view/index.ts'
import { displayNameOf } from '../../../base/session/desktop-session.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useMeetingTranscript } from '../../meeting-records/use-meeting-transcript.ts'
import { useLiveTranscriptEntries } from '../../recording/live-entries/use-live-transcript-entries.ts'
import { ownSentencesIn } from '../../recording/saving/own-sentences.ts'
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
  const user = useCurrentUser()
  const selfName = displayNameOf(user) || (user.email ?? '')
  const saved = useMemo(() => {
    const isOwn = ownSentencesIn(sentences, user.id, meetingId)
    return sentences.map((sentence) => ({
      speaker: isOwn(sentence) ? selfName : sentence.speaker,
      text: sentence.text,
      startTimestampMs: Date.parse(sentence.start_timestamp)
    }))
  }, [sentences, user.id, meetingId, selfName])
  const entries = useMemo(() => mergeTranscriptEntries(saved, inSpokenOrder(live), selfName), [saved, live, selfName])
  // A transcript that could not be read must not pass for one that was never recorded.
  const whyEmpty = isError ? translate('desktop:transcript.loadFailed', 'The saved transcript could not be loaded') : emptyLabel
  return <TranscriptWidgetPanel entries={entries} isLoading={isLoading} emptyLabel={whyEmpty} {...panel} />
}
