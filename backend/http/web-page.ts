/*
 * Wraps a title and some markup in a complete HTML document with its styles inline, so that no
 * second request is needed for them. The html tag escapes plain strings but leaves the results of
 * other html templates as they are, so the title can be plain text while the content has to come
 * from that tag.
 */
import { html } from 'hono/html'

/**
 * Hono's tag gives markup or a promise of it, depending on what is put in, so the type is taken
 * from the tag itself.
 */
export type Html = ReturnType<typeof html>

/** A small page for a person in a browser: a short notice or question, or a record to read. */
export function webPage(title: string, content: Html, { isRecord = false } = {}): Html {
  // A record gets the class that widens the column from 24rem to 42rem and turns off the grid.
  // Without it the class is empty, and links in the page look like buttons.
  return html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <title>${title}</title>
        <style>
          :root {
            color-scheme: light dark;
            font:
              16px/1.5 system-ui,
              sans-serif;
          }
          main {
            display: grid;
            gap: 0.75rem;
            max-width: 24rem;
            margin: 12vh auto;
            padding: 0 1rem;
          }
          label {
            padding: 0.6rem 0.8rem;
            border: 1px solid #8884;
            border-radius: 0.6rem;
            cursor: pointer;
          }
          label:has(:checked) {
            border-color: #4f46e5;
          }
          small {
            opacity: 0.7;
          }
          .record {
            display: block;
            max-width: 42rem;
            margin-block: 3rem;
          }
          li > p,
          td > p,
          th > p {
            margin: 0.25rem 0;
          }
          .task {
            list-style: none;
          }
          .task > p {
            display: inline;
          }
          table {
            border-collapse: collapse;
          }
          td,
          th {
            padding: 0 0.6rem;
            border: 1px solid #8884;
            text-align: start;
          }
          main:not(.record) a {
            padding: 0.7rem;
            border-radius: 0.6rem;
            background: #4f46e5;
            color: white;
            text-align: center;
            text-decoration: none;
          }
        </style>
      </head>
      <body>
        <main class="${isRecord ? 'record' : ''}">
          <h1>${title}</h1>
          ${content}
        </main>
      </body>
    </html>`
}
