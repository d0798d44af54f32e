import { CodeBlock } from '@tiptap/extension-code-block'

/** The standard code block. Its language comes from anybody and becomes a class, so only a plain word does. */
export const codeBlock = CodeBlock.extend({
  renderHTML({ node, HTMLAttributes }) {
    const { language } = node.attrs
    const isWord = typeof language === 'string' && /^[\w+#.-]+$/.test(language)
    return ['pre', HTMLAttributes, ['code', { class: isWord ? this.options.languageClassPrefix + language : null }, 0]]
  }
})
