import type { NotificationAction } from '#shared/windows/notification-record.ts'
import { calls } from '../../meetings/call/calls.ts'
import { RecordedCall } from '../../meetings/call/recorded-call.ts'
import { watchUnrecorded } from '../../recording/recording-watch.ts'
import type { Patience } from '../tell-main-page.ts'

/**
 * So long a click on a notice waits for the page: started without a connection, that first asks its user to sign in again. Notes are wanted
 * until their recording would have ended by itself, or they would be those of the next call. What only opens a page is never too late.
 */
export function patienceOf({ params }: NotificationAction): Patience {
  if (!params?.action?.startsWith('start_')) return () => () => {}
  const recorded = new RecordedCall(calls)
  return (giveUp) => {
    const watch = watchUnrecorded(recorded, { onAutoStop: giveUp, onWarning: () => {} })
    return () => {
      watch.stop()
      // They are not those of an earlier recording for the one that begins now.
      for (const call of calls.all) call.isRecorded = false
    }
  }
}
