/*
 * Sorts the buyer's statements into two lists, questions and objections, and adds a reply from our
 * side where one follows soon enough. Both slots get their finder from the same helper, each with
 * its own test. The objection pattern has a say in both tests, so one statement cannot land in
 * both lists.
 */
import { capitalised } from '../language/sentences.ts'
import type { Finding } from './insight-records.ts'
import { evidenceOf, type Playbook, type SlotRule } from './playbook.ts'
import type { Statement } from './statements.ts'

const MIN_WORDS = 4
/** A reply that comes more sentences later is about something else. */
const REPLY_REACH = 3

/**
 * It has no g flag, so test() starts at the beginning of each text. With one it would carry its
 * position over from one statement to the next.
 */
const OBJECTION =
  /\b(too (expensive|high|much|risky|complicated|early)|concern(ed|s)?|worr(y|ied|ies)|not (really )?(convinced|happy)|unhappy|disappointed|cancel|refund|above our|doubts?|(can't|cannot|won't|will not) (afford|approve|accept|buy|sign|explain)|say no|hated?|(do not|don't) (see (how|why)|use it|need it|believe)|end(ing)? (the|our) (contract|subscription)|competitor|cheaper|already (use|have)|(another|other) (company|provider|vendor|tool|offer))\b/i

/** What the buyer asked or held against the offer, so that none of it goes unanswered. */
export const followUpFeed: Playbook = {
  name: 'follow-ups',
  title: 'Questions and objections',
  layout: 'feed',
  slots: [
    {
      key: 'question',
      name: 'Question',
      description: 'Something that the buyer wants to know.',
      ...raised(({ text, isQuestion }) => (isQuestion || /\bmy (\w+ )?question is\b/i.test(text)) && !OBJECTION.test(text))
    },
    {
      key: 'objection',
      name: 'Objection',
      description: 'Something that stands in the way of a yes.',
      ...raised(({ text }) => OBJECTION.test(text))
    }
  ]
}

function raised(isMeant: (statement: Statement) => boolean): Pick<SlotRule, 'kind' | 'fields' | 'find'> {
  const find: SlotRule['find'] = (statements) =>
    statements.flatMap<[string, Finding]>((said, index) => {
      if (!said.isBuyer || !isLongEnough(said) || !isMeant(said)) return []
      const reply = statements
        .slice(index + 1, index + 1 + REPLY_REACH)
        .find((next) => !next.isBuyer && !next.isQuestion && isLongEnough(next))
      // A recogniser hears no question mark.
      const summary = capitalised(said.isQuestion ? said.text.replace(/[.?]?$/, '?') : said.text)
      const values = { raised_by: said.speaker ?? undefined, reply: reply?.text }
      // The statement's id names the entry, so a later pass meets the same item again and keeps
      // its review.
      return [[said.id, { state: null, summary, values, evidence: [evidenceOf(said)] }]]
    })
  const fields = [
    { key: 'raised_by', name: 'Raised by', type: 'person' },
    { key: 'reply', name: 'Our reply', type: 'text' }
  ]
  return { kind: 'list', fields, find }
}

/**
 * Words are counted by the white space between them: "Too expensive for us." has four and counts,
 * "Too expensive." has two and is passed over.
 */
function isLongEnough({ text }: Statement): boolean {
  return text.split(/\s+/).length >= MIN_WORDS
}
