import { translate } from '#packages/i18n/index.ts'
import dayjs from 'dayjs'
import { useMemo } from 'react'
import { cn } from '../cn.ts'
import type { ComboboxProps } from '../combobox/combobox-props.ts'
import { Combobox } from '../combobox/combobox.tsx'
import { isValidDateTimeValue, timeOfDayFormat } from './date-time.ts'
import { buildTimeOptions, type TimeRange } from './time-options.ts'

/** More times than these are drawn only as they come into view. */
const MAX_DRAWN_TIMES = 100

export interface TimePickerProps extends Omit<ComboboxProps, 'value' | 'onChange'>, Partial<TimeRange> {
  value?: string
  /** Told the chosen moment, as ISO text. */
  onChange?: (value: string) => void
}

/** Picks a time of one day from a list. Without a range of its own it offers the whole day of its value. */
export function TimePicker({
  value,
  onChange,
  startRange,
  endRange,
  interval = 1,
  minDateTime,
  overflow = false,
  timezone,
  className,
  ...props
}: TimePickerProps) {
  const isValid = isValidDateTimeValue(value)
  const day = dayjs(isValid ? value : undefined)
  // Numbers, since a moment is the same one however its owner writes it.
  const start = dayjs(startRange ?? day.startOf('day')).valueOf()
  const end = dayjs(endRange ?? day.endOf('day')).valueOf()
  const earliest = minDateTime === undefined ? undefined : dayjs(minDateTime).valueOf()
  const options = useMemo(
    () => buildTimeOptions({ startRange: start, endRange: end, interval, minDateTime: earliest, overflow, timezone }),
    [start, end, interval, earliest, overflow, timezone]
  )
  return (
    <Combobox
      mode="single"
      modalPopover
      options={options}
      virtual={options.length > MAX_DRAWN_TIMES}
      value={useMemo(() => (isValid ? [dayjs(value).toISOString()] : []), [isValid, value])}
      // The time may lie between those that are offered.
      renderSelectedOption={({ value: selected }) => timeOfDayFormat(timezone).format(new Date(String(selected)))}
      onValueChange={([chosen]) => chosen !== undefined && onChange?.(String(chosen))}
      placeholder={translate('pkg-ui:timePicker.selectTime', 'Select time')}
      className={cn('h-10', className)}
      {...props}
    />
  )
}
