import { textInputRule } from '@tiptap/core'
import { Typography } from '@tiptap/extension-typography'
import { outsideCode } from './outside-code.ts'

/**
 * Typed quotes, dashes and arrows become the printed ones. What can mean something else stays as it is typed: the "(c)" of a list,
 * somebody's initials, "step 1/2", "0x80", "10^30", "--force".
 */
export const typography = Typography.extend({
  addInputRules() {
    return outsideCode([...(this.parent?.() ?? []), textInputRule({ find: /(?:^|\s)(--) $/, replace: '—' })])
  }
}).configure({
  emDash: false,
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
