import { useEffect, useState } from 'react'

/** The current time in milliseconds, renewed at the interval, for texts such as "In 5 min". */
export function useRelativeTime(intervalMs = 30_000): number {
  const [nowMs, setNowMs] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNowMs(Date.now()), intervalMs)
    return () => clearInterval(timer)
  }, [intervalMs])
  return nowMs
}
