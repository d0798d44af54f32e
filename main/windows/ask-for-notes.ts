import type { EventChannel, EventPayload } from '#shared/channels/channel-contract.ts'
import { calls } from '../meetings/call/calls.ts'
import { RecordedCall } from '../meetings/call/recorded-call.ts'
import { recordingService } from '../recording/recording-service.ts'
import { watchUnrecorded } from '../recording/recording-watch.ts'
import { type Patience, tellMainPagePatiently } from './tell-main-page.ts'

/** A page that listens takes a click at once, or asks its user first. Any later press is another one. */
const PAGE_LIMIT_MS = 10_000

/**
 * Has the main window's page take notes, wherever its user has clicked for them. They are of the call of the click, also when the page takes
 * it much later: started without a connection, that first asks its user to sign in again.
 */
export function askForNotes<C extends EventChannel>(channel: C, ...payload: EventPayload<C>): Promise<void> {
  return tellMainPagePatiently(whileNotesAreWanted(), channel, ...payload)
}

/** Until their recording would have ended by itself, or they would be those of the next call. */
function whileNotesAreWanted(): Patience {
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
