import type { KeyboardEvent } from 'react'

/** Whether a key belongs to an input method that is still composing text: an Enter then takes a suggestion and nothing else. */
export function isComposing({ nativeEvent, keyCode }: KeyboardEvent): boolean {
  // Some browsers end the composition before they report the Enter, and then only the old key code tells.
  return nativeEvent.isComposing || keyCode === 229
}
