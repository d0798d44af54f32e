/*
 * Holds the small pieces of HTML from which the record and meeting pages are put together. Texts
 * go through Hono's html template, which escapes strings but leaves nested html pieces as they
 * are. A note is first parsed from Markdown into a tree, and draw then turns that tree into tags
 * from the leaves up.
 */
import { html } from 'hono/html'
import { noteContentFromMarkdown, type NoteContent } from '#packages/editor/schema/index.ts'
import type { Html } from '../http/web-page.ts'

/** A list under its heading; nothing when it is empty. */
export function section(heading: string, items: (Html | string)[]): Html | string {
  if (items.length === 0) return ''
  return html`<h2>${heading}</h2>
    <ul>
      ${items.map((item) => html`<li>${item}</li>`)}
    </ul>`
}

/** The line under a title. */
export function facts(...texts: (string | null | undefined)[]): Html {
  // Null, undefined and empty texts are dropped before joining, so no separator is left over:
  // 'Contact', null and 'CFO' give 'Contact · CFO'.
  return html`<p><small>${texts.filter(Boolean).join(' · ')}</small></p>`
}

export function link(path: string, text: string): Html {
  return html`<a href="${path}">${text}</a>`
}

/** A document of a note under its heading, with its paragraphs, lists, tables and bold words. */
export function documentSection(heading: string, markdown: string | undefined): Html | string {
  // Markdown of nothing but white space counts as empty, so no heading stands alone.
  return markdown?.trim()
    ? html`<h2>${heading}</h2>
        ${draw(noteContentFromMarkdown(markdown))}`
    : ''
}

function draw({ type, text = '', marks = [], attrs = {}, content = [] }: NoteContent): Html {
  const inner = content.map(draw)
  // A line break inside a text becomes a br tag in front of each line but the first, since HTML
  // would show it as a space.
  const lines = text.split('\n').map((line, index) => (index > 0 ? html`<br />${line}` : line))
  switch (type) {
    case 'text':
      // Bold is the one mark that is drawn. Text with other marks keeps its words and loses the
      // styling.
      return marks.some((mark) => mark.type === 'bold') ? html`<strong>${lines}</strong>` : html`${lines}`
    case 'hardBreak':
      return html`<br />`
    case 'heading':
      return html`<h3>${inner}</h3>`
    case 'paragraph':
    case 'codeBlock':
      return html`<p>${inner}</p>`
    case 'bulletList':
    case 'taskList':
      return html`<ul>
        ${inner}
      </ul>`
    case 'orderedList':
      // Keeps the number at which a list begins, so one that starts with 3 is not counted from 1.
      return html`<ol start="${Number(attrs.start ?? 1)}">
        ${inner}
      </ol>`
    case 'listItem':
      return html`<li>${inner}</li>`
    case 'taskItem':
      return html`<li class="task"><input type="checkbox" disabled ${attrs.checked ? 'checked' : ''} aria-label="Done" /> ${inner}</li>`
    case 'table':
      return html`<table>
        ${inner}
      </table>`
    case 'tableRow':
      return html`<tr>
        ${inner}
      </tr>`
    case 'tableHeader':
      return html`<th>${inner}</th>`
    case 'tableCell':
      return html`<td>${inner}</td>`
    case undefined:
    // A type without a case of its own is drawn as its children alone, so the text inside it still
    // reaches the page.
    default:
      return html`${inner}`
  }
}
