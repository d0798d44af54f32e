/** What takes about a second to parse, of one kind alone. */
const LIMITS = {
  lines: 5000,
  /** Lists and quotes within one another, counted line by line. */
  nesting: 8000,
  cells: 10_000,
  /** Lines that make a heading of the text above them. */
  underlines: 1000,
  marks: 30_000,
  /** Addresses without any mark, which become links too. */
  bareLinks: 6000,
  /** In one block. Their cost grows with the square, so many blocks may each have a good deal fewer. */
  marksTogether: 2000,
  closingBracketsTogether: 2000,
  /** Letters in one block in which a bracket stays open: each word looks back for its end. */
  lettersInBracket: 40_000
}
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
  const shares = [
    markdown.split(LINE_END).length / LIMITS.lines,
    sum(markdown.match(NESTED_START) ?? [], depthOf) / LIMITS.nesting,
    sum(markdown.split(BLANK_LINE), cellsIn) / LIMITS.cells,
    countOf(UNDERLINE, markdown) / LIMITS.underlines,
    countOf(/[*_~[<`]/g, markdown) / LIMITS.marks,
    countOf(/www\.|:\/\/|@/g, markdown) / LIMITS.bareLinks,
    (together(/[*_~[<]/g) / LIMITS.marksTogether) ** 2,
    (together(/\]/g) / LIMITS.closingBracketsTogether) ** 2,
    (Math.hypot(...blocks.map(lettersInBracket)) / LIMITS.lettersInBracket) ** 2
  ]
  return sum(shares, (share) => share) > 1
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
