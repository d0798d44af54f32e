/*
 * Supplies the note that the try-out page shows first, and the quotes behind its citations. Most
 * of the note is parsed from Markdown, and a closing paragraph is appended as ready-made nodes.
 */
import { noteContentFromMarkdown, type NoteContent } from '../schema/index.ts'

/**
 * The numbers in brackets are the keys of `SAMPLE_CITATIONS`, so the two have to change together.
 */
const MARKDOWN = `# Renewal call with Northwind

They want to **grow from 40 to 120 seats** before the summer, if onboarding can be done *in two weeks* [1]. The [security review](https://example.com/review) is ==the only open point== [2][3].

## What matters to them

- One invoice for all three regions
- Single sign-on, with \`SCIM\` for leavers
  - Their directory is being moved in May
- A named contact in support

> We would rather pay more than explain another outage to the board.

### Next steps

- [x] Send the recording to Priya
- [ ] Draft the order form

1. Legal reads the terms
2. Finance signs

| Plan | Seats | Per year |
| --- | --- | --- |
| Today | 40 | $19,200 |
| Proposed | 120 | $50,400 |

\`\`\`
curl https://api.example.com/v1/seats
\`\`\`

---`

/**
 * The formula follows from the table above: $19,200 for 40 seats is 480 each, and $50,400 for 120
 * is 420, a discount of 12.5 percent.
 */
const closing: NoteContent = {
  type: 'paragraph',
  content: [
    { type: 'text', text: 'The discount is ' },
    { type: 'inlineMath', attrs: { latex: '1 - \\frac{420}{480}' } },
    { type: 'text', text: ', which they liked ' },
    { type: 'emoji', attrs: { name: 'tada' } }
  ]
}

/** A note with something of every kind that people write. */
export const sampleNote = (): NoteContent => ({ type: 'doc', content: [...(noteContentFromMarkdown(MARKDOWN).content ?? []), closing] })

/** The sources of its citations. The third has none. */
export const SAMPLE_CITATIONS = new Map([
  [1, ['“We could start with everybody in June.”']],
  [2, ['“Once security has signed, we are ready.”']]
])
