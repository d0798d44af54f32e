import type { NotificationAction } from '#shared/windows/notification-record.ts'
import { calls } from '../../meetings/call/calls.ts'
import { RecordedCall } from '../../meetings/call/recorded-call.ts'
import { recordingService } from '../../recording/recording-service.ts'
import { watchUnrecorded } from '../../recording/recording-watch.ts'
import type { Patience } from '../tell-main-page.ts'

/** A page that listens takes a click at once, or asks its user first. Any later press is another one. */
const PAGE_LIMIT_MS = 10_000

/**
 * So long a click on a notice waits for the page: started without a connection, that first asks its user to sign in again. Notes are wanted
 * until their recording would have ended by itself, or they would be those of the next call. What only opens a page is never too late.
 */
export function patienceOf({ params }: NotificationAction): Patience {
  if (!params?.action?.startsWith('start_')) return () => () => {}
  const { recordings } = recordingService
  const recorded = new RecordedCall(calls)
  const forget = () => {
    if (recordings.clicked === recorded) recordings.clicked = undefined
  }
  return (giveUp) => {
    const onAutoStop = () => {
      giveUp()
      forget()
    }
    const watch = watchUnrecorded(recorded, { onAutoStop, onWarning: () => {} })
    return () => {
      watch.stop()
      recordings.clicked = recorded
      setTimeout(forget, PAGE_LIMIT_MS)
    }
  }
}
