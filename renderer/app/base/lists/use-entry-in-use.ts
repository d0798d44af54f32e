import { defaultRangeExtractor, type Range } from '@tanstack/react-virtual'
import { useState } from 'react'

/**
 * For a list that draws only what is near view: the entry that the user works with stays wherever it moves. The keyboard's place and an
 * open dialog would go with it.
 */
export function useEntryInUse(keys: string[]) {
  const [keyInUse, setKeyInUse] = useState<string>()
  return {
    keyInUse,
    /** To be told which entry has the focus. */
    setKeyInUse,
    rangeExtractor(range: Range): number[] {
      const nearView = defaultRangeExtractor(range)
      const inUse = keyInUse === undefined ? -1 : keys.indexOf(keyInUse)
      return inUse < 0 || nearView.includes(inUse) ? nearView : [...nearView, inUse].sort((one, other) => one - other)
    }
  }
}
