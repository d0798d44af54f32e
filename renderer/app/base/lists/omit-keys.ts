/** A copy of a table without these entries, or the table itself when there are none to leave out. */
export function omitKeys<Value>(table: Record<string, Value>, keys: readonly string[]): Record<string, Value> {
  if (!keys.some((key) => key in table)) return table
  return Object.fromEntries(Object.entries(table).filter(([key]) => !keys.includes(key)))
}
