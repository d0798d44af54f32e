/*
 * Picks a calendar mark from an event's link and renders it either as a labelled image or as
 * decoration. The provider and its label both come from resolveCalendarProvider, so picture and
 * spoken name cannot disagree.
 */
import { CalendarDays } from 'lucide-react'
import type { SVGAttributes } from 'react'
import { cn } from '#packages/ui/index.ts'
import { resolveCalendarProvider } from './calendar-provider.ts'

/**
 * The keys must cover each CalendarProvider, as the lookup below has no fallback. The two marks
 * can be named before their declarations because functions are hoisted.
 */
const ICONS = { google: GoogleCalendarMark, outlook: MicrosoftMark, generic: CalendarDays }

interface CalendarProviderIconProps {
  htmlLink: string | null | undefined
  className?: string
  /** Hides the icon from screen readers, for a place that names the calendar anyway. */
  decorative?: boolean
}

/** Shows whose calendar holds an event. */
export function CalendarProviderIcon({ htmlLink, className, decorative = false }: CalendarProviderIconProps) {
  const { provider, label } = resolveCalendarProvider(htmlLink)
  const Icon = ICONS[provider]
  // The secondary colour goes to the generic icon alone: it draws in the current text colour,
  // while the two marks have fixed fills.
  return (
    <Icon
      {...(decorative ? { 'aria-hidden': true } : { role: 'img', 'aria-label': label })}
      className={cn('size-3.5 shrink-0', provider === 'generic' && 'text-secondary', className)}
    />
  )
}

/**
 * The props carry the size classes and the accessibility attributes, so they have to reach the svg
 * element. The white square is painted first and spans 40 to 160, slightly under the bands that
 * end at 46 and start at 154, so no gap shows between them.
 */
function GoogleCalendarMark(props: SVGAttributes<SVGSVGElement>) {
  return (
    <svg viewBox="0 0 200 200" {...props}>
      <path fill="#fff" d="M40 40h120v120H40z" />
      <path fill="#4285f4" d="M16 0h138v46H46v108H0V16A16 16 0 0 1 16 0z" />
      <path fill="#1967d2" d="M154 0h30a16 16 0 0 1 16 16v30h-46z" />
      <path fill="#fbbc04" d="M154 46h46v108h-46z" />
      <path fill="#ea4335" d="M154 154h46l-46 46z" />
      <path fill="#34a853" d="M46 154h108v46H46z" />
      <path fill="#188038" d="M0 154h46v46H16a16 16 0 0 1-16-16z" />
      <path
        fill="none"
        stroke="#1a73e8"
        strokeWidth={9}
        d="M67 83c4-16 31-15 31 2 0 9-7 13-16 13 10 0 18 5 18 15 0 19-30 20-35 2M112 84l16-11v58"
      />
    </svg>
  )
}

/**
 * Four squares of 9 units start at 1 and 11, which leaves a gap of one unit between them.
 */
function MicrosoftMark(props: SVGAttributes<SVGSVGElement>) {
  return (
    <svg viewBox="0 0 21 21" {...props}>
      <path fill="#f25022" d="M1 1h9v9H1z" />
      <path fill="#7fba00" d="M11 1h9v9h-9z" />
      <path fill="#00a4ef" d="M1 11h9v9H1z" />
      <path fill="#ffb900" d="M11 11h9v9h-9z" />
    </svg>
  )
}
