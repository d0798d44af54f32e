const LINE = 'p, h1, h2, h3, h4, h5, h6'

/** The words and pictures of a pasted page, one after the other. */
const partsOf = (page: Node) =>
  document.createTreeWalker(page, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    node.nodeName === 'IMG' || (node instanceof Text && node.data.trim()) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP
  )

/** Has a pasted picture part the line that it stands in, as pictures do in a note. An item of a list still begins with a line. */
export function standBetweenLines(picture: HTMLImageElement): void {
  const parts = partsOf(picture.ownerDocument.body)
  parts.currentNode = picture
  const previous = parts.previousNode()
  parts.currentNode = picture
  const next = parts.nextNode()
  const line = picture.closest(LINE)
  if (line && !line.contains(previous)) {
    line.before(picture)
    if (!line.contains(next)) line.remove()
  }
  const item = picture.closest('li')
  if (item && !item.contains(previous)) item.prepend(document.createElement('p'))
  if (next instanceof Text) next.data = next.data.trimStart()
}

/** Ends a pasted page with a line to go on in where it ends with a picture. What is typed next would take the picture's place. */
export function goOnBelowPicture(page: HTMLElement): void {
  const last = partsOf(page).lastChild()
  if (!(last instanceof HTMLImageElement)) return
  // A note's own picture says that no line around it is open.
  last.removeAttribute('data-pm-slice')
  const line = last.closest(LINE) ?? last
  line.after(document.createElement('p'))
}
