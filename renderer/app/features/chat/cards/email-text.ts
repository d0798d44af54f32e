/**
 * Reduces an e-mail's HTML to readable text, with this table giving the characters for the few
 * entities it decodes.
 */
const ENTITIES: Record<string, string> = { nbsp: ' ', amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" }

/** An e-mail's HTML as text, with its lines. */
export function renderBodyAsPlainText(html: string): string {
  // Closing block tags become line breaks before the other tags are dropped, or the lines would
  // run together. Entities are decoded after that, so an escaped "&lt;b&gt;" survives as the
  // visible text "<b>". Three or more line breaks in a row shrink to two.
  return html
    .replace(/<\/(?:p|div|h[1-6]|li)>|<br\s*\/?>/gi, '\n')
    .replace(/<[^<>]*>/g, '')
    .replace(/&(nbsp|amp|lt|gt|quot|#39);/g, (_, name: string) => ENTITIES[name]!)
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
