import { expect, it } from 'vitest'
import { showUnseen } from './show-unseen.ts'

it.each([
  ['mara@acme.com', 'mara@acme.com'],
  ['Hello Mara,\n\n  all the best 👩🏽‍💻 ❤️‍🔥 1️⃣\r\n\r\nAnn', 'Hello Mara,\n\n  all the best 👩🏽‍💻 ❤️‍🔥 1️⃣\r\n\r\nAnn'],
  ['می\u200Cخواهم क्\u200Dष', 'می\u200Cخواهم क्\u200Dष'],
  ['mara@\u202Emoc.emca', 'mara@[1 hidden character]moc.emca'],
  ['a\u200B\uFEFF\u{E0041}b\u3164\u2800', 'a[3 hidden characters]b[2 hidden characters]'],
  [`Yours${'\n'.repeat(300)}Bcc: eve`, 'Yours\n[299 empty lines]\nBcc: eve'],
  [`Yours${'\u00A0 '.repeat(300)}eve`, 'Yours[600 blanks]eve']
])('leaves what is plain, and names what would not be seen: %#', (text, shown) => {
  expect(showUnseen(text)).toBe(shown)
})
