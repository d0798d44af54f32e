/** Keeps preferences the same on all of an account's devices. They stay on this one so far. */
export const preferenceSync = {
  pullNow(): Promise<void> {
    return Promise.resolve()
  },
  pullIfStale(): Promise<void> {
    return Promise.resolve()
  },
  resetForSession(): void {}
}
