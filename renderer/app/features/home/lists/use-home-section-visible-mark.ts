import { useEffect, useRef, useState } from 'react'
import { reportEvent } from '#packages/openapi-client/index.ts'

const COUNT_PROPERTIES = { home_upcoming: 'event_count', home_past: 'meeting_count' }

interface SectionState {
  /** When the home page was first drawn, by `performance.now()`. */
  mountedAt: number
  isLoading: boolean
  itemCount: number
}

/** Reports, once, how long a section of the home page took to show its first items. */
export function useHomeSectionVisibleMark(section: keyof typeof COUNT_PROPERTIES, { mountedAt, isLoading, itemCount }: SectionState): void {
  const [had_cached_data] = useState(!isLoading)
  const isReported = useRef(false)

  useEffect(() => {
    if (isReported.current || isLoading || itemCount === 0) return
    const frame = requestAnimationFrame(() => {
      isReported.current = true
      const duration_ms = Math.round(performance.now() - mountedAt)
      reportEvent(section, 'visible', { duration_ms, [COUNT_PROPERTIES[section]]: itemCount, had_cached_data })
    })
    return () => cancelAnimationFrame(frame)
  }, [section, mountedAt, isLoading, itemCount, had_cached_data])
}
