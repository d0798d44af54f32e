import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { FeatureFlag } from '../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../base/feature-flags/use-feature-flag.ts'

/**
 * Whether meetings can be recorded as video, as settled with the main process. The main process forgets the flag with every page and
 * every user, so it is told again whenever the flag changes or a component mounts that uses this hook.
 */
export function useMeetingMediaPocAvailability(): boolean {
  const flag = useFeatureFlag(FeatureFlag.MEETING_VIDEO_RECORDING_V_OCT2026)
  useEffect(() => {
    // The query alone won't do: still on its way when its flag comes back, it would not be asked again.
    window.desktopBridge.meetingMediaPoc.setFeatureEnabled(flag === true).catch(() => {})
  }, [flag])
  const { data: isAvailable } = useQuery({
    queryKey: ['meeting-media-poc-availability', flag],
    queryFn: async () => {
      await window.desktopBridge.meetingMediaPoc.setFeatureEnabled(flag === true)
      return window.desktopBridge.meetingMediaPoc.isAvailable()
    },
    staleTime: 0
  })
  return flag === true && isAvailable === true
}
