const CONNECT_LIMIT_MS = 10_000
const GOODBYE_LIMIT_MS = 1_000

/**
 * A socket that also ends where the network went without a word. The browser waits a minute for the other side's goodbye, longer for a
 * connection, and until then nobody connects anew.
 */
export class RoomSocket extends WebSocket {
  constructor(url: string | URL) {
    super(url)
    let hasEnded = false
    this.addEventListener('close', (event) => {
      // The browser's own may come when the next socket is in use.
      if (hasEnded) event.stopImmediatePropagation()
      hasEnded = true
    })
    setTimeout(() => this.readyState === WebSocket.CONNECTING && this.close(), CONNECT_LIMIT_MS)
  }

  override close(...reason: Parameters<WebSocket['close']>): void {
    super.close(...reason)
    setTimeout(() => this.dispatchEvent(new CloseEvent('close', { code: 1006 })), GOODBYE_LIMIT_MS)
  }
}
