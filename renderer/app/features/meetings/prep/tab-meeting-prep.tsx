/*
 * Shows one state of a meeting's preparation at a time through a chain of early returns: waiting,
 * finished, failed, skipped, blocked, and last the offer to generate. The order matters, since an
 * earlier state hides the later ones. The status comes from the preparation query, but the text is
 * read from the note's own document, which arrives separately. The button starts a generation that
 * raises the page's flag and refetches the query, and the new status then moves this component on.
 */
import { Sparkles, TriangleAlert, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { CitationsProvider } from '#packages/editor/index.ts'
import { translate } from '#packages/i18n/index.ts'
import type { Meeting, NoteView } from '#packages/openapi-client/operations/index.ts'
import { Button, Spinner } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { CollaborativeNoteEditor } from '../../notes/editing/collaborative-note-editor.tsx'
import { PageKeys } from '../../notes/editing/editor-controls.ts'
import { NoteContentSkeleton } from '../../notes/note-content-skeleton.tsx'
import { PrepCitationPopover } from '../citations/prep-citation-popover.tsx'
import { usePreMeetingPrepCitations } from '../citations/use-citations.ts'
import { ELIGIBILITY_UI_CONFIGS, useMeetingEligibility } from './meeting-eligibility.ts'
import { useGeneratePrep } from './use-generate-prep.ts'
import { findPrepView, isPrepUnderWay, type PreMeetingPrepQuery } from './use-pre-meeting-prep.ts'

interface TabMeetingPrepProps {
  meeting: Meeting
  noteId: string | undefined
  noteViews: NoteView[] | undefined
  preMeetingPrepQuery: PreMeetingPrepQuery
  /** The page's flag, which the actions menu sets too. */
  isPrepGenerating: boolean
  onPrepGeneratingChange: (isGenerating: boolean) => void
}

/** A meeting's preparation to read and to edit; before there is one, the way to it or why there is none. */
export function TabMeetingPrep({
  meeting,
  noteId,
  noteViews,
  preMeetingPrepQuery,
  isPrepGenerating,
  onPrepGeneratingChange
}: TabMeetingPrepProps) {
  const { preMeetingPrep: prep, isLoading } = preMeetingPrepQuery
  // Undefined until the note's list of documents has the preparation in it.
  const prepView = findPrepView(noteViews)
  const { citations } = usePreMeetingPrepCitations(prepView)
  const { uiConfig: obstacle } = useMeetingEligibility(meeting)
  // Passing the page's setter on keeps its flag in step with a generation that starts here.
  const { generate, isGenerating } = useGeneratePrep(meeting.id, preMeetingPrepQuery, onPrepGeneratingChange)

  // The local request, the page's flag and the backend's status cover different stretches of the
  // same wait, so all are asked. During the first load the spinner has no text, as nothing is
  // known to be generating yet.
  if (isLoading || isGenerating || isPrepGenerating || isPrepUnderWay(prep)) {
    return (
      <Centred>
        <Spinner className="size-5 text-secondary" />
        {!isLoading && (
          <p className="mt-3 text-small text-secondary">{translate('desktop:meetingPrep.generating', 'Generating meeting prep…')}</p>
        )}
      </Centred>
    )
  }
  // COMPLETED without content falls through to the obstacle or the offer to generate.
  if (prep?.status === 'COMPLETED' && prep.content) {
    // The status can say COMPLETED before the note's document is listed. The skeleton bridges that
    // gap while `useMeetingContent` asks for the documents again.
    if (!noteId || !prepView) {
      return <NoteContentSkeleton className="min-h-100" label={translate('desktop:meetingPrep.loading', 'Loading meeting prep')} />
    }
    // `prep.content` only served as a test above; the editor opens the document by its note and
    // view ids.
    return (
      <CitationsProvider citations={citations} showCitations PopoverWrapper={PrepCitationPopover}>
        <CollaborativeNoteEditor
          noteId={noteId}
          viewId={prepView.id}
          autoFocusOnEmpty
          normalizeLeadingEmptyParagraphs
          waitForContent
          footerContent={<PageKeys />}
        />
      </CitationsProvider>
    )
  }
  // An empty `error_message` gives way to the general text, too.
  if (prep?.status === 'FAILED') {
    return (
      <PrepInfoBox
        icon={TriangleAlert}
        title={translate('desktop:meetingPrep.failed', 'Meeting prep generation failed')}
        description={
          prep.error_message ||
          translate('desktop:meetingPrep.failedDetail', 'Something went wrong. Try regenerating from the Actions menu.')
        }
      />
    )
  }
  if (prep?.status === 'SKIPPED') return <PrepInfoBox {...ELIGIBILITY_UI_CONFIGS.SKIPPED} />
  // Asked after the preparation's own states, so a finished preparation stays readable when the
  // meeting is later canceled or completed. Only the notice's description is used here.
  if (obstacle) return <p className="text-small text-secondary">{obstacle.description}</p>
  return (
    <Centred>
      <Sparkles aria-hidden className="mb-3 size-6 text-ai" />
      <h2 className="text-large font-medium">{translate('desktop:meetingPrep.getReady', 'Get ready for the meeting')}</h2>
      <p className="mt-1 text-small text-secondary">
        {translate('desktop:meetingPrep.getReadyDetail', 'Get key context and talking points.')}
      </p>
      <Button variant="outline" className="mt-4" onClick={() => detach(generate(), 'generate the meeting prep')}>
        {translate('desktop:meetingPrep.generate', 'Generate prep')}
      </Button>
    </Centred>
  )
}

function Centred({ children }: { children: ReactNode }) {
  return <div className="flex flex-col items-center py-14 text-center">{children}</div>
}

function PrepInfoBox({ icon: Icon, title, description }: { icon: LucideIcon; title: string; description: string }) {
  return (
    <div className="flex gap-3 rounded-container border p-4">
      <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-secondary" />
      <div>
        <p className="text-small font-medium">{title}</p>
        <p className="mt-0.5 text-table-cell text-secondary">{description}</p>
      </div>
    </div>
  )
}
