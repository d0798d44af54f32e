import { InputRule } from '@tiptap/core'

/** Up to the caret: a backtick that will close only later, or an address. The signs that close marked words are no part of it. */
const OPEN_CODE = /(?:^|[\s(])`[^`]+$|:\/\/[^\s"']*(?<!\*|~~|==)$/

/** The given rules, kept away from code and addresses, which stay as they are typed. */
export const outsideCode = (rules: InputRule[] = []): InputRule[] =>
  rules.map(
    ({ find, handler, undoable }) =>
      new InputRule({ find, undoable, handler: (props) => (OPEN_CODE.test(props.match.input ?? '') ? null : handler(props)) })
  )
