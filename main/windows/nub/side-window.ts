import type { FloatingWindow } from '#native/shell/floating-window.ts'
import type { Rectangle } from '#native/shell/geometry.ts'
import { createAuxiliaryWindow, loadAuxiliaryWindow } from '../auxiliary/auxiliary-window.ts'

interface SideWindowOwner {
  /** Where the window belongs now; nowhere while it is not to be seen. */
  bounds(): Rectangle | undefined
  onShown(): void
  /** Its page could not be loaded, or has crashed while it was wanted. */
  onFailure(error: unknown): void
}

/** A window beside the nub. It is made when it is first wanted, and from then on only hidden and shown. */
export class SideWindow {
  readonly #kind: 'live-transcript' | 'source-picker'
  readonly #owner: SideWindowOwner
  #window: FloatingWindow | undefined
  #isLoading = false

  constructor(kind: 'live-transcript' | 'source-picker', owner: SideWindowOwner) {
    this.#kind = kind
    this.#owner = owner
  }

  get window(): FloatingWindow | undefined {
    return this.#window
  }

  get isVisible(): boolean {
    return this.#window?.isVisible ?? false
  }

  show(): void {
    const bounds = this.#owner.bounds()
    if (!bounds || this.#isLoading) return
    if (!this.#window) return void this.#open(bounds)
    this.#window.setBounds(bounds)
    this.#window.showInactive()
    this.#owner.onShown()
  }

  reposition(): void {
    const bounds = this.isVisible && this.#owner.bounds()
    if (bounds) this.#window?.setBounds(bounds)
  }

  /** A page that is still loading goes on with that, so that it is there the next time. */
  hide(): void {
    this.#window?.hide()
  }

  destroy(): void {
    const window = this.#window
    this.#window = undefined
    this.#isLoading = false
    window?.destroy()
  }

  async #open(bounds: Rectangle): Promise<void> {
    const window = (this.#window = createAuxiliaryWindow(this.#kind, bounds))
    const fail = (error: unknown): void => {
      if (this.#window !== window) return
      this.destroy()
      this.#owner.onFailure(error)
    }
    this.#isLoading = true
    try {
      await loadAuxiliaryWindow(window, this.#kind)
      if (this.#window !== window) return
      window.once('closed', () => fail(new Error('Its page has ended.')))
      this.#isLoading = false
      this.show()
    } catch (error) {
      fail(error)
    }
  }
}
