/*
 * Dresses react-day-picker's `DayPicker` in this package's look. The defaults for classes,
 * formatters and components live in module constants, and `Calendar` lays the caller's over them
 * on each render. Days and dropdowns are drawn by the components of the neighbouring modules.
 */
import { ChevronDown, ChevronLeft, ChevronRight } from 'lucide-react'
import {
  DayPicker,
  type ChevronProps,
  type ClassNames,
  type CustomComponents,
  type DayPickerProps,
  type Formatters
} from 'react-day-picker'
import { buttonVariants } from '../button/button-variants.ts'
import { cn } from '../cn.ts'
import { CalendarDayButton } from './calendar-day-button.tsx'
import { CalendarDropdown } from './calendar-dropdown.tsx'

/**
 * The row around these buttons lets the pointer through, so they have to switch pointer events
 * back on for themselves.
 */
const monthButton = cn(
  buttonVariants({ variant: 'outline' }),
  'pointer-events-auto size-7 bg-transparent p-0 opacity-50 hover:opacity-100 aria-disabled:opacity-50'
)

/**
 * `selected` rounds only the first and last cell of a week, so that a range reads as one band
 * running from edge to edge.
 */
const looks: Partial<ClassNames> = {
  root: 'w-fit rounded-container bg-primary p-3',
  months: 'relative flex flex-col gap-4 sm:flex-row',
  month: 'flex flex-col gap-3',
  // The row of month buttons lies over the caption, whose dropdowns have to stay within reach.
  nav: 'pointer-events-none absolute inset-x-0 top-0 flex h-8 items-center justify-between',
  button_previous: monthButton,
  button_next: monthButton,
  month_caption: 'flex h-8 items-center justify-center',
  caption_label: 'text-small font-medium',
  dropdowns: 'flex items-center gap-1.5',
  month_grid: 'border-collapse',
  weekdays: 'flex',
  weekday: 'w-8 text-[0.8rem] font-normal text-secondary',
  week_number_header: 'w-8 text-[0.8rem] font-normal text-secondary',
  week_number: 'text-[0.8rem] font-normal text-secondary',
  week: 'mt-1 flex',
  day: 'size-8 p-0 text-center text-small',
  selected: 'bg-toggle-selected first:rounded-l-md last:rounded-r-md',
  range_start: 'rounded-l-md',
  range_end: 'rounded-r-md',
  outside: 'aria-selected:bg-toggle-selected/50',
  hidden: 'invisible'
}

/**
 * Replaces the band's look instead of adding to it, since a lone day is rounded on all sides.
 */
const singleLooks: Partial<ClassNames> = { selected: 'rounded-md bg-toggle-selected' }

/**
 * Kept outside `Calendar` so that the functions stay the same between renders. React takes a new
 * function for a new component and would mount its part afresh.
 */
const components: Partial<CustomComponents> = {
  // `rootRef` is the picker's own prop and has to become a real `ref`, which a div understands.
  Root: ({ rootRef, ...props }) => <div ref={rootRef} data-slot="calendar" {...props} />,
  Chevron: CalendarChevron,
  DayButton: CalendarDayButton,
  Dropdown: CalendarDropdown,
  // `week` is taken out because it is an object, not an attribute for the cell.
  WeekNumber: ({ week: _week, children, ...props }) => (
    <th {...props}>
      <div className="flex size-8 items-center justify-center">{children}</div>
    </th>
  )
}

/** A month to choose days from, or several. It takes all that `DayPicker` takes. */
export function Calendar({ classNames, formatters, components: callersComponents, ...props }: DayPickerProps) {
  // March becomes `Mar` in English. Without a locale code the runtime's default language is used.
  const formatMonthDropdown: Formatters['formatMonthDropdown'] = (month) =>
    month.toLocaleString(props.locale?.code ?? 'default', { month: 'short' })
  // Props come last, so a caller can switch off `fixedWeeks` or another default. Classes,
  // formatters and components were taken out of them beforehand and are therefore merged, not
  // replaced wholesale.
  return (
    <DayPicker
      showOutsideDays
      fixedWeeks
      captionLayout="label"
      classNames={mergeLooks({ ...looks, ...(props.mode === 'single' && singleLooks) }, classNames)}
      formatters={{ formatMonthDropdown, ...formatters }}
      components={{ ...components, ...callersComponents }}
      {...props}
    />
  )
}

function CalendarChevron({ orientation, className }: ChevronProps) {
  // Anything but left and right, a missing orientation too, gets the arrow pointing down.
  const Icon = orientation === 'left' ? ChevronLeft : orientation === 'right' ? ChevronRight : ChevronDown
  return <Icon aria-hidden className={cn('size-4 rtl:rotate-180', className)} />
}

function mergeLooks(own: Partial<ClassNames>, callers: Partial<ClassNames> = {}): Partial<ClassNames> {
  // Only the parts the caller names are joined, own classes first: `{ week: 'mt-2' }` gives
  // `cn('mt-1 flex', 'mt-2')`, and the other parts keep their look through the spread below.
  const merged = Object.entries(callers).map(([part, classes]) => [part, cn(own[part as keyof ClassNames], classes)])
  return { ...own, ...Object.fromEntries(merged) }
}
