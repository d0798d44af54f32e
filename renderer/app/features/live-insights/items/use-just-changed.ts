import { useEffect, useRef, useState } from 'react'

/** True for a moment after the signature has changed. What has only just appeared has not changed. */
export function useJustChanged(signature: string | null, durationMs = 1600): boolean {
  const previous = useRef(signature)
  const [isJustChanged, setIsJustChanged] = useState(false)
  useEffect(() => {
    const isChange = previous.current !== signature && previous.current !== null && signature !== null
    previous.current = signature
    setIsJustChanged(isChange)
    if (!isChange) return
    const timer = setTimeout(() => setIsJustChanged(false), durationMs)
    return () => clearTimeout(timer)
  }, [signature, durationMs])
  return isJustChanged
}
