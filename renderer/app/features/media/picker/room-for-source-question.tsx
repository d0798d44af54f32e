import { RoomAside } from '#packages/ui/index.ts'
import { useIsScreenCaptureGranted } from '../binding/use-source-prompt.ts'
import { useMeetingMediaCaptureEnabled } from '../preference/meeting-media-capture-enabled.ts'
import { useMeetingMediaPocAvailability } from '../use-meeting-media-poc-availability.ts'

/** Keeps the place of the question what to film on a page whose recording is still being prepared, if it will come. */
export function RoomForSourceQuestion() {
  const isAvailable = useMeetingMediaPocAvailability()
  const isEnabled = useMeetingMediaCaptureEnabled()
  const isGranted = useIsScreenCaptureGranted(isAvailable)
  return isAvailable && isEnabled && isGranted && <RoomAside />
}
