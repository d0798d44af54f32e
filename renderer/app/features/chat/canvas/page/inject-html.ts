/**
 * Puts markup into a page held as text, by finding the first matching tag with a pattern and
 * writing beside it. Where a head tag is missing, the page is wrapped in a new document whose head
 * holds the content; where the body tag is missing, the content goes in front.
 */
export function injectAtHeadStart(html: string, content: string): string {
  return insert(html, /<head(?:\s[^<>]*)?>/i, content, 'after') ?? wrap(html, content)
}

export function injectIntoHtmlHead(html: string, content: string): string {
  return insert(html, /<\/head\s*>/i, content, 'before') ?? wrap(html, content)
}

export function injectAtBodyStart(html: string, content: string): string {
  return insert(html, /<body(?:\s[^<>]*)?>/i, content, 'after') ?? content + html
}

function insert(html: string, tag: RegExp, content: string, side: 'before' | 'after'): string | undefined {
  if (!content) return html
  // The replacement is a function because a string would have sequences such as $& in the content
  // read as patterns. Undefined means that the tag is absent, which is what sends the callers to
  // their fallback.
  return tag.test(html) ? html.replace(tag, (found) => (side === 'after' ? found + content : content + found)) : undefined
}

function wrap(body: string, head: string): string {
  return `<html><head>${head}</head><body>${body}</body></html>`
}
