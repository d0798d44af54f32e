import type { LiveLine } from './merge-transcript-entries.ts'

/**
 * Live lines in the order in which they were begun. They come in the order in which they were finished, and shown like that, two
 * people's lines would change places as each one ends. Times compare only within a stream: a resumed recording counts from 0.
 */
export function inSpokenOrder(lines: readonly LiveLine[]): LiveLine[] {
  const ordered: LiveLine[] = []
  for (const line of lines) {
    let place = ordered.length
    while (place > 0 && beganAfter(ordered[place - 1]!, line)) place--
    if (place === ordered.length) ordered.push(line)
    else ordered.splice(place, 0, line)
  }
  return ordered
}

function beganAfter(one: LiveLine, other: LiveLine): boolean {
  return one.timestampMs > other.timestampMs && !!one.window && one.window.streamId === other.window?.streamId
}
