import type { ExtraProps } from 'react-markdown'

type Element = NonNullable<ExtraProps['node']>
type Node = Element['children'][number]

/** An honest answer has a few. Of those left open, many are opened anew in every paragraph that follows. */
const MAX_RAW_TAGS = 100
const MAX_TAGS_BY_ELEMENTS = 50_000

/** Opening tags, except of elements that hold nothing. */
const OPENING_TAG = /<(?!(?:br|hr|img|wbr)\b)[a-z]/gi

/** Shows the HTML in a text as it is written where building it would hold the window up. Only the `own` elements are then built. */
export function limitRawTags({ own = [] }: { own?: string[] | undefined }) {
  const ownTag = new RegExp(`(</?(?:${own.join('|') || '(?!)'})>)`)
  /** Every other piece is one of the own tags. */
  const split = (html: string) => html.split(ownTag)

  return (tree: Pick<Element, 'children'>): void => {
    let tags = 0
    let elements = 0
    const count = (node: Node): void => {
      if (node.type === 'raw')
        for (const [at, html] of split(node.value).entries()) tags += at % 2 ? 0 : (html.match(OPENING_TAG)?.length ?? 0)
      if (node.type !== 'element') return
      elements++
      node.children.forEach(count)
    }
    tree.children.forEach(count)
    if (tags <= MAX_RAW_TAGS && tags * elements <= MAX_TAGS_BY_ELEMENTS) return

    const asWritten = (node: Node): Node[] => {
      if (node.type === 'element') node.children = node.children.flatMap(asWritten)
      return node.type === 'raw' ? split(node.value).map((value, at) => ({ type: at % 2 ? 'raw' : 'text', value })) : [node]
    }
    tree.children = tree.children.flatMap(asWritten)
  }
}
