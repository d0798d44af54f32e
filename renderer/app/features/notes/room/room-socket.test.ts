/*
 * Checks on fake timers that a socket with a dead network still reports exactly one close.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

/** Its network is gone: it neither connects nor says goodbye. */
class DeadSocket extends EventTarget {
  /**
   * Without this constant the socket's check for a connection still under way would never match.
   */
  static readonly CONNECTING = 0
  readyState = 0

  close(): void {
    this.readyState = 2
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', DeadSocket)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('ends soon, and once, though the other side says nothing', async () => {
  // Imported only after the stub, since the class extends whatever WebSocket is global when its
  // module loads.
  const { RoomSocket } = await import('./room-socket.ts')
  const socket = new RoomSocket('ws://room.test')
  const onClose = vi.fn()
  socket.addEventListener('close', onClose)
  // The attempt is given up at 10 s and the close is announced 1 s later, so 9 s is too early and
  // 11 s enough.
  await vi.advanceTimersByTimeAsync(9000)
  expect(onClose).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(2000)
  expect(onClose).toHaveBeenCalledOnce()

  socket.dispatchEvent(new CloseEvent('close'))
  expect(onClose).toHaveBeenCalledOnce()
})
