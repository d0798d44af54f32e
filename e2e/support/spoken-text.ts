/**
 * Whether a text is what somebody said. The speech recogniser of the development backend mistakes a word now and then, so one word
 * in four may be wrong or missing, or be too many.
 */
export function reads(text: string, spoken: string): boolean {
  const [read, said] = [wordsOf(text), wordsOf(spoken)]
  return distance(read, said) <= said.length / 4
}

function wordsOf(text: string): string[] {
  return text.toLowerCase().match(/[a-z']+/g) ?? []
}

/** How many words have to be changed, added or left out to turn one text into the other. */
function distance(from: string[], to: string[]): number {
  let row = [0, ...to.map((_, index) => index + 1)]
  for (const [index, word] of from.entries()) {
    const next = [index + 1]
    for (const [column, other] of to.entries()) {
      next.push(Math.min(next[column]! + 1, row[column + 1]! + 1, row[column]! + (word === other ? 0 : 1)))
    }
    row = next
  }
  return row.at(-1)!
}
