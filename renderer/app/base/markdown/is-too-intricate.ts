const MAX_LENGTH = 100_000
const MAX_LINES = 5000
/** In one block. Their cost grows with the square, so many blocks may each have a good deal fewer. */
const MAX_INLINE_MARKS = 2000

const BLOCK_START = /\n(?:\r?\n|[-*] (?=\S))/
const DEEP_NESTING = /^(?:[ \t]*(?:>|[-*+][ \t]|\d+[.)][ \t])){30}/m
const WIDE_TABLE = /^(?:[^|\n]*\|){60}/m

/** Whether parsing a text would hold the window up: some kilobytes of nothing but marks take most of a minute. */
export function isTooIntricate(markdown: string): boolean {
  if (markdown.length > MAX_LENGTH || markdown.split('\n').length > MAX_LINES) return true
  const cost = markdown.split(BLOCK_START).reduce((sum, block) => sum + block.replace(/[^*_~[<]+/g, '').length ** 2, 0)
  return cost > MAX_INLINE_MARKS ** 2 || DEEP_NESTING.test(markdown) || WIDE_TABLE.test(markdown)
}
