import { EventEmitter } from 'node:events'
import { vi } from 'vitest'
import type { Page } from '#native/shell/page.ts'
import { pageChannels } from '#native/shell/page-channels.ts'

/** A window without a browser, floating or not, whose page a test plays. */
export class FakeWindow extends EventEmitter {
  readonly page = { send: vi.fn() }
  bounds = { x: 0, y: 0, width: 0, height: 0 }
  /** What was loaded last: the kind of page, or the id of its notice. */
  content: string | undefined
  isVisible = false
  isFocused = false
  isDestroyed = false
  getBounds = async () => this.bounds
  isUncovered = async () => false
  setBounds = (change: object) => (this.bounds = { ...this.bounds, ...change })
  showInactive = () => (this.isVisible = true)
  hide = () => (this.isVisible = false)
  setAlwaysOnTop(): void {}
  moveToTop(): void {}
  flash(): void {}

  destroy(): void {
    if (this.isDestroyed) return
    this.isDestroyed = true
    this.isVisible = false
    this.emit('closed')
  }

  /** Its page sends a message. */
  says(channel: string, ...values: unknown[]): void {
    pageChannels.post({ page: this.page as unknown as Page }, channel, values)
  }

  /** What its page was sent on a channel. */
  heard(channel: string): unknown[] {
    return this.page.send.mock.calls.filter(([name]) => name === channel).map(([, payload]) => payload as unknown)
  }
}
