import { InputRule, type NodeViewRenderer } from '@tiptap/core'
import { blockMath, inlineMath } from '../../schema/nodes/math.ts'

/** A longer formula stays as it was written: it would hold the window up, and nobody needs one. */
const MAX_FORMULA_LENGTH = 5000
/** What gives a name to a piece of a formula, or calls one of the typesetter's own. By these, few letters can become millions. */
const NAMED_PIECE = /\\(?:(?:[egx]?def|let|futurelet|(?:re)?newcommand|providecommand)(?![a-z])|[a-z]*@)/i

/** Shows the formula as it was written until the typesetter has loaded. */
const formulaView: NodeViewRenderer = ({ node }) => {
  const latex = String(node.attrs.latex ?? '')
  const dom = document.createElement(node.isBlock ? 'div' : 'span')
  Object.assign(dom.dataset, { type: node.isBlock ? 'block-math' : 'inline-math', latex })
  dom.textContent = latex
  if (latex.length > MAX_FORMULA_LENGTH || NAMED_PIECE.test(latex)) return { dom }
  import('./typeset-formula.ts')
    .then(async ({ typesetFormula }) => {
      // Each formula gets a task of its own, so that a note may have many.
      await new Promise((resolve) => setTimeout(resolve))
      typesetFormula(latex, dom, node.isBlock)
    })
    .catch((error: unknown) => {
      // A formula that nests too deeply has left the element empty.
      dom.textContent = latex
      console.error('Failed to typeset a formula:', error)
    })
  return { dom }
}

/** Typing `$$x^2$$` makes a formula, and "$$ or $$$" does not. */
export const inlineMathWithView = inlineMath.extend({
  addNodeView: () => formulaView,
  addInputRules() {
    return [
      new InputRule({
        find: /(?<!\$)\$\$([^$\s](?:[^$\n]*[^$\s])?)\$\$$/,
        handler: ({ state, range, match: [, latex] }) => void state.tr.replaceWith(range.from, range.to, this.type.create({ latex }))
      })
    ]
  }
})

/** Typing `$$$x^2$$$` at the start of a line makes a formula on a line of its own. */
export const blockMathWithView = blockMath.extend({
  addNodeView: () => formulaView,
  addInputRules() {
    return [
      new InputRule({
        find: /^\$\$\$([^$\s](?:[^$]*[^$\s])?)\$\$\$$/,
        handler: ({ state: { tr }, range, match: [, latex] }) => {
          const $line = tr.doc.resolve(range.from)
          if (!$line.node(-1).canReplaceWith($line.index(-1), $line.index(-1), this.type)) return null
          // The line keeps the caret, below the formula. Were the formula selected, the next key would replace it.
          tr.delete(range.from, range.to).insert($line.before(), this.type.create({ latex }))
        }
      })
    ]
  }
})
