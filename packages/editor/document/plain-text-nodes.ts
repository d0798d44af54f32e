import type { Mark, Node, Schema } from '@tiptap/pm/model'

/** A text as inline nodes, with a hard break for each line break. Nothing in it is read as markup. */
export function plainTextNodes(text: string, schema: Schema, marks?: readonly Mark[]): Node[] {
  const lineBreak = schema.nodes.hardBreak?.create() ?? schema.text(' ', marks)
  return text.split(/\r?\n/).flatMap((line, index) => [...(index > 0 ? [lineBreak] : []), ...(line ? [schema.text(line, marks)] : [])])
}
