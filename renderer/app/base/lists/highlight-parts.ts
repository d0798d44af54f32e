interface TextPart {
  text: string
  isMatch: boolean
}

/** The text in pieces that match a search, whatever their case, and pieces that don't. */
export function highlightParts(text: string, query: string): TextPart[] {
  const literal = query.trim().replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  if (!literal) return [{ text, isMatch: false }]
  const pieces = text.split(new RegExp(`(${literal})`, 'iu'))
  return pieces.map((piece, place) => ({ text: piece, isMatch: place % 2 === 1 })).filter((part) => part.text)
}
