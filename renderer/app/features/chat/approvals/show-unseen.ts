const MAX_LINE_BREAKS = 3
const MAX_BLANKS = 12

/** All that leaves no trace on the screen, but for what joins the parts of an emoji, or shapes the letters of Persian or Hindi. */
const UNSEEN =
  /(?:(?!(?<=\p{Extended_Pictographic})\uFE0F|\uFE0F(?=\u20E3)|\u200D(?=\p{Extended_Pictographic})|(?<=[\u0620-\u0DFF])[\u200C\u200D])[\s\p{Default_Ignorable_Code_Point}\p{Cf}\p{Cc}\u2800])+/gu
const BLANK = /[^\S\uFEFF]/gu

/**
 * A text from outside as it can be trusted to look: characters that cannot be seen, or that turn the order of others round, are named in
 * place of their effect, and so are more blanks than anybody needs.
 */
export function showUnseen(text: string): string {
  return text.replace(UNSEEN, (run) => {
    const hidden = Array.from(run.replace(BLANK, '')).length
    const lineBreaks = run.split('\n').length - 1
    const blanks = Array.from(run).length - hidden - lineBreaks
    if (hidden === 0 && lineBreaks <= MAX_LINE_BREAKS && blanks <= MAX_BLANKS) return run
    const names = [
      hidden > 0 && `${hidden} hidden character${hidden > 1 ? 's' : ''}`,
      lineBreaks > MAX_LINE_BREAKS && `${lineBreaks - 1} empty lines`,
      blanks > MAX_BLANKS && `${blanks} blanks`
    ]
    const space = lineBreaks > 0 ? '\n' : ''
    return `${space}[${names.filter(Boolean).join(', ')}]${space}`
  })
}
