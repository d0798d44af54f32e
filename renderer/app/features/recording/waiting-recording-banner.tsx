import { useNavigate } from '@tanstack/react-router'
import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Alert, AlertDescription, AlertTitle, Button } from '#packages/ui/index.ts'
import { isHeardMeanwhile, type RecordingInterruption } from '#shared/recording/recording-events.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import { useHasLasted } from '../../base/time/use-has-lasted.ts'
import { isLookupableMeetingId } from '../meeting-records/meeting-route-id.ts'
import { useIsMeetingOpen } from '../notes/drafts/use-is-meeting-open.ts'
import { DiscardKeptWords } from './discard-kept-words.tsx'
import { describeInterruption, HELD_UP_START, PATIENCE_MS, VIEW_MEETING } from './interruption-notices.ts'
import { stopNativeRecording } from './native-recording.ts'
import { useActiveRecordingStore } from './state/active-recording-store.ts'
import { useRecordingStore } from './state/recording-store.ts'

/** Says that a recording or what was said for it waits for something, for as long as it does, and lets the user give it up. */
export function WaitingRecordingBanner() {
  const isOpen = useIsMeetingOpen()
  const interruptions = useRecordingStore((recording) => recording.interruptions)
  const interruption = interruptions.find(({ meetingId }) => isOpen(meetingId)) ?? interruptions[0]
  const isStarting = useActiveRecordingStore(({ status }) => status === 'starting')
  const isAnotherEnding = useRecordingStore(({ currentWindowId }) => currentWindowId !== null)
  const isHeldUp = useHasLasted(isStarting && isAnotherEnding, PATIENCE_MS)
  if (interruption) return <Waiting key={interruption.meetingId} {...interruption} />
  // The starting recording's own controls have the Stop.
  return isHeldUp && <Notice {...HELD_UP_START} />
}

function Waiting(interruption: RecordingInterruption) {
  const { meetingId, meetingTitle, waitsFor, recorded, isOver } = interruption
  const navigate = useNavigate()
  const isOpen = useIsMeetingOpen()(meetingId)
  // The page of a note that has no meeting yet says it itself.
  const isHeard = isHeardMeanwhile(interruption)
  // With a connection, what a quit or a Stop has left is written down in a moment, and a start that found none may have it by now.
  const isHeldUp = useHasLasted(true, PATIENCE_MS)
  if (!isHeldUp && (isOver || (waitsFor === 'connection' && recorded !== 'text'))) return null
  if (isOpen && (isOver || isHeard) && !isLookupableMeetingId(meetingId)) return null
  const { title, description } = describeInterruption(interruption)
  if (!isOver && waitsFor === 'connection') return <Notice title={title} description={description} />
  return (
    <Notice title={meetingTitle && !isOpen ? `${title} · ${meetingTitle}` : title} description={description}>
      {meetingId && !isOpen && (
        <Button
          variant="outline"
          size="sm"
          onClick={() => detach(navigate({ to: '/meetings/$meetingId', params: { meetingId } }), 'open the meeting')}
        >
          {VIEW_MEETING}
        </Button>
      )}
      {isOver ? (
        <DiscardKeptWords {...interruption} size="sm" />
      ) : (
        <Button
          data-leaves-keyboard
          variant="outline"
          size="sm"
          onClick={() => detach(stopNativeRecording(meetingId), 'give up a recording that waits')}
        >
          {translate('desktop:recording.interrupted.stop', 'Stop')}
        </Button>
      )}
    </Notice>
  )
}

function Notice({ title, description, children }: { title: string; description: string; children?: ReactNode }) {
  return (
    <Alert variant="warning" className="mx-4 mb-2 flex w-auto gap-2 py-2 pr-2">
      <TriangleAlert className="shrink-0" />
      <div className="min-w-0 flex-1">
        <AlertTitle>{title}</AlertTitle>
        <AlertDescription>{description}</AlertDescription>
      </div>
      {children}
    </Alert>
  )
}
