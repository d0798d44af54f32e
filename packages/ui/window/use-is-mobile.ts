import { useEffect, useState } from 'react'

/** Windows narrower than this many pixels are narrow. */
export const MOBILE_BREAKPOINT = 768

/** Whether the window is narrower than the breakpoint; false until it has been measured. */
export function useIsNarrowViewport(breakpoint = MOBILE_BREAKPOINT): boolean {
  const [isNarrow, setIsNarrow] = useState(false)
  useEffect(() => {
    const measure = () => setIsNarrow(window.innerWidth < breakpoint)
    const narrow = window.matchMedia(`(max-width: ${breakpoint - 1}px)`)
    measure()
    narrow.addEventListener('change', measure)
    return () => narrow.removeEventListener('change', measure)
  }, [breakpoint])
  return isNarrow
}

/** Whether the window is narrow. */
export const useIsMobile = () => useIsNarrowViewport()
