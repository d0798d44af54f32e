/*
 * Shows in an answer what was done to a report. There is a summary of a decided rename or
 * description, cards that open the report's editor or its preview, and a small badge for a saved
 * report. Wherever a link is offered, its path is built from the report's id, and an id that
 * yields no path leaves the element visible but without an action.
 */
import { ChartColumn, Pencil } from 'lucide-react'
import { cn } from '#packages/ui/index.ts'
import { openInWebApp } from '../../../base/navigation/web-address.ts'
import { buildEditReportUrl } from '../message-text/report-tools.ts'
import { readGenUIString } from '../tools/tool-input.ts'
import { CARD_CLASS } from './chat-link-card.tsx'
import { WebAppCard } from './link-cards.tsx'

/**
 * Each kind of edit has its words and the argument names under which the new value may stand. A
 * rename accepts two names for it.
 */
const EDITS = {
  rename: { heading: 'Rename report', label: 'New name', fields: ['name', 'report_name'] },
  description: { heading: 'Update description', label: 'New description', fields: ['description'] }
}

interface ReportCardProps {
  args: Record<string, unknown>
}

/** A report's new name or description, after the user has decided. */
export function CompactEditReportCard({
  args,
  kind,
  status
}: ReportCardProps & { kind: keyof typeof EDITS; status: 'approved' | 'rejected' }) {
  const { heading, label, fields } = EDITS[kind]
  // A rejected edit stays readable but is faded and marked "Discarded"; an approved one is marked
  // "Saved".
  const isRejected = status === 'rejected'
  return (
    <div className={cn(CARD_CLASS, isRejected && 'text-secondary opacity-60')}>
      <div className="-mx-3 mb-2 flex items-center gap-2 border-b px-3 pb-2">
        <Pencil aria-hidden className="size-3.5 text-secondary" />
        <span className="flex-1 font-medium">{heading}</span>
        <span className={cn('text-caption', !isRejected && 'text-success')}>{isRejected ? 'Discarded' : 'Saved'}</span>
      </div>
      <p className="text-caption text-secondary">{label}</p>
      <p className="wrap-anywhere whitespace-pre-wrap select-text">{readGenUIString(args, ...fields) ?? '—'}</p>
    </div>
  )
}

/**
 * Follows a change that has been made, and so opens the editor without the preview flag.
 */
export function EditReportNavCard({ args }: ReportCardProps) {
  return <WebAppCard title={`Updated ${nameOf(args)}`} description="Click to open report" path={buildEditReportUrl(args.report_id)} />
}

/** Lets the user look at a change of a report before deciding. */
export function PreviewEditReportLink({ args }: ReportCardProps) {
  // Without a path nothing is appended, so the card gets undefined and is disabled, and does not
  // open an address that begins with the word "undefined".
  const path = buildEditReportUrl(args.report_id)
  return (
    <WebAppCard icon={ChartColumn} title={nameOf(args)} description="Open report builder in web app" path={path && `${path}?ai_build=1`} />
  )
}

export function InlineReportBadge({ reportName, reportId }: { reportName: string; reportId: unknown }) {
  const path = buildEditReportUrl(reportId)
  // A badge with nowhere to go is a span, so it takes no focus and is not announced as a button.
  // The hover style asks for an enabled control and so applies to the button alone.
  const Pill = path ? 'button' : 'span'
  return (
    <Pill
      onClick={path ? () => openInWebApp(path) : undefined}
      className="flex h-6 w-fit max-w-full items-center gap-1.5 rounded-full border px-2.5 text-chip outline-none focus-visible:border-focus enabled:hover:bg-toggle-hover"
    >
      <span className="truncate font-medium">{reportName}</span> · <span className="text-success">Saved</span>
    </Pill>
  )
}

/**
 * Takes the name from either argument, so that the cards still have a title, "Report", when
 * neither is given.
 */
function nameOf(args: unknown): string {
  return readGenUIString(args, 'name', 'report_name') ?? 'Report'
}
