/** How many words have to be changed, added or left out to turn what was read into what was said, and how many were said. */
export function wordErrors(read: string, spoken: string): { errors: number; words: number } {
  const said = wordsOf(spoken)
  let row = [0, ...said.map((_, index) => index + 1)]
  for (const [index, word] of wordsOf(read).entries()) {
    const next = [index + 1]
    for (const [column, other] of said.entries()) {
      next.push(Math.min(next[column]! + 1, row[column + 1]! + 1, row[column]! + (word === other ? 0 : 1)))
    }
    row = next
  }
  return { errors: row.at(-1)!, words: said.length }
}

function wordsOf(text: string): string[] {
  return text.toLowerCase().match(/[a-z']+/g) ?? []
}
