/*
 * Drives both pickers as a user would, by keyboard and mouse, and checks what they report to their
 * owner, what the trigger says and whether the calendar is open. Small stateful owners stand
 * around the pickers where a test needs a chosen value to come back in as a prop. The mock for
 * changes is shared by the tests and emptied before each.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Dialog, DialogContent, DialogTitle } from '../dialog/dialog.tsx'
import { TooltipProvider } from '../tooltip/tooltip.tsx'
import { DatePicker, type DatePickerProps } from './date-picker.tsx'
import { DateRangePicker, type DateRangeValue } from './date-range-picker.tsx'

// Calendars are large, and happy-dom is slow with them while other tests run.

const user = userEvent.setup()
const onChange = vi.fn()
// Without this, calls from an earlier test would break the checks that nothing was reported.
beforeEach(() => onChange.mockClear())
afterEach(cleanup)

/**
 * Months count from zero, so 6 is July. The date is local midnight, the form in which the day
 * picker reports its days.
 */
const july = (date: number) => new Date(2025, 6, date)
// A search by role would work out the name of every day, which takes seconds on a busy machine.
const dayButton = (date: number) => document.querySelector<HTMLElement>(`[data-day="${july(date).toLocaleDateString()}"]`)!
/**
 * The grid is in the document only while a calendar is shown, so its presence stands for the open
 * state.
 */
const isOpen = () => document.querySelector('[role="grid"]') !== null

it('picks a day by keyboard, and gives it up again by a second click', async () => {
  function Picker() {
    const [date, setDate] = useState<Date | undefined>(july(10))
    const change = (chosen: Date | undefined) => {
      onChange(chosen)
      setDate(chosen)
    }
    return <DatePicker date={date} setDate={change} />
  }
  render(<Picker />, { wrapper: TooltipProvider })
  await user.tab()
  // Enter opens the calendar with the focus on the 10th. Down moves a week to the 17th, right
  // moves a day to the 18th, and the second Enter picks it.
  await user.keyboard('{Enter}{ArrowDown}{ArrowRight}{Enter}')
  expect(onChange.mock.lastCall).toEqual([july(18)])
  expect(isOpen()).toBe(false)
  await user.click(screen.getByText('Jul 18, 2025'))
  // The 18th is selected by now, so clicking it again reports no day, and the trigger falls back
  // to its placeholder.
  await user.click(dayButton(18))
  expect(onChange.mock.lastCall).toEqual([undefined])
  expect(screen.getByText('Pick a date')).toBeTruthy()
})

it('opens at its day, also in a dialog, which keeps the focus to itself', async () => {
  render(
    <Dialog open>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>Plan</DialogTitle>
        <DatePicker date={july(10)} />
      </DialogContent>
    </Dialog>,
    { wrapper: TooltipProvider }
  )
  // The text may lie in an element inside the button, and only the button itself takes the focus.
  screen.getByText('Jul 10, 2025').closest('button')!.focus()
  await user.keyboard('{Enter}')
  expect(document.activeElement === dayButton(10)).toBe(true)
})

// At this moment it is already the 6th in Europe.
const moment = '2025-07-06T03:00:00.000Z'
/**
 * The given props come after the defaults, so a test can put in another time zone.
 */
const showMoment = (props: DatePickerProps) =>
  render(<DatePicker showTime timezone="America/Los_Angeles" onDateTimeChange={onChange} {...props} />, { wrapper: TooltipProvider })

it('picks a moment in a time zone, and tells it only on "Save"', async () => {
  showMoment({ dateTimeValue: moment, timeInterval: 180 })
  // Los Angeles is seven hours behind UTC in July, so 03:00 on the 6th is 8 PM on the 5th there,
  // and the calendar has to mark the 5th.
  await user.click(screen.getByText('Jul 5, 2025 8:00 PM'))
  expect(dayButton(5).dataset.selectedSingle).toBe('true')
  await user.click(dayButton(7))
  await user.click(screen.getByLabelText('Select time'))
  // With 180 minutes between the times, typing 9 lands on 9 AM. On the 7th in Los Angeles that is
  // 16:00 UTC.
  await user.keyboard('9{Enter}')
  expect(onChange).not.toHaveBeenCalled()
  await user.click(screen.getByText('Save'))
  expect(onChange.mock.lastCall).toEqual(['2025-07-07T16:00:00.000Z'])
  expect(isOpen()).toBe(false)
})

/**
 * Compared by identity below, to tell the row that leaves the day unpicked from the others.
 */
const NOTHING: DatePickerProps = {}

it.each<[string, DatePickerProps]>([
  ['without a day', NOTHING],
  ['at a time that no clock shows', { defaultTime: '25:00' }],
  ['in a time zone that nobody knows', { timezone: 'Nowhere/Land' }]
])('saves nothing %s', async (_case, props) => {
  showMoment(props)
  await user.click(screen.getByText('Pick a date'))
  // The other rows do pick a day, so that the bad time or the unknown zone is the one thing that
  // keeps "Save" from reporting.
  if (props !== NOTHING) await user.click(document.querySelector<HTMLElement>('[data-slot="calendar-day-button"]')!)
  await user.click(screen.getByText('Save'))
  expect(onChange).not.toHaveBeenCalled()
  expect(isOpen()).toBe(false)
})

it('picks a range of days, of which one alone is none', async () => {
  function Picker() {
    // Starts with a start and no end, which is how the trigger comes to read "End date".
    const [range, setRange] = useState<DateRangeValue>([july(1).toISOString()])
    const change = (chosen: DateRangeValue) => {
      onChange(chosen)
      setRange(chosen)
    }
    return <DateRangePicker value={range} onChange={change} />
  }
  render(<Picker />, { wrapper: TooltipProvider })
  const trigger = screen.getByText('Jul 1, 2025 - End date')
  await user.click(trigger)
  // The start alone clicked again is still a range of one day, so it stays pending and the owner
  // hears nothing.
  await user.click(dayButton(1))
  expect(onChange).not.toHaveBeenCalled()
  await user.click(dayButton(4))
  expect(onChange.mock.lastCall).toEqual([[july(1).toISOString(), july(4).toISOString()]])
  // Now the range is complete, and a click on its first day clears both ends.
  await user.click(dayButton(1))
  expect(onChange.mock.lastCall).toEqual([[undefined, undefined]])
  expect(trigger.textContent).toBe('Select date range')
})

// An invalid Date is still a truthy object, so a plain check for presence would let it through. In
// the range the bad start is dropped while the good end stays, and the calendar opens at the month
// of that end.
it('takes what is no date for none', async () => {
  render(
    <>
      <DatePicker date={new Date('soon')} />
      <DateRangePicker value={['soon', july(4).toISOString()]} />
    </>,
    { wrapper: TooltipProvider }
  )
  await user.click(screen.getByText('Pick a date'))
  expect(isOpen()).toBe(true)
  await user.click(screen.getByText('Start date - Jul 4, 2025'))
  expect(dayButton(4)).toBeTruthy()
})
