/** Holds on to the first known value of a flag, so that nothing changes under the user's hands when the flag does. */
export class SessionBooleanFlagLatch {
  #latched: boolean | undefined

  /** Takes the flag's value now, undefined while it is unknown, and answers what holds. */
  evaluate(value: unknown): boolean {
    if (value !== undefined) this.#latched ??= value === true
    return this.#latched ?? false
  }
}
