const BRANCH_BLOCK_TAGS = 'p, div, h1, h2, h3, h4, h5, h6, ul, ol, li, blockquote, table, tr, td, th, thead, tbody'

const lineBreak = () => document.createElement('br')
const copyOf = (node: Node) => node.cloneNode(true)
const asLines = (lines: Node[][]) => lines.flatMap((line, index) => (index > 0 ? [lineBreak(), ...line] : line))

function flattenBlockElement(node: Node): Node[] {
  if (!(node instanceof Element) || !node.matches(BRANCH_BLOCK_TAGS)) return [copyOf(node)]
  if (node.matches('ul, ol')) return asLines([...node.children].map(flattenBlockElement))
  if (node.matches('table')) return asLines([...node.querySelectorAll('td, th')].map((cell) => [...cell.childNodes].map(copyOf)))
  return [...node.childNodes].flatMap(flattenBlockElement)
}

/** An inline branch that was written with blocks in it, as one run of text with a line break for each of them. */
export function flattenBranchElement(branch: HTMLElement): HTMLElement {
  const span = document.createElement('span')
  const children = [...branch.childNodes].filter((child) => child instanceof Element || (child instanceof Text && child.data.trim()))
  span.append(...asLines(children.map(flattenBlockElement)))
  return span
}
