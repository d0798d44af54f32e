/** With both ends. */
export interface ByteRange {
  start: number
  end: number
}

/** What a Range header asks of a file of this size; nothing without a header. */
export function parseRange(value: string | null, size: number): ByteRange | 'multiple' | 'invalid' | undefined {
  if (value === null) return undefined
  if (value.includes(',')) return 'multiple'
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(value.trim()) ?? []
  const [first, second] = [Number(from), Number(to)]
  if (size === 0 || !Number.isSafeInteger(first) || !Number.isSafeInteger(second)) return 'invalid'
  if (from === '') return second > 0 ? { start: Math.max(0, size - second), end: size - 1 } : 'invalid'
  if (first >= size || (to !== '' && second < first)) return 'invalid'
  return { start: first, end: to === '' ? size - 1 : Math.min(second, size - 1) }
}
