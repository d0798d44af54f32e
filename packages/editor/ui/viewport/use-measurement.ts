import { useEffect, useEffectEvent, useState } from 'react'

interface MeasurementOptions<Values> {
  initial: Values
  read: () => Values
  /** Calls `update` whenever the values may have changed, until the signal ends. */
  watch: (update: () => void, signal: AbortSignal) => void
  throttleMs: number
  enabled?: boolean
}

/** Numbers of the page's layout, read at most once in a while, so that scrolling does not draw their user at every event. */
export function useMeasurement<Values extends Record<string, number>>({
  initial,
  throttleMs,
  enabled = true,
  ...options
}: MeasurementOptions<Values>): Values {
  const [values, setValues] = useState(initial)
  const watch = useEffectEvent(options.watch)
  const measure = useEffectEvent(() => {
    const next = options.read()
    if (Object.keys(next).some((name) => next[name] !== values[name])) setValues(next)
  })

  useEffect(() => {
    if (!enabled) return
    const watching = new AbortController()
    let timer: number | undefined
    const update = (delay = throttleMs) => {
      timer ??= window.setTimeout(() => {
        timer = undefined
        measure()
      }, delay)
    }
    update(0)
    watch(() => update(), watching.signal)
    return () => {
      watching.abort()
      clearTimeout(timer)
    }
  }, [enabled, throttleMs])

  return enabled ? values : initial
}
