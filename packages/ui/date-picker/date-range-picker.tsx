/*
 * Lets the user pick two days in a calendar of two months and reports them together as ISO texts.
 * Each click goes through decideRange, which either keeps a half-finished range as pending state
 * or yields a result for the owner. The calendar shows the pending range while there is one and
 * the owner's value otherwise, while the trigger always describes the owner's value.
 */
import { translate } from '#packages/i18n/index.ts'
import { useImperativeHandle, useRef, useState, type Ref } from 'react'
import type { DateRange } from 'react-day-picker'
import { Calendar } from '../calendar/calendar.tsx'
import { cn } from '../cn.ts'
import { Popover, PopoverTrigger } from '../popover/popover.tsx'
import { useFollowingState } from '../state/use-following-state.ts'
import { DATE_FORMAT, formatDateTime, isValidDateTimeValue } from './date-time.ts'
import { decideRange } from './day-range.ts'
import { PickerPanel } from './picker-panel.tsx'
import { PickerTrigger, type DatePickerHandle } from './picker-trigger.tsx'

/**
 * The ends are independent: a value may have a start without an end, or the other way round.
 */
export type DateRangeValue = [start?: string, end?: string]

export interface DateRangePickerProps {
  ref?: Ref<DatePickerHandle>
  value?: DateRangeValue
  /** Told both ends, each as the start of its day, or neither. */
  onChange?: (value: DateRangeValue) => void
  className?: string
  disabled?: boolean
}

/** Picks the first and the last day of a range of several days. */
export function DateRangePicker({ ref, value = [], onChange, className, disabled = false }: DateRangePickerProps) {
  // Each end is checked for itself, so an unreadable start doesn't take a good end with it.
  const [start, end] = value.map((text) => (isValidDateTimeValue(text) ? text : undefined))
  const triggerRef = useRef<HTMLButtonElement>(null)
  useImperativeHandle(ref, () => ({ triggerRef }), [])
  const [isOpen, setIsOpen] = useState(false)
  /** What the user has clicked together so far. A new value from the owner ends it. */
  const [pending, setPending] = useFollowingState<DateRange | undefined, string>(`${start}|${end}`, () => undefined)
  // The calendar needs Date objects, while the owner's value is text.
  const committed = { from: start ? new Date(start) : undefined, to: end ? new Date(end) : undefined }

  const changeOpen = (opens: boolean) => {
    setIsOpen(opens)
    // Closing drops a half-finished range, so the next opening starts from the owner's value
    // again.
    if (!opens) setPending(undefined)
  }
  const select = (reported: DateRange | undefined) => {
    // It gets the owner's range, not the pending one, because a click on the start of a finished
    // range clears it, while the same click on an unfinished one doesn't.
    const decision = decideRange(reported, committed)
    if ('pending' in decision) return setPending(decision.pending)
    // The pending range goes first, or it would keep covering the owner's value in the calendar.
    setPending(undefined)
    const [first, last] = decision.committed
    // A cleared range comes as an empty list, so both ends are undefined and the owner gets
    // [undefined, undefined].
    onChange?.([first?.toISOString(), last?.toISOString()])
  }

  // A pending range replaces the owner's as a whole; their ends are never mixed.
  const shown = pending ?? committed
  return (
    <Popover open={isOpen} onOpenChange={changeOpen}>
      <PopoverTrigger asChild>
        <PickerTrigger ref={triggerRef} disabled={disabled} className={cn(!start && !end && 'text-secondary', className)}>
          {describeRange(start, end)}
        </PickerTrigger>
      </PopoverTrigger>
      <PickerPanel aria-label={describeRange()} align="start">
        <Calendar
          mode="range"
          numberOfMonths={2}
          // The calendar can build on a start alone, but not on an end alone.
          selected={shown.from && shown}
          onSelect={select}
          defaultMonth={committed.from ?? committed.to}
        />
      </PickerPanel>
    </Popover>
  )
}

/**
 * A missing end is filled by its placeholder, as in "Jul 1, 2025 - End date". Called without
 * arguments it gives the general prompt, which also names the panel.
 */
function describeRange(start?: string, end?: string): string {
  if (!start && !end) return translate('pkg-ui:dateRangePicker.selectDateRange', 'Select date range')
  const from = start ? formatDateTime(start, DATE_FORMAT) : translate('pkg-ui:dateRangePicker.startDate', 'Start date')
  const to = end ? formatDateTime(end, DATE_FORMAT) : translate('pkg-ui:dateRangePicker.endDate', 'End date')
  return `${from} - ${to}`
}
