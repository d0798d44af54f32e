const LINE = 'p, h1, h2, h3, h4, h5, h6'
const WITHIN_LINE = 'a, b, em, font, i, picture, span, strong'

/** What stands before and behind a picture of a pasted page: words, the end of a line, or another picture. */
function neighboursOf(picture: HTMLImageElement): [Node | null, Node | null] {
  const parts = document.createTreeWalker(picture.ownerDocument.body, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    /^(IMG|BR)$/.test(node.nodeName) || (node instanceof Text && node.data.trim()) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP
  )
  parts.currentNode = picture
  const previous = parts.previousNode()
  parts.currentNode = picture
  return [previous, parts.nextNode()]
}

/** Whether no words share the line of a pasted picture. */
export function standsAlone(picture: HTMLImageElement): boolean {
  const blockOf = (node: Node) => node.parentElement!.closest(`:not(${WITHIN_LINE})`)
  return !neighboursOf(picture).some((part) => part instanceof Text && blockOf(part) === blockOf(picture))
}

/** Has a pasted picture part the line that it stands in, as pictures do in a note. An item of a list still begins with a line. */
export function standBetweenLines(picture: HTMLImageElement): void {
  for (const part of neighboursOf(picture)) if (part instanceof HTMLBRElement) part.remove()
  const [previous, next] = neighboursOf(picture)
  const line = picture.closest(LINE)
  if (line && !line.contains(previous)) {
    line.before(picture)
    if (!line.contains(next)) line.remove()
  }
  const item = picture.closest('li')
  if (item && !item.contains(previous)) item.prepend(document.createElement('p'))
  if (next instanceof Text && !next.parentElement!.closest('pre')) next.data = next.data.trimStart()
}
