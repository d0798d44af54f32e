const MAX_LENGTH = 100_000

const BLOCK_START = /\n(?:\r?\n|[-*] (?=\S))/
const BLANK_LINE = /(?:\r\n?|\n)[ \t]*(?:\r\n?|\n)/
const LINE_END = /\r\n?|\n/
const DEEP_NESTING = /^(?:[ \t]*(?:>|[-*+][ \t]|\d+[.)][ \t])){30}/m
const NESTED_START = /^[ \t]*(?:(?:>|[-*+]|\d+[.)])[ \t]*)+/gm
const UNDERLINE = /^[ \t>]*(?:=+|-+)[ \t]*$/gm
const WIDE_TABLE = /^(?:[^|\r\n]*\|){60}/m
const TABLE_RULE = /^(?=.*-)(?=.*\|)[ \t>|:*+\d.)-]+$/m

/** Whether parsing a text would hold the window up: some kilobytes of nothing but marks take most of a minute. */
export function isTooIntricate(markdown: string): boolean {
  if (markdown.length > MAX_LENGTH || DEEP_NESTING.test(markdown) || WIDE_TABLE.test(markdown)) return true
  const blocks = markdown.split(BLOCK_START)
  const together = (marks: RegExp) => Math.hypot(...blocks.map((block) => countOf(marks, block)))
  // Each of these takes about a second to parse. What is counted together costs by the square, so many blocks may each have fewer.
  return (
    markdown.split(LINE_END).length > 5000 ||
    sum(markdown.match(NESTED_START) ?? [], depthOf) > 8000 ||
    sum(markdown.split(BLANK_LINE), cellsIn) > 10_000 ||
    countOf(UNDERLINE, markdown) > 1000 ||
    countOf(/[*_~[<`]/g, markdown) > 30_000 ||
    // Addresses without any mark become links too.
    countOf(/www\.|:\/\/|@/g, markdown) > 6000 ||
    together(/[*_~[<]/g) > 2000 ||
    together(/\]/g) > 2000 ||
    // Each word looks back for the end of the bracket.
    Math.hypot(...blocks.map(lettersInBracket)) > 40_000
  )
}

const sum = <T>(items: readonly T[], valueOf: (item: T) => number) => items.reduce((total, item) => total + valueOf(item), 0)
const countOf = (pattern: RegExp, text: string) => text.match(pattern)?.length ?? 0
const lettersInBracket = (block: string) => (countOf(/\[/g, block) > countOf(/\]/g, block) ? block.length : 0)
const depthOf = (start: string) => countOf(/[>*+-]|\d+/g, start) + start.search(/[^ \t]/) / 2

/** Each row gets all the columns of its table, also where it has no text for them. */
function cellsIn(block: string): number {
  const rule = block.match(TABLE_RULE)?.[0]
  return rule ? (countOf(/\|/g, rule) + 1) * block.split(LINE_END).length : 0
}
