/** "1 message", "2 messages". */
export function plural(count: number, noun: string): string {
  // Zero takes the "s" too: "0 messages".
  return `${count} ${noun}${count === 1 ? '' : 's'}`
}
