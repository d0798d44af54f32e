import {
  Extension,
  InputRule,
  markInputRule,
  markPasteRule,
  nodeInputRule,
  wrappingInputRule,
  type AnyExtension,
  type Mark,
  type Node
} from '@tiptap/core'
import type { NodeType } from '@tiptap/pm/model'
import { Plugin, type Transaction } from '@tiptap/pm/state'
import { findWrapping } from '@tiptap/pm/transform'
import { outsideCode } from './outside-code.ts'

/** A sign opens before a word and closes behind one. So "20 * 12 * 9", "ls *.log*" and "SELECT *, a.*" keep theirs. */
function between(sign: string): string {
  const escaped = sign.replaceAll('*', '\\*')
  return `(?<=(?:^|\\s)\\(?)${escaped}(?![\\s.,:;)/])([^${sign[0]}]+)(?<![\\s(])${escaped}`
}

/** How marked words are written. */
const MARKED: Record<string, string> = {
  bold: between('**'),
  italic: between('*'),
  strike: between('~~'),
  highlight: between('=='),
  // Within a word it is somebody's apostrophe, as in "don`t".
  code: '(?<![\\p{L}\\p{N}`])`([^`]+)`(?!`)'
}

/** An underscore within a word is a letter of it, as in "_user_id". */
const UNDERSCORED = `${between('_')}(?![\\p{L}\\p{N}_])`

/** Makes a word in underscores italic as soon as something else follows it. */
export const underscoredWords = Extension.create({
  name: 'underscoredWords',
  // Before a list takes Enter for itself.
  priority: 1000,
  addInputRules() {
    const { editor } = this
    const rule = new InputRule({
      find: new RegExp(`${UNDERSCORED}[^]$`, 'u'),
      // Backspace is meant for what follows the word.
      undoable: false,
      handler({ state, range, match: [typed, words = ''] }) {
        const start = range.from + typed.indexOf('_')
        const end = start + words.length
        const mark = (tr: Transaction) =>
          tr
            .delete(end + 1, end + 2)
            .delete(start, start + 1)
            .addMark(start, end, state.schema.marks.italic!.create())
        if (!typed.endsWith('\n')) return void mark(state.tr)
        // Done at once, it would take the place of the new line.
        queueMicrotask(() => {
          const { doc, tr } = editor.state
          if (!editor.isDestroyed && doc.textBetween(start, end + 2) === `_${words}_`) editor.view.dispatch(mark(tr))
        })
        return null
      }
    })
    return outsideCode([rule])
  }
})

/** Marks pasted code before other rules take the signs within it. */
export const pastedCode = Extension.create({
  name: 'pastedCode',
  priority: 1000,
  addPasteRules() {
    return [markPasteRule({ find: new RegExp(MARKED.code!, 'gu'), type: this.editor.schema.marks.code! })]
  }
})

/**
 * Makes a quote only of words, since "> 50 users" are more than fifty. The first letter decides: whoever takes the quote back then can
 * go on with the word.
 */
const quotedWords = (quote: NodeType) =>
  new InputRule({
    find: /^(\s*> )(?:[^\s\p{L}\p{N}]*\p{L})?$/u,
    handler({ state: { tr }, range, match: [, sign = ''] }) {
      const $line = tr.delete(range.from, range.from + sign.length).doc.resolve(range.from)
      const line = $line.blockRange()
      const wrapping = line && findWrapping(line, quote)
      if (!wrapping || !/^[^\p{L}\p{N}]*\p{L}/u.test($line.parent.textContent)) return null
      // A sign at every line means the same quote, and no quote within it.
      if ($line.node(-1).type === quote) return
      tr.wrap(line, wrapping)
      if (tr.doc.resolve(line.start).nodeBefore?.type === quote) tr.join(line.start)
    }
  })

/** Makes text of the heading that the sign has begun: "# of seats" is the number of seats. */
const numberOf = new InputRule({
  find: /^of $/,
  handler({ state: { tr, schema }, range, match: [typed] }) {
    const { parent } = tr.doc.resolve(range.from)
    if (parent.attrs.level !== 1 || parent.textContent !== typed) return null
    tr.setBlockType(range.from, range.to, schema.nodes.paragraph!).insertText('# of ', range.from, range.to)
  }
})

/** Has only several lines that are numbered from one be pasted as a list: "J. Smith" is a name, "15. March" a day. */
const pastedNumbers = ({ props: { handlePaste } }: Plugin) =>
  new Plugin({
    props: {
      handlePaste(view, event, slice) {
        const isInCode = view.state.selection.$from.parent.type.spec.code
        const isList = !isInCode && /^\s*1[.)]\s[^\n]*\n\s*2[.)]\s/.test(event.clipboardData?.getData('text/plain') ?? '')
        return isList && handlePaste?.call(this, view, event, slice)
      }
    }
  })

/** The standard marks, bullets, quotes and rules, which take the signs of a text that means them, and no others. */
export function withMarkingSigns(extension: AnyExtension): AnyExtension {
  if (extension.name === 'starterKit')
    return (extension as Extension).extend({
      addExtensions() {
        return (this.parent?.() ?? []).map(withMarkingSigns)
      }
    })
  // A plus is no bullet, since it begins the pros in a list of pros and cons.
  if (extension.name === 'bulletList')
    return (extension as Node).extend({
      addInputRules() {
        return [wrappingInputRule({ find: /^\s*[-*]\s$/, type: this.type })]
      }
    })
  if (extension.name === 'orderedList')
    return (extension as Node).extend({
      addProseMirrorPlugins() {
        return (this.parent?.() ?? []).map(pastedNumbers)
      }
    })
  if (extension.name === 'heading')
    return (extension as Node).extend({
      addInputRules() {
        return [...(this.parent?.() ?? []), numberOf]
      }
    })
  if (extension.name === 'blockquote')
    return (extension as Node).extend({
      addInputRules() {
        return [quotedWords(this.type)]
      }
    })
  // Only alone in its line is it a rule: "--- Next steps ---" and "*** urgent ***" are words.
  if (extension.name === 'horizontalRule')
    return (extension as Node).extend({
      addInputRules() {
        return [nodeInputRule({ find: /^(?:-{3,}|\*{3,}|_{3,})\n$/, type: this.type })]
      }
    })
  const marked = MARKED[extension.name]
  if (!marked) return extension
  return (extension as Mark).extend({
    addInputRules() {
      return outsideCode([markInputRule({ find: new RegExp(`${marked}$`, 'u'), type: this.type })])
    },
    addPasteRules() {
      const written = extension.name === 'italic' ? [marked, UNDERSCORED] : [marked]
      return written.map((text) => markPasteRule({ find: new RegExp(text, 'gu'), type: this.type }))
    }
  })
}
