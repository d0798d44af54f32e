/** The `style` of a chat between two people. */
export const ONE_TO_ONE_STYLE = 45

/** Messages counts nanoseconds from the start of 2001. They are too many for a number, so only SQL multiplies and divides. */
export const NANOSECONDS_PER_MS = 1_000_000

const EPOCH = Date.UTC(2001, 0, 1)

export function toMessagesMs(time: Date): number {
  return time.getTime() - EPOCH
}

export function fromMessagesMs(ms: number): Date {
  return new Date(EPOCH + ms)
}
