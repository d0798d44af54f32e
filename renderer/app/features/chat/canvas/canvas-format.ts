/**
 * Decides how a document without a stated format is drawn: a closed html fence or telltale tags
 * make it a page, anything else is Markdown.
 */
const BLOCK_TAGS = ['div', 'section', 'style', 'script', 'nav', 'header', 'footer', 'main', 'article', 'aside']

export function resolveCanvasFormat(contentFormat: string | null | undefined, content: string): string {
  return contentFormat || (extractHtmlContent(content).isHtml ? 'HTML' : 'MARKDOWN')
}

/** The page in a text, which may stand in a fenced block among prose. */
export function extractHtmlContent(text: string): { isHtml: boolean; html: string } {
  const trimmed = text.trim()
  // A fence still open at the end matches with an empty closingFence, so the heuristics decide.
  const [, fenced = '', closingFence] = /```html\r?\n([\s\S]*?)(\r?\n```|$)/.exec(trimmed) ?? []
  if (closingFence) return { isHtml: true, html: fenced }
  return isHtmlByHeuristics(trimmed) ? { isHtml: true, html: trimmed } : { isHtml: false, html: text }
}

function isHtmlByHeuristics(text: string): boolean {
  if (/^<!doctype\s|^<html[\s>]|<(?:head|body)[\s>]/i.test(text)) return true
  // Counts different tags: three divs are one, so they stay Markdown.
  return BLOCK_TAGS.filter((tag) => new RegExp(`<${tag}[\\s>]`, 'i').test(text)).length >= 3
}
