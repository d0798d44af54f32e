/** Up to 30 decimal digits, which is more than a number can hold. */
export type ViewVersion = string

export function parseViewVersion(value: unknown): bigint | null {
  return typeof value === 'string' && /^\d{1,30}$/.test(value) ? BigInt(value) : null
}

/** Any version is newer than none. */
export function isNewerViewVersion(candidate: bigint | null, current: bigint | null): boolean {
  return candidate !== null && (current === null || candidate > current)
}

export function maxViewVersion(a: bigint | null, b: bigint | null): bigint | null {
  return isNewerViewVersion(a, b) ? a : b
}
