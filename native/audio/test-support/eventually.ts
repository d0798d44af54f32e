import { vi } from 'vitest'

/** Waits until a check passes, as long as programs may take on a busy machine. */
export function eventually<Result>(check: () => Result | Promise<Result>): Promise<Result> {
  return vi.waitFor(check, { timeout: 30_000, interval: 20 })
}
