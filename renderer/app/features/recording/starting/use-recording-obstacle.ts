/*
 * Turns the state of the microphone and the network into one message, or undefined when neither
 * stands in the way. The microphone goes first: someone offline without a microphone is asked to
 * connect one, and hears of the network only after that.
 */
import { translate } from '#packages/i18n/index.ts'
import { useOnlineStatus } from '../../../base/network/use-online-status.ts'
import { useMicrophoneObstacle } from '../../../base/permissions/use-microphone-obstacle.ts'

/** Why this device can't record now, in words for the user. */
export function useRecordingObstacle(): string | undefined {
  const isOnline = useOnlineStatus()
  const obstacle = useMicrophoneObstacle()
  if (obstacle === 'not-there') return translate('desktop:recording.microphoneNotThere', 'Connect a microphone to record')
  if (obstacle === 'not-allowed') {
    return translate('desktop:recording.noMicrophone', 'Microphone permission is required to record. Enable it in settings.')
  }
  return isOnline ? undefined : translate('desktop:recording.offline', 'You need an internet connection to record')
}
