/*
 * Feeds raw citation metadata through toCitationMap and a transform, then checks what a reader
 * sees in the summary and preparation popovers. The metadata is deliberately uneven, with wrong
 * types, odd numbers and unexpected kinds, because the conversion has to drop or soften these
 * before anything is rendered. Later cases render PrepContent itself with a stubbed desktopBridge
 * to see which links leave the app, and the last one checks the placement arithmetic without
 * rendering.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import type { Citation } from '#packages/openapi-client/operations/index.ts'
import { LiveRegion } from '#packages/ui/index.ts'
import { PrepContent } from '../note-page/prep-content.tsx'
import { toCitationMap, transformCitationToRefData, transformPreMeetingPrepCitation } from './citation-map.ts'
import { getPopoverPosition } from './popover-position.ts'
import { SummaryCitationPopover } from './summary-citation-popover.tsx'

/**
 * Ids are the positions in the argument list, so they are unique within one call only. The cast
 * lets a case hand over metadata that the Citation type would not allow.
 */
const records = (...all: object[]) => all.map((metadata, index) => ({ id: String(index), metadata }) as Citation)
/**
 * The inner text is what remains visible when the number is not accepted as a reference, so a case
 * can tell the two outcomes apart.
 */
const reference = (number: string) => `<span data-type="citation-ref" data-citation-number="${number}">own text</span>`

// Queries on screen search the whole document, so a popover left mounted would be found by the
// next case. Unstubbing keeps one case's desktopBridge from reaching another.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

// Both meeting_summary records carry number 2 and end up under one key, while the web_chat record
// with the same number adds nothing to a summary.
it('shows every sentence behind a number of a summary while the pointer is on it, also beside an odd one', async () => {
  const cite = (...source_text: unknown[]) => ({ type: 'meeting_summary', citation_number: 2, source_text })
  const map = toCitationMap(
    records(
      cite('no sentence', { speaker: 'Ann', text: 'We sign.', start_timestamp: 3_725_000 }),
      cite({ speaker: 'Ben', text: { not: 'text' }, start_timestamp: 'soon' }),
      { type: 'web_chat', citation_number: 2 }
    ),
    transformCitationToRefData
  )
  render(
    <SummaryCitationPopover citationNumber={2} citations={map.get(2)!}>
      [2]
    </SummaryCitationPopover>
  )
  await userEvent.hover(screen.getByText('[2]'))
  // 3,725,000 ms is 3,725 s, which reads 62:05 because minutes are not carried into hours. Ben's
  // text is an object and his start a word, so his sentence is empty and his time falls back to
  // 0:00, yet his name still shows. The bare string leaves no trace.
  expect(screen.getByRole('region').textContent).toBe('We sign.62:05Ann0:00Ben')
  await userEvent.unhover(screen.getByText('[2]'))
  expect(screen.queryByText('Source 2')).toBeNull()
})

it('has the sentences read out when a key opens them, and not under the pointer', async () => {
  const said = { type: 'meeting_summary', citation_number: 2, source_text: [{ speaker: 'Ann', text: 'We sign.', start_timestamp: 0 }] }
  const citations = toCitationMap(records(said), transformCitationToRefData).get(2)!
  // Hides the markup helper of the same name within this case. The live region is rendered beside
  // the popover because the announcement is looked for there.
  const reference = (isOpen: boolean) => (
    <>
      <LiveRegion />
      <SummaryCitationPopover citationNumber={2} citations={citations} isOpen={isOpen}>
        [2]
      </SummaryCitationPopover>
    </>
  )
  const { container, rerender } = render(reference(false))
  // A function, so that the region is read afresh at each check rather than once before the
  // change.
  const spoken = () => container.querySelector('[aria-live]')!.textContent
  await userEvent.hover(screen.getByText('[2]'))
  expect(spoken()).toBe('')
  // The pointer is still on the number here, so the announcement must come from isOpen turning
  // true and not from the popover becoming visible.
  rerender(reference(true))
  expect(spoken()).toContain('We sign.')
})

it.each([
  ['from the page', 'button', false],
  ['from the text around the number, which takes each Escape', 'article', false],
  ['from a question', 'textarea', true]
])('has Escape close the sources first, but for a question that is being written: %s', async (_, keyboard, isOpen) => {
  // The popover is opened by the pointer while the key goes to another element, so closing cannot
  // depend on the number having the focus.
  const said = { type: 'meeting_summary', citation_number: 2, source_text: [{ speaker: 'Ann', text: 'We sign.', start_timestamp: 0 }] }
  render(
    <>
      <button>Page</button>
      <textarea />
      <article contentEditable suppressContentEditableWarning>
        <SummaryCitationPopover citationNumber={2} citations={toCitationMap(records(said), transformCitationToRefData).get(2)!}>
          [2]
        </SummaryCitationPopover>
      </article>
    </>
  )
  // Stands for an editor that cancels every key. The popover has to close even though the event's
  // default is already prevented.
  document.querySelector('article')!.addEventListener('keydown', (event) => event.preventDefault())
  await userEvent.hover(screen.getByText('[2]'))
  // fireEvent returns false once a handler has called preventDefault. In the textarea row both
  // values are true: the sources stay open and the key is left to the question.
  const goesOn = fireEvent.keyDown(document.querySelector(keyboard)!, { key: 'Escape' })
  expect([screen.queryByText('Source 2') !== null, goesOn]).toEqual([isOpen, isOpen])
})

it('shows the meetings, mails and pages behind a preparation, and opens only the web', async () => {
  const openInBrowser = vi.fn(async () => {})
  vi.stubGlobal('desktopBridge', { openInBrowser })
  const citations = toCitationMap(
    records(
      { type: 'email_chat', citation_number: 1, sender: { email: 'ben@acme.test' }, source_text: 'See you' },
      { type: 'web_chat', citation_number: 1, url: 'file:///etc/passwd', page_title: 'Local', source_texts: ['A quote', 3] },
      { type: 'meeting_chat', citation_number: 1, meeting_id: 'a/b', meeting_title: 'Demo', source_text: [null, { text: 'Yes' }] },
      { type: 'web_chat', citation_number: 0 }
    ),
    transformPreMeetingPrepCitation
  )
  // Number 0 gets no entry, while the three records numbered 1 share a single one.
  expect([...citations.keys()]).toEqual([1])
  render(<PrepContent content={`Fact ${reference('1')}`} citations={citations} />)
  await userEvent.hover(screen.getByText('[1]'))
  // The sources follow in the order of the records. The 3 among the page's quotes and the null
  // among the meeting's sentences are left out without losing their neighbours.
  expect(screen.getByRole('region', { name: 'Citation 1 sources' }).textContent).toBe('EmailFrom: ben@acme.testSee youLocalA quoteDemoYes')
  // getByRole throws unless there is exactly one match, so this also proves that neither the mail
  // nor the page with a file: address offers a button.
  screen.getByRole('button').click()
  // The slash in the id a/b is encoded as %2F, so it stays one segment of the path.
  expect(openInBrowser).toHaveBeenCalledExactlyOnceWith('/meetings/a%2Fb?citation_turn_index=1&tab=transcripts')
})

it('lets nothing in a preparation run, or lead the window away', async () => {
  const openInBrowser = vi.fn(async () => {})
  vi.stubGlobal('desktopBridge', { openInBrowser })
  // Number 3 becomes [3] even though no citations are passed, whereas 2.5 is no whole number and
  // keeps its own text.
  const content = `[news](https://acme.test/) [mail](mailto:a@b.test) <b onclick="x()">bold</b><script>x()</script> ${reference('3')} ${reference('2.5')}`
  const { container } = render(<PrepContent content={content} />)
  expect(container.textContent).toBe('news mail bold [3] own text')
  expect(container.querySelector('a, script, [onclick]')).toBeNull()
  // Just one element has the link role, so the mailto text is not a link. The web link is no
  // anchor element either, which leaves openInBrowser as its way out.
  await userEvent.click(screen.getByRole('link'))
  expect(openInBrowser).toHaveBeenCalledExactlyOnceWith('https://acme.test/')
})

// At top 390 the trigger ends at 410, so both sides have 378 px (390 - 12 and 800 - 410 - 12) and
// onTie decides. A width of 384 keeps the middle between 204 and 796. In a window of 300 the width
// shrinks to 276 and both limits meet at 150; below has -2 px of room, so the popover goes above,
// capped at 384.
it.each([
  [{ top: 390, left: 0 }, 1000, 'above', { placement: 'above', top: 390, left: 204, maxHeight: 378 }],
  [{ top: 390, left: 990 }, 1000, 'below', { placement: 'below', top: 410, left: 796 }],
  [{ top: 770, left: 10 }, 300, 'below', { placement: 'above', width: 276, left: 150, maxHeight: 384 }]
] as const)('keeps the popover of a reference at %j inside a window of %i', (at, innerWidth, onTie, position) => {
  const trigger = { ...at, bottom: at.top + 20, width: 10 }
  expect(getPopoverPosition(trigger, { innerWidth, innerHeight: 800 }, { gap: 0, onTie })).toMatchObject(position)
})
