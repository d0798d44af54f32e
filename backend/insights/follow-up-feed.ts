import type { Finding } from './insight-records.ts'
import { evidenceOf, subjectOf, type Playbook, type SlotRule } from './playbook.ts'
import type { Statement } from './statements.ts'

const MIN_WORDS = 4
/** A reply that comes more sentences later is about something else. */
const REPLY_REACH = 3

const OBJECTION =
  /\b(too (expensive|high|much|risky|complicated|early)|concern(ed|s)?|worr(y|ied|ies)|not (really )?(convinced|happy)|unhappy|disappointed|cancel|refund|above our|doubts?|(can't|cannot) (afford|approve|accept)|competitor|cheaper|already (use|have)|(another|other) (company|provider|vendor|tool|offer))\b/i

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
      ...raised('asks about', ({ text, isQuestion }) => (isQuestion || /\bmy (\w+ )?question is\b/i.test(text)) && !OBJECTION.test(text))
    },
    {
      key: 'objection',
      name: 'Objection',
      description: 'Something that stands in the way of a yes.',
      ...raised('has doubts about', ({ text }) => OBJECTION.test(text))
    }
  ]
}

function raised(verb: string, isMeant: (statement: Statement) => boolean): Pick<SlotRule, 'kind' | 'fields' | 'find'> {
  const find: SlotRule['find'] = (statements) =>
    statements.flatMap<[string, Finding]>((said, index) => {
      if (!said.isBuyer || !isLongEnough(said) || !isMeant(said)) return []
      const reply = statements
        .slice(index + 1, index + 1 + REPLY_REACH)
        .find((next) => !next.isBuyer && !next.isQuestion && isLongEnough(next))
      const subject = subjectOf(said, OBJECTION)
      const summary = subject ? `${said.speaker ?? 'The buyer'} ${verb} ${subject}` : said.text
      return [[said.id, { state: null, summary, values: { reply: reply?.text }, evidence: [evidenceOf(said)] }]]
    })
  return { kind: 'list', fields: [{ key: 'reply', name: 'Our reply', type: 'text' }], find }
}

function isLongEnough({ text }: Statement): boolean {
  return text.split(/\s+/).length >= MIN_WORDS
}
