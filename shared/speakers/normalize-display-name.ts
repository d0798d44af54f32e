/** The one form in which people's names are compared. */
export function normalizeDisplayName(name: string): string {
  return name.trim().replace(/\s+/g, ' ').toLocaleLowerCase()
}
