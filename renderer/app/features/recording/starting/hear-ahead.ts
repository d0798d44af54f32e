import { detach } from '../../../base/error-reporting/detach.ts'

let latest: object | undefined

/**
 * Has the main process keep what is said from now on, while the start that the user has asked for still gets its meeting. Answers with
 * the way to end that where no recording comes of it; it does nothing once another start hears.
 */
export function hearAhead(): () => void {
  const start = (latest = {})
  const { recording } = window.desktopBridge
  detach(recording.hearAhead(true), 'hear ahead of a recording')
  return () => {
    if (latest === start) detach(recording.hearAhead(false), 'forget what was heard')
  }
}
