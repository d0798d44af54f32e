/** What a recording hears: the microphone alone, or the computer's own sound beside it. */
export type CaptureMode = 'mic-only' | 'mic-and-speaker'

/**
 * Where the two sounds come from: each from a source of its own, or both together from the native audio module, which takes
 * the computer's sound out of the microphone's.
 */
export type CaptureTopology = 'standard' | 'native-aec'

export interface CaptureSelection {
  mode: CaptureMode
  topology: CaptureTopology
}

export function channelsForMode(mode: CaptureMode): 1 | 2 {
  return mode === 'mic-and-speaker' ? 2 : 1
}
