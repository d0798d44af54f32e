import type { KeyboardShortcutCommand } from '@tiptap/core'
import { CodeBlock } from '@tiptap/extension-code-block'

const INDENT = '    '

/** The library's own way moves only a part of the first line, and makes one text of what is selected beyond the code. */
const indentLines =
  (isBack: boolean): KeyboardShortcutCommand =>
  ({ editor }) =>
    editor.commands.command(({ tr, state }) => {
      const { $from, $to, empty } = state.selection
      const code = $from.parent
      if (!code.type.spec.code || !$from.sameParent($to)) return false
      if (empty && !isBack) return Boolean(tr.insertText(INDENT))
      const text = code.textContent
      const firstLine = text.slice(0, $from.parentOffset).lastIndexOf('\n') + 1
      for (const { index, 0: blanks } of [...text.matchAll(/^ {0,4}/gm)].reverse()) {
        if (index < firstLine || index > $to.parentOffset) continue
        const pos = $from.start() + index
        if (isBack) tr.delete(pos, pos + blanks.length)
        else tr.insert(pos, state.schema.text(INDENT))
      }
      return true
    })

/** The standard code block. Its language comes from anybody and becomes a class, so only a plain word does. */
export const codeBlock = CodeBlock.extend({
  addKeyboardShortcuts() {
    return { ...this.parent?.(), Tab: indentLines(false), 'Shift-Tab': indentLines(true) }
  },
  renderHTML({ node, HTMLAttributes }) {
    const { language } = node.attrs
    const isWord = typeof language === 'string' && /^[\w+#.-]+$/.test(language)
    return ['pre', HTMLAttributes, ['code', { class: isWord ? this.options.languageClassPrefix + language : null }, 0]]
  }
})
