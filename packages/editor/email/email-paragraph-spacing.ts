/*
 * Adds line height and space below to the configured block types, as attributes that are read from
 * inline styles and written back as such. Two commands set them on the blocks that the selection
 * touches. The options decide what a block without a value gets and whether styles in incoming
 * HTML count.
 */
import { Extension, type Command } from '@tiptap/core'

export interface EmailParagraphSpacingOptions {
  types: string[]
  defaultLineHeight: string
  defaultSpaceAfter: string
  /** Gives every block the two defaults. Without it, nothing is written for a block whose spacing was never set. */
  renderDefaults: boolean
  parseSpacingStyles: boolean
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    emailParagraphSpacing: {
      setLineHeight: (lineHeight: string) => ReturnType
      setParagraphSpacing: (spaceAfter: string) => ReturnType
    }
  }
}

/** The spacing of blocks as inline styles, since a mail carries no style sheet. */
export const emailParagraphSpacing = Extension.create<EmailParagraphSpacingOptions>({
  name: 'emailParagraphSpacing',

  addOptions: () => ({
    types: ['paragraph', 'heading'],
    defaultLineHeight: '1.5',
    defaultSpaceAfter: '16px',
    renderDefaults: false,
    parseSpacingStyles: true
  }),

  addGlobalAttributes() {
    const { types, defaultLineHeight, defaultSpaceAfter, renderDefaults, parseSpacingStyles } = this.options
    return [
      {
        types,
        attributes: {
          lineHeight: {
            default: renderDefaults ? defaultLineHeight : null,
            // An absent style reads as an empty string, which becomes null here, and so does any
            // style when parsing is off. Tiptap then falls back to the default above.
            parseHTML: ({ style }) => (parseSpacingStyles && style.lineHeight) || null,
            renderHTML: ({ lineHeight }) => (lineHeight ? { style: `line-height: ${lineHeight}` } : {})
          },
          spaceAfter: {
            default: renderDefaults ? defaultSpaceAfter : null,
            parseHTML: ({ style }) => (parseSpacingStyles && style.marginBottom) || null,
            // Writes the whole margin, so that no top margin of the mail program adds to it:
            // "16px" gives "margin: 0px 0px 16px", from which the parser reads 16px back as the
            // bottom margin.
            renderHTML: ({ spaceAfter }) => (spaceAfter === null ? {} : { style: `margin: 0px 0px ${spaceAfter}` })
          }
        }
      }
    ]
  },

  addCommands() {
    const setter =
      (name: string) =>
      (value: string): Command =>
      ({ tr, dispatch }) => {
        let hasBlock = false
        // A bare caret still visits the blocks around it. Setting an attribute changes no sizes,
        // so the positions found here hold throughout the walk.
        tr.doc.nodesBetween(tr.selection.from, tr.selection.to, ({ type }, pos) => {
          if (!this.options.types.includes(type.name)) return
          hasBlock = true
          if (dispatch) tr.setNodeAttribute(pos, name, value)
        })
        // Without `dispatch`, as in `editor.can()`, nothing is changed and only this answer
        // counts.
        return hasBlock
      }

    return { setLineHeight: setter('lineHeight'), setParagraphSpacing: setter('spaceAfter') }
  }
})
