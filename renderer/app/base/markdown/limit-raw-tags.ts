import type { ExtraProps } from 'react-markdown'

type Element = NonNullable<ExtraProps['node']>
type Node = Element['children'][number]

/** An honest answer has a few. Of those left open, many are opened anew in every paragraph that follows. */
const MAX_RAW_TAGS = 100
const MAX_TAGS_BY_NODES = 150_000

/** Opening tags, except of elements that hold nothing. */
const OPENING_TAG = /<(?!(?:br|hr|img|wbr)\b)[a-z]/gi

/** Shows the HTML in a text as it is written where building it would hold the window up. Only the `own` elements are then built. */
export function limitRawTags({ own = [] }: { own?: string[] | undefined }) {
  const isOwn = (html: string) => own.some((name) => html === `<${name}>` || html === `</${name}>`)

  return (tree: Pick<Element, 'children'>): void => {
    const nodes = tree.children.flatMap(withAllBelow)
    const foreign = nodes.filter((node) => node.type === 'raw' && !isOwn(node.value))
    const tags = foreign.flatMap((node) => ('value' in node && node.value.match(OPENING_TAG)) || []).length
    if (tags <= MAX_RAW_TAGS && tags * nodes.length <= MAX_TAGS_BY_NODES) return
    for (const node of foreign) node.type = 'text'
  }
}

function withAllBelow(node: Node): Node[] {
  return node.type === 'element' ? [node, ...node.children.flatMap(withAllBelow)] : [node]
}
