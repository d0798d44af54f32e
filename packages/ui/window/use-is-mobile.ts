import { useEffect, useState } from 'react'

/** Windows narrower than this many pixels are narrow. */
export const MOBILE_BREAKPOINT = 768

/** Whether the window is narrow; false until it has been measured. */
export function useIsMobile(): boolean {
  const [isMobile, setIsMobile] = useState(false)
  useEffect(() => {
    const measure = () => setIsMobile(window.innerWidth < MOBILE_BREAKPOINT)
    const narrow = window.matchMedia(`(max-width: ${MOBILE_BREAKPOINT - 1}px)`)
    measure()
    narrow.addEventListener('change', measure)
    return () => narrow.removeEventListener('change', measure)
  }, [])
  return isMobile
}
