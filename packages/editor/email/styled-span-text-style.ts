import { TextStyle } from '@tiptap/extension-text-style'
import type { TagParseRule } from '@tiptap/pm/model'

const setsTextStyle = ({ style }: HTMLElement) => Boolean(style.color || style.fontSize || style.fontFamily)

/** The text style, read only from elements that set a colour or a font. Pasted mails are full of spans that set neither. */
export const StyledSpanTextStyle = TextStyle.extend({
  parseHTML() {
    return ((this.parent?.() ?? []) as TagParseRule[]).map((rule) => ({
      ...rule,
      getAttrs: (element: HTMLElement | string) => typeof element !== 'string' && setsTextStyle(element) && (rule.getAttrs?.(element) ?? {})
    }))
  }
})
