import { mergeAttributes, Node, type NodeConfig } from '@tiptap/core'

// Formulas are stored in the form of the framework's mathematics nodes. Those load the typesetter with them, and few notes need it.
const formula = (tag: string, dataType: string): Partial<NodeConfig> => ({
  atom: true,
  addAttributes: () => ({
    latex: { default: '', parseHTML: (element) => element.getAttribute('data-latex'), renderHTML: ({ latex }) => ({ 'data-latex': latex }) }
  }),
  parseHTML: () => [{ tag: `${tag}[data-type="${dataType}"]` }],
  renderHTML: ({ HTMLAttributes }) => [tag, mergeAttributes(HTMLAttributes, { 'data-type': dataType })],
  renderText: ({ node }) => node.attrs.latex
})

/** A formula within a line. */
export const inlineMath = Node.create({
  ...formula('span', 'inline-math'),
  name: 'inlineMath',
  group: 'inline',
  inline: true,
  renderMarkdown: (node) => `$${node.attrs?.latex ?? ''}$`
})

/** A formula on a line of its own. */
export const blockMath = Node.create({
  ...formula('div', 'block-math'),
  name: 'blockMath',
  group: 'block',
  renderMarkdown: (node) => `$$\n${node.attrs?.latex ?? ''}\n$$`
})
