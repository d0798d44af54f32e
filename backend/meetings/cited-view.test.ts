/*
 * Exercises how summaries and preparations are written into shared Yjs documents, with citations
 * that point back to the transcript. Each test starts from a fresh store with the seeded team and
 * one past meeting. The usual course is to write a view, edit its document as a person would,
 * write it again and read the outcome with open(). What must hold is that people's edits survive,
 * that no quote appears twice and that the numbers in the text agree with the stored citations.
 */
import { beforeEach, expect, it } from 'vitest'
import { applyUpdate, Doc, encodeStateAsUpdate, XmlElement, XmlText } from 'yjs'
import { NOTE_FRAGMENT, noteContentToText, readNoteContent, type NoteContent } from '#packages/editor/schema/index.ts'
import { rejectSuggestion } from '../crm/suggestions.ts'
import { sentencesIn } from '../language/sentences.ts'
import { openViewDocument } from '../notes/view-content.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import { Records } from '../storage/records.ts'
import { seedTeam } from '../team/seed-team.ts'
import { stableId } from '../team/stable-id.ts'
import { summarise } from '../summary/summarise.ts'
import { placeOf, point, writeCitedView } from './cited-view.ts'
import { addMeeting, noteOfMeeting } from './new-meeting.ts'
import { prepare } from './prepare-meeting.ts'
import { transcriptOf } from './transcript.ts'
import { typedViewOf } from './typed-notes.ts'
import { writeSummary } from './write-summary.ts'

let records: Records
let past: MeetingRecord
// The tests delete sentences and change meetings, so none may inherit the store of another.
beforeEach(async () => {
  records = await Records.open()
  seedTeam(records)
  past = records.of('meeting').find(({ title }) => title === 'Pellworth Bakeries: pricing')!
})

/**
 * Puts a node before its children, depth first, so citation references come out in reading order.
 * The comparisons with the citation numbers rely on that.
 */
const nodesOf = (node: NoteContent): NoteContent[] => [node, ...(node.content ?? []).flatMap(nodesOf)]

/** A document as an editor gets it from its room, and the citations that the backend lists for it. */
function open(meeting: MeetingRecord, name: string) {
  const noteId = noteOfMeeting(records, meeting.id)?.id
  // A meeting without a view of this name makes the test throw further down instead of comparing
  // nothing.
  const view = records.of('note_view').find(({ note_id, view_name }) => note_id === noteId && view_name === name)!
  // Reads the shared document, not the stored content of the view. Some tests call open() just for
  // this effect, so that the document is already open when a summary is written.
  const content = readNoteContent(openViewDocument(records, view.id).doc)
  const citations = records
    .of('citation')
    .all()
    .filter(({ for_object_id }) => for_object_id === view.id)
  return {
    nodes: nodesOf(content),
    text: noteContentToText(content),
    references: nodesOf(content).flatMap(({ type, attrs }) => (type === 'citationRef' ? [attrs?.citationNumber] : [])),
    citations: citations.map(({ metadata }) => metadata!)
  }
}

/**
 * The text of an XmlText includes its formatting tags, so words that a mark interrupts aren't
 * found. Callers take the first match.
 */
const textsWith = (doc: Doc, words: string) =>
  doc.getXmlFragment(NOTE_FRAGMENT).createTreeWalker((part) => part instanceof XmlText && String(part).includes(words)) as Iterable<XmlText>

function paragraph(words: string): XmlElement {
  const line = new XmlElement('paragraph')
  line.insert(0, [new XmlText(words)])
  return line
}

/**
 * Has the same account and invited contacts as the past meeting, so the start time is what sets
 * the two apart when a preparation looks for an earlier meeting.
 */
function meetingAt(starts_at: string): MeetingRecord {
  const { account_id_list, invitee_contact_id_list } = past
  return addMeeting(records, past.organizer_user_id!, { title: 'Next', starts_at, account_id_list, invitee_contact_id_list })
}

it('backs every reference of a past summary with a sentence of its transcript', () => {
  const { text, references, citations } = open(past, 'Summary')
  expect(references.length).toBeGreaterThan(3)
  // Equal lists mean that each citation is referenced once, in the order of the numbers.
  expect(citations.map(({ citation_number }) => citation_number)).toEqual(references)
  expect(text).toContain('Rob Tanner: We have 18,000 euros approved for this year.')
  const quoted = citations.find(({ source_text }) => JSON.stringify(source_text).includes('The quote says 27,500 euros'))
  // An array must match in length too, so the quote rests on exactly one line of the transcript.
  expect(quoted?.source_text).toMatchObject([{ speaker: 'Rob Tanner', line: 1 }])
  expect(open(past, 'Pre-Meeting Prep').text).toContain('Who you are meeting')
})

it('quotes a question with its answer, and cites exactly what it quotes', () => {
  const lines = ['Good morning.', 'What does the small plan cost?', 'Forty nine euros a month.', 'And who signs?', 'Um.', 'Helen does.']
  const transcript = lines.map((text, line) => ({
    id: `s/${line}`,
    speaker: null,
    text,
    startMs: line * 1000,
    endMs: undefined,
    recordingId: 's',
    isBuyer: [1, 4, 5].includes(line)
  }))
  const { questions, keyPoints } = summarise(sentencesIn(transcript))
  const quoted = [...questions, ...keyPoints].map((said) => [point(said), placeOf(said, transcript).map(({ line }) => line)])
  expect(quoted).toEqual([
    ['**The other side:** What does the small plan cost? – **The other side:** Forty nine euros a month.', [1, 2]],
    ['**The other side:** And who signs? – **The other side:** Helen does.', [3, 5]]
  ])
})

it('replaces a summary that is open, and takes nothing that was said for markup', () => {
  // Opens the document first, so that the summary below has to replace content in a live one.
  open(past, 'Summary')
  const sentences = records.of('transcript_sentence')
  const [first, ...others] = transcriptOf(records, past.id)
  for (const { id } of others) sentences.delete(id)
  sentences.change(first!.id, { text: 'Offer [7] is *not* <b>final</b> at [this](https://a.test) price.' })
  writeSummary(records, past)

  const { text, references, citations, nodes } = open(past, 'Summary')
  // A number in square brackets is how written text marks a citation, so a spoken [7] has to
  // become (7), or it would point to a seventh source. The other signs stay as they were said.
  expect(text).toContain('Offer (7) is *not* <b>final</b> at [this](')
  expect(text).not.toContain('training')
  // The typed notes are a source of their own and remain quoted although nearly all of the
  // transcript is gone.
  expect(text).toMatch(/From the notes[^]*18k approved/)
  expect(references).toHaveLength(citations.length)
  expect(nodes.flatMap(({ marks = [] }) => marks.map(({ type }) => type))).not.toContain('italic')
})

it('quotes each line of the notes as it stands there: long ones in one piece, and with a dash or a number before it', () => {
  // The phrase has 39 characters with its last space, so 400 of them make 15,599 after trimming.
  // The other lines begin like list items, or hold a point that could pass for the end of a
  // sentence.
  const pasted = 'They want 25 seats by March - or none. '.repeat(400).trim()
  const lines = [pasted, '- 5 percent', '+ 2 seats', '1. Ida signs', '3.5 million']
  const call = addMeeting(records, stableId('mara'), { title: 'A call' })
  openViewDocument(records, typedViewOf(records, call.id)!.id).doc.getXmlFragment(NOTE_FRAGMENT).push(lines.map(paragraph))
  writeSummary(records, call)
  // The call has no transcript, so the summary consists of the notes alone. The pattern swallows
  // blank lines between the paragraphs.
  expect(open(call, 'Summary').text.split(/\s*\n/)).toEqual(['From the notes', ...lines])
})

it('leaves a line that somebody has changed its source, also when nothing else quotes that any more', () => {
  open(past, 'Summary')
  const view = records.of('note_view').find(({ content }) => content!.includes('18,000 euros approved'))!
  const { doc } = openViewDocument(records, view.id)
  const [quote] = textsWith(doc, '18,000 euros approved')
  // The added words make the line somebody's own and serve to find it again below.
  quote!.insert(quote!.length, ' Call 555-0134. ')
  const { id } = records.of('transcript_sentence').find(({ meeting_id, text }) => meeting_id === past.id && text.includes('18,000'))!
  // With its source gone the new summary can't quote this sentence afresh, so the one match
  // expected below is the edited line.
  records.of('transcript_sentence').delete(id)
  writeSummary(records, past)

  const { text, references, citations, nodes } = open(past, 'Summary')
  expect(text.match(/18,000 euros approved/g)).toHaveLength(1)
  expect(citations.map(({ citation_number }) => citation_number)).toEqual(references)
  const line = nodes.find(({ type, content }) => type === 'paragraph' && JSON.stringify(content).includes('555-0134'))!
  const number = line.content!.find(({ type }) => type === 'citationRef')!.attrs!.citationNumber as number
  // Citation numbers start at 1 and list positions at 0.
  expect(JSON.stringify(citations[number - 1])).toContain('18,000')
})

it('takes in what somebody has typed into a line without a connection while the next call was summed up', () => {
  const sentences = records.of('transcript_sentence')
  const [first, second, ...others] = transcriptOf(records, past.id)
  for (const { id } of others) sentences.delete(id)
  // Leaves one sentence worth quoting beside a greeting. The greeting later turns into a second
  // quote, so the summary changes around the line that is being edited elsewhere.
  sentences.change(first!.id, { text: 'We plan the shifts on paper every week.' })
  sentences.change(second!.id, { text: 'Hello.' })
  writeSummary(records, past)
  const { id } = records.of('note_view').find(({ content }) => content!.includes('on paper'))!
  const { doc } = openViewDocument(records, id)
  // A second document with the same state plays the editor that has lost its connection. Its
  // change is merged after the next summary, which works only if that summary keeps the very same
  // text object: Yjs discards what is inserted into a deleted one.
  const away = new Doc()
  applyUpdate(away, encodeStateAsUpdate(doc))
  const [quote] = textsWith(away, 'on paper')
  quote!.insert(quote!.length, ' Call 555-0134. ')

  sentences.change(second!.id, { text: 'Our budget is ten thousand euros.' })
  writeSummary(records, past)
  applyUpdate(doc, encodeStateAsUpdate(away))
  // The dot doesn't cross a line break, so the typed words must still stand in the line of their
  // quote; [^]* may span lines.
  expect(open(past, 'Summary').text).toMatch(/ten thousand euros[^]*on paper every week.*555-0134/)
})

it('prepares from the last meeting with the customer, and cites it', () => {
  const next = meetingAt(new Date().toISOString())
  prepare(records, next)
  const { references, citations } = open(next, 'Pre-Meeting Prep')
  expect(citations[0]).toMatchObject({ type: 'meeting_chat', meeting_id: past.id, citation_number: 1 })
  expect(references).toHaveLength(citations.length)
  // The preparation is also stored as markup under the id of the meeting, with the same citation
  // numbers.
  expect(records.of('pre_meeting_prep').get(next.id)?.content).toContain('<span data-type="citation-ref" data-citation-number="1">')
})

// The order counts: the first preparation is written while the past meeting is still open to all,
// so its later date alone must exclude it. The second takes place after that meeting, so there its
// privacy must.
it('quotes neither a later meeting nor a private one', () => {
  const before = meetingAt('2020-01-01T10:00:00Z')
  prepare(records, before)
  records.of('meeting').change(past.id, { is_private: true })
  const after = meetingAt(new Date().toISOString())
  prepare(records, after)
  for (const meeting of [before, after]) expect(open(meeting, 'Pre-Meeting Prep').text).not.toContain('Last time')
})

it('links a call that nobody planned to the customer in its title, until somebody unlinks it', () => {
  const { id } = addMeeting(records, past.organizer_user_id!, { title: 'Quick call with Oakrow', has_transcript: true })
  const linked = () => records.of('meeting').get(id)!.account_id_list
  // Shadows the imported summarise within this test. It reads the meeting anew on each call, so
  // that the summary sees the current list of accounts.
  const summarise = () => writeSummary(records, records.of('meeting').get(id)!)
  summarise()
  expect(linked()).toEqual([stableId('oakrow')])
  records.of('meeting').change(id, { account_id_list: [] })
  // Unlinking empties the list and also records the rejection. The title still names the customer,
  // and the next summary must leave the list empty all the same.
  rejectSuggestion(records, id, stableId('oakrow'))
  summarise()
  expect(linked()).toEqual([])
})

// Each edit gets the paragraphs of the first two quotes, and the second list item is deleted
// afterwards. Content is cloned because a Yjs type that already belongs to a document can't be
// inserted again, and the cloning must come before the deletion.
it.each<[string, (one: XmlElement, two: XmlElement) => void]>([
  ['that were joined', (one, two) => one.push(two.toArray().map((part) => (part as XmlText).clone()))],
  [
    'of which one was changed, cut and pasted elsewhere',
    (_, two) => {
      const pasted = two.clone() as XmlElement
      pasted.setAttribute('id', 'pasted')
      two.doc!.getXmlFragment(NOTE_FRAGMENT).push([pasted])
      ;(pasted.get(0) as XmlText).insert(0, 'MINE ')
    }
  ]
])('quotes nothing once more when a summary with quotes %s is written anew', (_, edit) => {
  writeSummary(records, past)
  const { citations, references } = open(past, 'Summary')
  const noteId = noteOfMeeting(records, past.id)?.id
  const view = records.of('note_view').find(({ note_id, view_name }) => note_id === noteId && view_name === 'Summary')!
  const { doc } = openViewDocument(records, view.id)
  const [list] = doc.getXmlFragment(NOTE_FRAGMENT).querySelectorAll('bulletList') as XmlElement[]
  const [one, two] = list!.toArray().map((item) => (item as XmlElement).get(0) as XmlElement)
  // One transaction, so that observers of the document don't meet a state in between, with the
  // quote in both places.
  doc.transact(() => {
    edit(one!, two!)
    list!.delete(1)
  })
  const edited = open(past, 'Summary').text
  writeSummary(records, past)
  const again = open(past, 'Summary')
  // A second writing must change nothing: the moved or joined quotes count as present, so their
  // text isn't added again.
  expect([again.text, again.references]).toEqual([edited, references])
  // Sorted, since a quote pasted at the end may take another place among the citations; what is
  // cited must stay the same.
  const quotes = (all: typeof citations) => all.map(({ source_text }) => JSON.stringify(source_text)).toSorted()
  expect(quotes(again.citations)).toEqual(quotes(citations))
})

// Both sentences share one transcript record. The budget line is changed and the ledger line
// removed, so the ledger can only return if the summary tells sentences apart within a record
// instead of treating the record as already quoted.
it('quotes a sentence although somebody has changed another one of the same turn', () => {
  const call = addMeeting(records, past.organizer_user_id!, { title: 'A call' })
  const text = 'Our budget is 20,000 euros. The export to the ledger fails every Friday.'
  const said = { text, speaker: 'Rob', speaker_user_id: null, start_timestamp: new Date().toISOString() }
  records.of('transcript_sentence').put({ id: 'said', meeting_id: call.id, ...said })
  writeSummary(records, call)
  const view = records
    .of('note_view')
    .find(({ note_id, view_name }) => note_id === noteOfMeeting(records, call.id)!.id && view_name === 'Summary')!
  const { doc } = openViewDocument(records, view.id)
  const [budget] = textsWith(doc, 'budget')
  const [ledger] = textsWith(doc, 'ledger')
  budget!.insert(0, 'MINE ')
  // The text lies in a paragraph and that in a list item. The whole item goes, so no empty bullet
  // is left behind.
  const item = ledger!.parent!.parent as XmlElement
  ;(item.parent as XmlElement).delete((item.parent as XmlElement).toArray().indexOf(item))
  writeSummary(records, call)
  expect(open(call, 'Summary').text).toMatch(/MINE[^]*ledger|ledger[^]*MINE/)
})

it('still moves a quote to another heading when somebody’s own line cites it, too', () => {
  const note_id = noteOfMeeting(records, past.id)!.id
  const view = { note_id, view_name: 'Cited' }
  const sources = [{ source_id: past.id, quoted_ids: 'said', metadata: {} }]
  // The [1] in the text refers to the first entry of the sources.
  writeCitedView(records, view, '## Points\n\n- Said [1]', sources)
  const { id } = records.of('note_view').find(({ view_name }) => view_name === 'Cited')!
  const note = openViewDocument(records, id).doc.getXmlFragment(NOTE_FRAGMENT)
  // Behind the heading comes the list, then its first item and the paragraph in it. The clone
  // keeps the citation along with the words.
  const mine = ((note.get(1) as XmlElement).get(0) as XmlElement).get(0)!.clone() as XmlElement
  note.push([mine])
  // A clone copies the attributes as well, so the line needs an id of its own to differ from the
  // written one.
  mine.setAttribute('id', 'mine')
  ;(mine.get(0) as XmlText).insert(0, 'MINE: ')
  writeCitedView(records, view, '## Steps\n\n- Said [1]', sources)
  // The quote has to appear under the new heading although the copied line cites the same source,
  // and that line keeps its own words. Other lines and the order are left open.
  expect(open(past, 'Cited').text.split(/\s*\n/)).toEqual(expect.arrayContaining(['Steps', 'Said', 'MINE: Said']))
})
