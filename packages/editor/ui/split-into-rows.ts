/** Cuts a list into rows of the given length. The last holds what remains. */
export function splitIntoRows<Item>(items: readonly Item[], rowLength: number): Item[][] {
  return Array.from({ length: Math.ceil(items.length / rowLength) }, (_, row) => items.slice(row * rowLength, (row + 1) * rowLength))
}
