/**
 * Sorts a copy and takes the middle value, of an even count the upper one: [4, 1, 3, 2] gives 3.
 * The list must not be empty.
 */
export function median(values: readonly number[]): number {
  return values.toSorted((one, other) => one - other)[values.length >> 1]!
}
