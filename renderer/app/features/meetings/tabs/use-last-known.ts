import { useState } from 'react'

/** The value, or while there is none, the last one that there was. */
export function useLastKnown<Value>(value: Value | null | undefined): Value | undefined {
  const [last, setLast] = useState(value)
  if (value && value !== last) setLast(value)
  return value || last || undefined
}
