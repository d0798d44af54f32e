/** Whether a location lies at a link's target or below it. */
export function isPathActive(path: string, target: string): boolean {
  return path === target || path.startsWith(`${target}/`)
}
