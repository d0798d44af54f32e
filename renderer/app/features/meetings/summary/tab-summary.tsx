/*
 * Decides between the progress display, the summary in its editor, and nothing, and keeps a
 * summary steady while its data is refetched. Remembered values bridge the gaps: the last written
 * view and the last note id stand in when the current ones are missing. Once the editor reports
 * that the view is visible, the citations are told they are ready. The editor also hosts the
 * reporter that passes the copy source up to the page.
 */
import { Markdown } from '@tiptap/markdown'
import { useEffect, useState } from 'react'
import { CitationsProvider } from '#packages/editor/index.ts'
import type { NoteView } from '#packages/openapi-client/operations/index.ts'
import { getMeetingSummaryView } from '../../meeting-records/summary-view.ts'
import { CollaborativeNoteEditor } from '../../notes/editing/collaborative-note-editor.tsx'
import { NoteOffer } from '../../notes/editing/editor-controls.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { SummaryCitationPopover } from '../citations/summary-citation-popover.tsx'
import { useMeetingSummaryCitations } from '../citations/use-citations.ts'
import type { AnalysisStage } from '../tabs/meeting-stage.ts'
import { useLastKnown } from '../tabs/use-last-known.ts'
import { SummaryCopySourceReporter } from './summary-copy-source-reporter.tsx'
import type { SummaryCopySource } from './summary-copy-source.ts'
import { SummaryCrossfade } from './summary-crossfade.tsx'
import { SummaryGenerationState } from './summary-generation-state.tsx'

/**
 * Outside the component, so that the editor gets the same array at each render. The extension
 * supplies the `getMarkdown` that the copy reporter calls.
 */
const summaryEditorExtensions = [Markdown]

interface TabSummaryProps {
  meetingId: string
  noteId: string | undefined
  noteViews: NoteView[] | undefined
  isAnalyzing: boolean
  analysisStage: AnalysisStage | null
  isActive: boolean
  /**
   * Should keep its identity between renders. It is an effect dependency of the reporter, and a
   * new function makes that report null and then the source again.
   */
  onCopySourceChange: (source: SummaryCopySource | null) => void
}

/** A meeting's summary with its sources, and before that, how far it is. It remembers what it showed, so it serves one meeting only. */
export function TabSummary({ meetingId, noteId, noteViews, isAnalyzing, analysisStage, isActive, onCopySourceChange }: TabSummaryProps) {
  // The store holds one quick summary at a time, so it is used only if it belongs to this meeting.
  const quickSummary = useRecordingStore((recording) => (recording.quickIntelMeetingId === meetingId ? recording.quickSummary : null))
  const lastQuickSummary = useLastKnown(quickSummary)
  // Read only after the `isAnalyzing` return below, so there it can be true only through the
  // remembered value. It then turns on the fade and the progress display as the editor's fallback.
  const isJustGenerated = useLastKnown(isAnalyzing) ?? false

  // A refetch may lose the note for a moment, and the summary stays on the screen meanwhile.
  const listedView = getMeetingSummaryView(noteViews)
  // A view without content counts as not written yet, so an empty document doesn't open the
  // editor.
  const writtenView = listedView?.content ? listedView : undefined
  const lastView = useLastKnown(writtenView)
  // With note and views both loaded, the current state decides, even if that means no summary. If
  // either is missing, as during a refetch, the last written view stays.
  const view = noteId && noteViews ? writtenView : lastView
  const activeNoteId = useLastKnown(noteId)

  // Holds an id and not a flag, so a change of view from "a" to "b" makes the citations wait again
  // until "b" is visible.
  const [paintedViewId, setPaintedViewId] = useState<string>()
  const { citations } = useMeetingSummaryCitations(view, { isReady: paintedViewId === view?.id })

  const hasHadSummary = lastView !== undefined
  // Depends on whether there has been a summary and not on the view itself, so later edits to the
  // summary set no further mark.
  useEffect(() => {
    if (hasHadSummary) performance.mark('kiroa:summary-visible')
  }, [hasHadSummary])

  // Comes after all hooks, whose order must not change between renders. A new analysis replaces a
  // summary already shown; the editor then unmounts, and the reporter in its footer tells the page
  // that there is nothing to copy.
  if (isAnalyzing) return <SummaryGenerationState quickSummary={quickSummary} analysisStage={analysisStage} />
  if (!activeNoteId || !view) return null
  // The reporter sits in the footer because it finds the editor through the editor's context. Only
  // the active tab takes the focus when empty and offers its note.
  return (
    <SummaryCrossfade animate={isJustGenerated} className="max-w-[72ch]">
      <CitationsProvider citations={citations} showCitations PopoverWrapper={SummaryCitationPopover}>
        <CollaborativeNoteEditor
          noteId={activeNoteId}
          viewId={view.id}
          autoFocusOnEmpty={isActive}
          waitForContent
          contentFallback={isJustGenerated ? <SummaryGenerationState quickSummary={lastQuickSummary} /> : undefined}
          onContentVisible={() => setPaintedViewId(view.id)}
          additionalExtensions={summaryEditorExtensions}
          asksForPictures
          footerContent={
            <>
              {isActive && <NoteOffer noteOf={view.id} />}
              <SummaryCopySourceReporter meetingId={meetingId} onChange={onCopySourceChange} />
            </>
          }
        />
      </CitationsProvider>
    </SummaryCrossfade>
  )
}
