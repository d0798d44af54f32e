import { useVirtualizer } from '@tanstack/react-virtual'
import dayjs from 'dayjs'
import { Fragment, Suspense, useEffect, useLayoutEffect, useMemo, useRef, useState, type ReactNode, type RefObject } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { useEntryInUse } from '../../../base/lists/use-entry-in-use.ts'
import { groupMeetingsByDate } from '../../meeting-records/group-meetings-by-date.ts'
import { PastRowGroup } from './past-row.tsx'

const HEADING_HEIGHT_PX = 20
const ROW_HEIGHT_PX = 52
const GAP_PX = 16
/** About a window's height, so that quick scrolling shows no holes. */
const DAYS_BEYOND_VIEW = 10

interface PastDaysProps {
  meetings: MeetingEntry[]
  onDrawn(meetings: MeetingEntry[]): void
  children(meeting: MeetingEntry): ReactNode
}

/**
 * Meetings under their days. Of a whole year it draws the days in and near view, between gaps as high as the others. All of it is in the
 * page's flow and nothing around the rows has a size of its own: so the browser keeps them in place when the list grows above them.
 */
export function PastDays({ meetings, onDrawn, children: drawRow }: PastDaysProps) {
  const days = useMemo(() => groupMeetingsByDate(meetings), [meetings])
  const list = useRef<HTMLDivElement>(null)
  const distanceFromTop = useDistanceFromTop(list)
  const { setKeyInUse, rangeExtractor } = useEntryInUse(days.map(([day]) => day))

  // oxlint-disable-next-line react/incompatible-library -- no compiler memoises this component
  const virtualizer = useVirtualizer({
    count: days.length,
    getScrollElement: () => scrollerOf(list),
    getItemKey: (index) => days[index]![0],
    // Exact, so that nothing needs measuring and the list is found where it was left.
    estimateSize: (index) => HEADING_HEIGHT_PX + ROW_HEIGHT_PX * days[index]![1].length,
    gap: GAP_PX,
    overscan: DAYS_BEYOND_VIEW,
    scrollMargin: distanceFromTop,
    rangeExtractor
  })
  const drawn = virtualizer.getVirtualItems()
  const { isScrolling, scrollOffset } = virtualizer
  const [restingPlace, setRestingPlace] = useState(scrollOffset)
  if (!isScrolling && scrollOffset !== restingPlace) setRestingPlace(scrollOffset)
  useEffect(() => onDrawn(drawn.flatMap(({ index }) => days[index]![1])), [onDrawn, drawn, days])

  return (
    <div ref={list} className="relative">
      {drawn.map(({ key, index, start }, place) => {
        const [day, ofDay] = days[index]!
        return (
          <Fragment key={key}>
            <Gap height={start - (drawn[place - 1]?.end ?? distanceFromTop)} />
            <div onFocus={() => setKeyInUse(day)}>
              <PastRowGroup heading={formatDateHeader(day)}>
                <Suspense>{ofDay.map(drawRow)}</Suspense>
              </PastRowGroup>
            </div>
          </Fragment>
        )
      })}
      <Gap height={distanceFromTop + virtualizer.getTotalSize() - (drawn.at(-1)?.end ?? distanceFromTop)} />
      {/* A jump ends where no rows are yet, so the browser holds on to this. A new one at rest has it look again, and find a row. */}
      <div key={restingPlace} className="pointer-events-none absolute inset-0" />
    </div>
  )
}

/** The browser must not hold on to it: it makes room for rows. */
function Gap({ height }: { height: number }) {
  return <div className="[overflow-anchor:none]" style={{ height }} />
}

/** How far below the top of the scrolling page the list begins. What stands above it comes and goes. */
function useDistanceFromTop(list: RefObject<HTMLElement | null>): number {
  const [distance, setDistance] = useState(0)
  useLayoutEffect(() => {
    const scroller = scrollerOf(list)
    if (!scroller) return
    const topOf = (element: HTMLElement) => element.getBoundingClientRect().top
    const measure = () => setDistance(Math.round(topOf(list.current!) - topOf(scroller) + scroller.scrollTop))
    measure()
    const watcher = new ResizeObserver(measure)
    watcher.observe(scroller.firstElementChild!)
    return () => watcher.disconnect()
  }, [list])
  return distance
}

function scrollerOf(list: RefObject<HTMLElement | null>): HTMLElement | null {
  let element = list.current?.parentElement ?? null
  while (element && !/auto|scroll/.test(getComputedStyle(element).overflowY)) element = element.parentElement
  return element
}

function formatDateHeader(dayText: string): string {
  const [day, now] = [dayjs(dayText), dayjs()]
  if (day.isSame(now, 'day')) return translate('desktop:home.today', 'Today')
  if (day.isSame(now.subtract(1, 'day'), 'day')) return translate('desktop:home.yesterday', 'Yesterday')
  return day.format(day.isSame(now, 'year') ? 'ddd, MMM D' : 'MMM D, YYYY')
}
