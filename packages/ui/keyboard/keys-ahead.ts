import { unseenField } from './unseen-field.ts'

/** Keeps what somebody types for a field that is not on the screen yet. */
export class KeysAhead {
  readonly #label: string
  #field: HTMLTextAreaElement | undefined

  constructor(label: string) {
    this.#label = label
  }

  /** Takes the keys from now on. */
  take(): void {
    this.#field ??= unseenField(this.#label)
    this.#field.focus({ preventScroll: true })
  }

  /** Gives an element the keyboard, and what was typed for it if it takes text. */
  handTo(target: HTMLElement): void {
    target.focus({ preventScroll: true })
    const typed = this.drop()
    if (!typed || !(target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement)) return
    // A number's box tells no script where its caret is. Its own setter would hide the change from the framework.
    if (target.selectionStart === null) Reflect.set(HTMLInputElement.prototype, 'value', target.value + typed, target)
    else target.setRangeText(typed, target.selectionStart, target.selectionEnd ?? target.selectionStart, 'end')
    target.dispatchEvent(new Event('input', { bubbles: true }))
  }

  /** Forgets what was typed, and answers with it. */
  drop(): string | undefined {
    const typed = this.#field?.value
    this.#field?.remove()
    this.#field = undefined
    return typed
  }
}
