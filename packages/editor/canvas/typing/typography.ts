import { textInputRule } from '@tiptap/core'
import { Typography } from '@tiptap/extension-typography'
import { outsideCode } from './outside-code.ts'

/** A quote opens behind these, and before a word that is about to be bold or italic. */
const OPENING = String.raw`(?:(?:^|[\s(])[*_~=]*|[{[<'"‘“/])`

/** Backspace deletes a quote like any letter. Behind the other signs it brings back what was typed. */
const quote = (find: RegExp, replace: string) => textInputRule({ find, replace, undoable: false })

/**
 * Typed quotes, dashes and arrows become the printed ones. What can mean something else stays as it is typed: the "(c)" of a list,
 * somebody's initials, "step 1/2", "0x80", "10^30", "--force", "<->", "!==".
 */
export const typography = Typography.extend({
  addInputRules() {
    return outsideCode([
      quote(new RegExp(`${OPENING}(")$`), '“'),
      quote(/"$/, '”'),
      quote(new RegExp(`${OPENING}(')$`), '‘'),
      quote(/'$/, '’'),
      // As in "Q4 '25".
      quote(/(?:^|[\s(])(‘)\d$/, '’'),
      textInputRule({ find: /(?:^|\s)(--) $/, replace: '—' }),
      textInputRule({ find: /(?<![<-])->$/, replace: '→' }),
      textInputRule({ find: /(<-) $/, replace: '←' }),
      textInputRule({ find: /(!=) $/, replace: '≠' }),
      ...(this.parent?.() ?? [])
    ])
  }
}).configure({
  openDoubleQuote: false,
  closeDoubleQuote: false,
  openSingleQuote: false,
  closeSingleQuote: false,
  emDash: false,
  leftArrow: false,
  rightArrow: false,
  notEqual: false,
  copyright: false,
  trademark: false,
  servicemark: false,
  registeredTrademark: false,
  oneHalf: false,
  oneQuarter: false,
  threeQuarters: false,
  multiplication: false,
  superscriptTwo: false,
  superscriptThree: false
})
