import type { Awareness } from 'y-protocols/awareness'

const WS_READY_STATE_OPEN = 1

interface KeepaliveConfig {
  provider: { ws: { readyState: number } | null }
  awareness: Awareness
  noteId: string
  viewId: string
  intervalMs: number
  maxDurationMs: number
}

/** Tells the room now and then that the user is still there, though not for ever: a window may be left open for days. */
export function createKeepalive({ provider, awareness, noteId, viewId, intervalMs, maxDurationMs }: KeepaliveConfig) {
  let timer: ReturnType<typeof setInterval> | undefined
  const stop = () => clearInterval(timer)

  function tick(elapsedMs: number): void {
    if (elapsedMs >= maxDurationMs) {
      stop()
      console.info('The keepalive of a note has ended', { noteId, viewId, maxHours: maxDurationMs / 3_600_000, elapsedMs })
      return
    }
    if (provider.ws?.readyState !== WS_READY_STATE_OPEN) return
    try {
      awareness.setLocalState({ ...awareness.getLocalState(), lastActive: Date.now() })
    } catch (error) {
      console.error('The keepalive of a note failed', { noteId, viewId, error })
    }
  }

  function start(): void {
    stop()
    const startedAt = Date.now()
    timer = setInterval(() => tick(Date.now() - startedAt), intervalMs)
  }

  return { start, stop }
}
