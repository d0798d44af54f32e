/*
 * Shows the progress of a summary that isn't ready, from two independent inputs: the stage of the
 * analysis and an early short summary. Either can arrive first or be missing, and a plain line of
 * text fills in when both are. The stepper derives every step's state from the position of the
 * current stage in the shared stage list.
 */
import { Sparkles } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Stepper } from '#packages/ui/index.ts'
import { ANALYSIS_STAGES, type AnalysisStage } from '../tabs/meeting-stage.ts'
import { SummaryCrossfade } from './summary-crossfade.tsx'

/**
 * The `Record` type makes a stage without a label a type error. The texts are looked up once, when
 * the module loads.
 */
const STAGE_LABELS: Record<AnalysisStage, string> = {
  transcribing: translate('desktop:summary.stage.transcribing', 'Gathering contexts'),
  correcting_transcript: translate('desktop:summary.stage.correcting', 'Refining transcript'),
  generating_summary: translate('desktop:summary.stage.generating', 'Generating summary'),
  extracting_insights: translate('desktop:summary.stage.extracting', 'Extracting insights')
}

interface SummaryGenerationStateProps {
  /**
   * Null, undefined and an empty string all count as no quick summary.
   */
  quickSummary: string | null | undefined
  analysisStage?: AnalysisStage | null
}

/** Stands in the place of a summary while that is written: how far it is, and the first impression. */
export function SummaryGenerationState({ quickSummary, analysisStage }: SummaryGenerationStateProps) {
  // The parts add up and don't exclude each other: a stage alone gives the stepper, a quick
  // summary alone gives the quick take, and both give the two below each other. The live region
  // lets screen readers follow the changes.
  return (
    <SummaryCrossfade role="status" aria-live="polite" aria-busy className="max-w-[72ch] space-y-6 py-2">
      {analysisStage && <AnalysisStageStepper stage={analysisStage} />}
      {quickSummary && <QuickTake summary={quickSummary} />}
      {!quickSummary && !analysisStage && (
        <p className="text-small text-secondary">{translate('desktop:summary.preparing', 'Preparing summary…')}</p>
      )}
    </SummaryCrossfade>
  )
}

/**
 * Has a crossfade of its own, so that a quick summary arriving late fades in by itself under a
 * stepper that is already there. The text keeps its line breaks.
 */
function QuickTake({ summary }: { summary: string }) {
  return (
    <SummaryCrossfade className="space-y-2">
      <p className="flex items-center gap-1.5 text-table-cell font-medium text-secondary">
        <Sparkles aria-hidden className="size-3.5 text-ai" />
        {translate('desktop:summary.quickTake', 'Quick take')}
      </p>
      <p className="text-small leading-6 wrap-break-word whitespace-pre-wrap select-text">{summary}</p>
    </SummaryCrossfade>
  )
}

function AnalysisStageStepper({ stage }: { stage: AnalysisStage }) {
  // The order of `ANALYSIS_STAGES` decides what counts as done, so moving an entry there changes
  // the progress shown here.
  const current = ANALYSIS_STAGES.indexOf(stage)
  return (
    <Stepper
      aria-label={translate('desktop:summary.progress', 'Meeting analysis progress')}
      steps={ANALYSIS_STAGES.map((step, index) => ({ label: onTwoLines(STAGE_LABELS[step]), state: getStepState(index, current) }))}
      wrapLabels
      centerAlignMiddleItems
      animateCurrent
    />
  )
}

/**
 * Breaks at the first space only: "Refining transcript" becomes two lines, and "a b c" would
 * become "a" and "b c". A label without a space stays on one line.
 */
function onTwoLines(label: string): string {
  return label.replace(' ', '\n')
}

/**
 * With `current` at 2, steps 0 and 1 are complete, 2 is current and 3 is incomplete.
 */
function getStepState(index: number, current: number) {
  return index < current ? ('complete' as const) : index === current ? ('current' as const) : ('incomplete' as const)
}
