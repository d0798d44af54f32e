import { isCount } from '../value-checks.ts'

export const NS_PER_SECOND = 1_000_000_000n

/** The clock on which picture and sound are put together, in digits: a double would not hold them. It holds for one run of the app. */
export function monotonicNs(): string {
  return process.hrtime.bigint().toString()
}

/** A time of that clock as a journal or a manifest has it. */
export function clockNs(value: unknown): bigint | undefined {
  if (typeof value === 'bigint') return value >= 0n ? value : undefined
  return isCount(value) || (typeof value === 'string' && /^\d+$/.test(value)) ? BigInt(value) : undefined
}

export function secondsBetween(from: bigint, to: bigint): number {
  return Number(to - from) / Number(NS_PER_SECOND)
}
