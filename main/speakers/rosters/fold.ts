/** A text without case, accents and width variants, in which labels can be looked for. Names are never cut from it. */
export function fold(text: string): string {
  return text.normalize('NFKC').normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()
}

/** Where a folded needle begins in an unfolded text. Folding changes lengths, so every place is tried. */
export function foldedIndex(text: string, needle: string): number | undefined {
  for (let index = 0; index < text.length; index++) if (fold(text.slice(index)).startsWith(needle)) return index
  return undefined
}

/** How much of an unfolded text's beginning a folded needle stands for. */
export function foldedPrefixLength(text: string, needle: string): number | undefined {
  for (let length = 0; length <= text.length; length++) {
    const beginning = fold(text.slice(0, length))
    if (beginning === needle) return length
    if (beginning.length > needle.length) break
  }
  return undefined
}
