import type { InvokeChannel } from '#shared/channels/channel-contract.ts'
import type { IpcResult } from '#shared/channels/ipc-result.ts'
import { answerMainWindow } from '../core/channels/page-calls.ts'
import { settings } from '../core/storage.ts'

const KEY = 'recording.flags'

type FlagChannel = Extract<InvokeChannel, `recording:set-echo-cancellation-${string}` | 'recording:set-speaker-identification-config'>

/**
 * Takes what the page's feature flags say. The page knows them some seconds after the start of the app, when its user may be recording
 * already: until then those of last time hold.
 */
export function answerWithFlags(channel: FlagChannel, take: (flags: unknown) => IpcResult): void {
  const key = `${KEY}.${channel}`
  const remembered = settings().get(key)
  if (remembered !== undefined) take(remembered)
  answerMainWindow(channel, (flags: unknown) => {
    const answer = take(flags)
    if (answer.success) settings().set(key, flags as object)
    return answer
  })
}

/** The next user has flags of their own. */
export function forgetFlags(): void {
  settings().delete(KEY)
}
