/** The Markdown of a block that Markdown cannot hold: a quoted line that says what is missing. */
export const omittedFromMarkdown = (blockName: string) => () => `\n> [${blockName} omitted from Markdown export]\n\n`
