import { EventEmitter } from 'node:events'

export type ThemeSource = 'system' | 'light' | 'dark'

/** Light or dark: what the user chose for the app, else what the system says. */
export class Theme extends EventEmitter<{ updated: [] }> {
  /** Whether the user has asked the system to leave out animations. */
  prefersReducedMotion = false
  #source: ThemeSource = 'system'
  #isSystemDark = false

  get source(): ThemeSource {
    return this.#source
  }

  set source(source: ThemeSource) {
    if (source === this.#source) return
    this.#source = source
    this.emit('updated')
  }

  get isDark(): boolean {
    return this.#source === 'system' ? this.#isSystemDark : this.#source === 'dark'
  }

  /** A page sees the system's theme as long as no other was chosen. */
  noteSystemTheme(isDark: boolean): void {
    if (this.#source !== 'system' || isDark === this.#isSystemDark) return
    this.#isSystemDark = isDark
    this.emit('updated')
  }
}

/** Every open page listens to it. */
export const theme = new Theme().setMaxListeners(0)
