/*
 * Turns a requested and an actual resolution into a passing notice that names both by their labels
 * from the recording options; the capture controller falls back on it when its options bring no
 * other handler.
 */
import { translate } from '#packages/i18n/index.ts'
import { toast } from '#packages/ui/index.ts'
import type { VideoResolution } from '#shared/media/capture-diagnostics.ts'
import { RESOLUTION_OPTIONS } from '../recording-options.ts'

export interface ResolutionFallback {
  requestedResolution: VideoResolution
  actualResolution: VideoResolution
}

/** Says that the video is smaller than the user wanted. */
export function tellResolutionFallback({ requestedResolution, actualResolution }: ResolutionFallback): void {
  toast({
    title: translate('desktop:meetingMedia.resolutionFallbackTitle', 'Screen recording quality reduced'),
    description: translate('desktop:meetingMedia.resolutionFallbackDescription', 'Recording at {{actual}} instead of {{requested}}.', {
      actual: labelOf(actualResolution),
      requested: labelOf(requestedResolution)
    }),
    duration: 8000
  })
}

function labelOf(resolution: VideoResolution): string {
  // Each resolution passed in needs an entry in RESOLUTION_OPTIONS: without one, find gives
  // undefined and reading the label throws before a toast is shown.
  return RESOLUTION_OPTIONS.find(({ value }) => value === resolution)!.label
}
