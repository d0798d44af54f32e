/*
 * Lets the user pick either a plain day or a moment in a time zone, in a popover that opens from a
 * button. A plain day goes to the owner with the click that chooses it, and the popover closes.
 * With a zone, the day and the time of day gather in a pending state, and "Save" turns them into
 * one ISO moment. The pending day is a local date that only stands for a calendar day; the zone
 * comes in when day and time are converted.
 */
import { translate } from '#packages/i18n/index.ts'
import { useImperativeHandle, useRef, useState, type CSSProperties, type ReactNode, type Ref } from 'react'
import { Button } from '../button/button.tsx'
import { Calendar } from '../calendar/calendar.tsx'
import { cn } from '../cn.ts'
import { Popover, PopoverTrigger } from '../popover/popover.tsx'
import { useFollowingState } from '../state/use-following-state.ts'
import {
  convertLocalDateTimeToUTC,
  DATE_FORMAT,
  DATE_TIME_FORMAT,
  DEFAULT_TIME,
  extractTimeFromISO,
  formatDateTime,
  isValidDateTimeValue,
  parseISOToLocalDate
} from './date-time.ts'
import { PickerPanel } from './picker-panel.tsx'
import { PickerTrigger, type DatePickerHandle, type PickerTriggerProps } from './picker-trigger.tsx'
import { TimePicker } from './time-picker.tsx'

/**
 * Read once when the module loads, so the default limits stay put while the page is open.
 */
const thisYear = new Date().getFullYear()
/**
 * Months count from zero: in 2025 the calendar would run from January 1905 to December 2055,
 * unless fromDate or toDate says otherwise.
 */
const DEFAULT_START_MONTH = new Date(thisYear - 120, 0)
const DEFAULT_END_MONTH = new Date(thisYear + 30, 11)

export interface DatePickerProps extends Omit<PickerTriggerProps, 'ref' | 'onBlur'> {
  /**
   * Receives an object that holds the ref of the trigger button, not the button itself.
   */
  ref?: Ref<DatePickerHandle>
  /** The chosen day. `setDate` gets it at local midnight, or nothing once it is cleared. */
  date?: Date
  setDate?: (date: Date | undefined) => void
  /** Picks a time of day too, in a time zone, as `dateTimeValue`: a moment as ISO text. */
  showTime?: boolean
  /**
   * Also decides which day counts as today, even without `showTime`.
   */
  timezone?: string
  dateTimeValue?: string
  /**
   * Gets the moment on "Save" and undefined on "Clear". It isn't called when day, time and zone
   * make no valid moment.
   */
  onDateTimeChange?: (value: string | undefined) => void
  /** Minutes between the times that are offered. */
  timeInterval?: number
  /** The time of day, as "09:00", where there is no value yet. */
  defaultTime?: string
  fromDate?: Date
  toDate?: Date
  /**
   * Used only where no time zone is given; with one, today is worked out from the clock.
   */
  today?: Date
  /**
   * Offers "Clear" as soon as there is a value.
   */
  clearable?: boolean
  /** The open state, where the caller holds it, which takes both. */
  open?: boolean
  /**
   * Called with false too when the picker closes itself after a choice, "Save" or "Clear".
   */
  onOpenChange?: (open: boolean) => void
  /** Told each time the popover closes. */
  onBlur?: () => void
  modalPopover?: boolean
  align?: 'start' | 'center' | 'end'
  popoverContentStyle?: CSSProperties
  /** Stands under the calendar. */
  footer?: ReactNode
  /**
   * Names both the trigger and the panel. Without it the panel is named by the placeholder.
   */
  ariaLabel?: string
}

/** Picks a day, or with `showTime` and a time zone a moment. */
export function DatePicker({
  ref,
  date: givenDate,
  setDate,
  showTime = false,
  timezone,
  dateTimeValue,
  onDateTimeChange,
  timeInterval = 15,
  defaultTime = DEFAULT_TIME,
  fromDate,
  toDate,
  today: callersToday,
  clearable = false,
  open,
  onOpenChange,
  onBlur,
  modalPopover = false,
  align = 'start',
  popoverContentStyle,
  footer,
  ariaLabel,
  className,
  ...trigger
}: DatePickerProps) {
  const triggerRef = useRef<HTMLButtonElement>(null)
  useImperativeHandle(ref, () => ({ triggerRef }), [])

  // With `open` but no handler the owner could never let the popover close, so one of the two
  // alone leaves the picker on its own state.
  const isControlled = open !== undefined && onOpenChange !== undefined
  const [ownOpen, setOwnOpen] = useState(false)
  // Each opening and closing has to pass through here, or a controlling owner and `onBlur` would
  // miss it.
  const changeOpen = (opens: boolean) => {
    if (isControlled) onOpenChange(opens)
    else setOwnOpen(opens)
    if (!opens) onBlur?.()
  }

  // An invalid Date counts as no day, so neither the trigger nor the calendar has to handle one.
  const date = isValidDateTimeValue(givenDate) ? givenDate : undefined
  // This decides the mode for all that follows: `showTime` without a time zone leaves a plain day
  // picker.
  const zone = showTime ? timezone : undefined
  // Value and zone are kept together, so wherever there is a moment there is also the zone to read
  // it in.
  const moment = zone && isValidDateTimeValue(dateTimeValue) ? { value: dateTimeValue, zone } : undefined
  const today = timezone || !callersToday ? todayIn(timezone) : callersToday

  /** What the user is putting together. Nobody hears of it before "Save", and a new value from the owner replaces it. */
  const [pending, setPending] = useFollowingState<PendingMoment, string>(`${moment?.value}|${zone}|${defaultTime}`, () =>
    moment
      ? { day: parseISOToLocalDate(moment.value, moment.zone), time: extractTimeFromISO(moment.value, moment.zone) }
      : { day: undefined, time: defaultTime }
  )

  // Rebuilds the day from its year, month and date, which drops any time of day. Undefined passes
  // through and clears the day.
  const chooseDate = (chosen: Date | undefined) => {
    setDate?.(chosen && new Date(chosen.getFullYear(), chosen.getMonth(), chosen.getDate()))
    changeOpen(false)
  }
  // With a zone a click changes only the pending day and leaves the popover open for the time.
  // Clicking the selected day again reports undefined, which is ignored here, so the day stays.
  const chooseDay = (day: Date | undefined) => {
    if (!zone) chooseDate(day)
    else if (day) setPending({ ...pending, day })
  }
  const save = () => {
    // The result is undefined without a day and an empty text for a bad time or zone. Both are
    // falsy, so the owner isn't told, but the popover closes all the same. The 7th of July at
    // 09:00 in Los Angeles gives 2025-07-07T16:00:00.000Z.
    const value = pending.day && zone && convertLocalDateTimeToUTC({ date: pending.day, time: pending.time, userTimezone: zone })
    if (value) onDateTimeChange?.(value)
    changeOpen(false)
  }
  // Clears both kinds of value: the owner's moment here, and its plain day through chooseDate,
  // which also closes the popover. The pending state is reset by hand, so it is empty even if the
  // owner's value doesn't change.
  const clearMoment = () => {
    onDateTimeChange?.(undefined)
    setPending({ day: undefined, time: defaultTime })
    chooseDate(undefined)
  }

  // With a zone the calendar follows the pending day, so a click shows before it is saved. The
  // trigger keeps showing the saved moment.
  const shownDay = zone ? pending.day : date
  const placeholder = translate('pkg-ui:datePicker.pickADate', 'Pick a date')
  const clearText = translate('shared:actions.clear', 'Clear')
  return (
    <Popover open={isControlled ? open : ownOpen} onOpenChange={changeOpen} modal={modalPopover}>
      <PopoverTrigger asChild>
        <PickerTrigger ref={triggerRef} aria-label={ariaLabel} className={cn(!moment && !date && 'text-secondary', className)} {...trigger}>
          {moment ? formatDateTime(moment.value, DATE_TIME_FORMAT, moment.zone) : date ? formatDateTime(date, DATE_FORMAT) : placeholder}
        </PickerTrigger>
      </PopoverTrigger>
      <PickerPanel aria-label={ariaLabel ?? placeholder} align={align} style={popoverContentStyle}>
        <Calendar
          mode="single"
          captionLayout="dropdown"
          selected={shownDay}
          onSelect={chooseDay}
          today={today}
          defaultMonth={shownDay ?? today}
          startMonth={fromDate ?? DEFAULT_START_MONTH}
          endMonth={toDate ?? DEFAULT_END_MONTH}
          disabled={[...(fromDate ? [{ before: fromDate }] : []), ...(toDate ? [{ after: toDate }] : [])]}
        />
        {zone ? (
          <div className="grid gap-3 border-t p-3">
            <TimeOfDay
              day={pending.day ?? today}
              time={pending.time}
              zone={zone}
              interval={timeInterval}
              onChange={(time) => setPending({ ...pending, time })}
            />
            <div className="flex justify-end gap-2">
              {clearable && moment && (
                <Button variant="ghost" size="sm" onClick={clearMoment}>
                  {clearText}
                </Button>
              )}
              <Button size="sm" onClick={save}>
                {translate('shared:actions.save', 'Save')}
              </Button>
            </div>
          </div>
        ) : (
          clearable &&
          date && (
            <Button variant="ghost" onClick={() => chooseDate(undefined)} className="mx-auto mb-3 flex w-5/6">
              {clearText}
            </Button>
          )
        )}
        {footer}
      </PickerPanel>
    </Popover>
  )
}

/**
 * The date can differ from the computer's: at 03:00 UTC on the 6th of July it is still the 5th in
 * Los Angeles. Without a zone it is the computer's own day.
 */
function todayIn(zone: string | undefined): Date {
  return parseISOToLocalDate(new Date().toISOString(), zone)
}

/**
 * Day and time stay apart until "Save", so changing one leaves the other alone.
 */
interface PendingMoment {
  day: Date | undefined
  /** As "09:00". */
  time: string
}

interface TimeOfDayProps {
  /**
   * Today in the zone as long as no day is picked, since the times need some day to stand on.
   */
  day: Date
  time: string
  zone: string
  interval: number
  onChange: (time: string) => void
}

/** The times that a clock in the time zone shows on a day. */
function TimeOfDay({ day, time, zone, interval, onChange }: TimeOfDayProps) {
  // The time picker works with moments and the pending state with clock times, so each time is
  // converted on the way in and back on the way out. A chosen 09:00 thus stays 09:00 when the day
  // changes, even across a change of the clocks. The result is empty for an invalid time or zone.
  const at = (clock: string) => convertLocalDateTimeToUTC({ date: day, time: clock, userTimezone: zone })
  return (
    <div className="flex items-center gap-3 text-small">
      {translate('pkg-ui:datePicker.time', 'Time:')}
      <TimePicker
        value={at(time)}
        onChange={(chosen) => onChange(extractTimeFromISO(chosen, zone))}
        startRange={at('00:00')}
        endRange={at('23:59')}
        interval={interval}
        timezone={zone}
        className="h-8 text-center"
      />
    </div>
  )
}
