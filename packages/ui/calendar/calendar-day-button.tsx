/*
 * Draws one day of the calendar as a ghost button whose look follows the modifiers that the day
 * picker hands in. The picker decides what is selected, focused or disabled; this component only
 * turns that into classes, data attributes and a real focus call.
 */
import { useEffect, useRef } from 'react'
import type { DayButtonProps } from 'react-day-picker'
import { Button } from '../button/button.tsx'
import { cn } from '../cn.ts'

/**
 * Named again for hover and focus because the ghost variant brings a hover background of its own.
 */
const FILLED =
  'bg-button-default-default text-inverse hover:bg-button-default-default hover:text-inverse focus:bg-button-default-default focus:text-inverse'

/** A day of the calendar. */
export function CalendarDayButton({ day, modifiers, className, ...props }: DayButtonProps) {
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    // The calendar's keys move the focus by marking a day.
    if (modifiers.focused) button.current?.focus()
  }, [modifiers.focused])

  const { selected, range_start: isStart, range_end: isEnd, range_middle: isMiddle } = modifiers
  // A selected day outside any range. In a range from 10 to 14, the 10th is the start, the 14th
  // the end and the rest are middle, so none is single. A range of one day is start and end at
  // once: it is filled and keeps all its corners.
  const isSingle = Boolean(selected && !isStart && !isEnd && !isMiddle)
  return (
    <Button
      ref={button}
      variant="ghost"
      size="icon"
      data-day={day.date.toLocaleDateString()}
      data-slot="calendar-day-button"
      data-selected-single={isSingle}
      data-range-start={isStart}
      data-range-end={isEnd}
      data-range-middle={isMiddle}
      {...props}
      className={cn(
        'size-8 font-normal focus-visible:z-1 focus-visible:ring-3 focus-visible:ring-(--border-focus)/50',
        modifiers.today && 'bg-toggle-selected text-primary',
        isMiddle && 'rounded-none text-primary hover:bg-transparent',
        (modifiers.outside || modifiers.disabled) && 'text-secondary',
        modifiers.disabled && 'opacity-50',
        (isSingle || isStart || isEnd) && FILLED,
        // The same day stands in the month beside this one, at full strength.
        selected && modifiers.outside && 'opacity-50',
        isStart && !isEnd && 'rounded-r-none',
        isEnd && !isStart && 'rounded-l-none',
        className
      )}
    />
  )
}
