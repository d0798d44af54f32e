/** @unbuilt Only holds the place of the services that are missing. */

import { pageChannels } from '#native/shell/page-channels.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'

/** Answers every call of an area whose service is not there yet: the page learns so at once instead of waiting. */
export function refuseCalls(area: string): void {
  for (const channel of Object.values(IPC_CHANNELS)) {
    if (!channel.startsWith(`${area}:`)) continue
    pageChannels.handle(channel, () => {
      throw new Error(`${channel} is not available`)
    })
  }
}
