/** Where the two transports use different words for the same thing: lines of the log. */
export const ROOM_TEXTS = {
  chat: {
    log: {
      roomKey: 'chatId',
      parseError: 'WS parse error',
      sendFailed: 'Send message failed',
      reconnect: 'Reconnect to in-flight stream attempted',
      complete: 'Stream complete',
      resync: 'Resync triggered',
      resyncWithoutOptions: 'Resync called without fetchChatMessages/hydrationSinks options',
      resyncFinalized: 'Resync completed with persisted answer; finalizing stream',
      resyncAwaitsReplay: 'Resync completed mid-stream awaiting replay',
      resyncFailed: 'Resync failed'
    }
  },
  agent: {
    log: {
      roomKey: 'roomId',
      parseError: 'Agent WS parse error',
      sendFailed: 'Agent send message failed',
      reconnect: 'Agent reconnect to in-flight stream attempted',
      complete: 'Agent stream complete',
      resync: 'Agent resync triggered',
      resyncWithoutOptions: 'Resync called without fetchAgentMessages/hydrationSinks options',
      resyncFinalized: 'Agent resync completed with persisted answer; finalizing stream',
      resyncAwaitsReplay: 'Agent resync completed with no persisted answer; awaiting replay',
      resyncFailed: 'Agent resync failed'
    }
  }
}
