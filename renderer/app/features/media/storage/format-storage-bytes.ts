export const BYTES_PER_GB = 1e9
const BYTES_PER_MB = 1e6

/** A size in decimal units, as the system's file manager shows it. */
export function formatStorageBytes(bytes: number): string {
  if (bytes >= 10 * BYTES_PER_GB) return `${Math.round(bytes / BYTES_PER_GB)} GB`
  if (bytes >= BYTES_PER_GB) return `${(Math.round(bytes / (BYTES_PER_GB / 10)) / 10).toFixed(1)} GB`
  if (bytes >= BYTES_PER_MB) return `${Math.round(bytes / BYTES_PER_MB)} MB`
  return `${bytes === 0 ? 0 : Math.max(1, Math.round(bytes / 1000))} KB`
}
