/*
 * Looks through call transcripts for statements of a certain kind and replies with quotes.
 * Findings and competitors share tellFromCalls: each passes in a function that turns statements
 * into answers, and the meetings are tried in order until one has an answer. The skills for risks
 * and promises gather over several deals or meetings instead of stopping at the first. A quote is
 * made from a statement, its meeting and that meeting's transcript, so these three must be kept
 * together.
 */
import { statementsBehind, valueOf, type SlotRule } from '../insights/playbook.ts'
import { SLOT_RULES } from '../insights/present-view.ts'
import { statementsIn, type Statement } from '../insights/statements.ts'
import { plain } from '../meetings/cited-view.ts'
import { summaryOf } from '../meetings/summary-of.ts'
import { spokenIn } from '../meetings/transcript.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import { dateText } from '../team/days.ts'
import { dealLine, isOpen } from './deal-answers.ts'
import { headed, quote, type Chunks } from './reply.ts'
import { startOf, type Request, type Skill } from './request.ts'
import { datedMeetingLink } from './wording.ts'

const MAX_QUOTES = 6
/** How far back promises are looked up. */
const RECENT_MS = 14 * 24 * 60 * 60_000
const COMPETITION =
  /\b(competitors?|cheaper|already (use|have)|(another|other|different) (company|provider|vendor|tool|offer|system|product)s?)\b/i

/** Answers with what the live insights of one kind have found, in the last call that has any. */
export function tellFindings(slotKey: string): Skill {
  return function* (request) {
    const { name, kind, find } = slotRule(slotKey)
    yield* tellFromCalls(request, name, (statements) =>
      find(statements).map(([, finding]) => ({
        summary: kind === 'single' ? valueOf(finding) : undefined,
        quotes: statementsBehind(finding, statements)
      }))
    )
  }
}

/** Whom else the customer looks at, by the words for it and by those that the team listens for. */
export function* tellCompetitors(request: Request): Chunks {
  const tracked = request.records
    .of('tracker')
    .all()
    .flatMap(({ name, phrases }) => (/competitor/i.test(name) ? (phrases ?? []).map((phrase) => phrase.toLowerCase()) : []))
  // Only what the customer's side states counts, not what it asks. The tracked phrases are in
  // lower case already, so the text has to be lowered as well.
  const isMeant = ({ text, isBuyer, isQuestion }: Statement) =>
    isBuyer && !isQuestion && (COMPETITION.test(text) || tracked.some((phrase) => text.toLowerCase().includes(phrase)))
  yield* tellFromCalls(request, 'Competitors', (statements) => {
    // The empty array tells tellFromCalls to try the next meeting. An answer without quotes would
    // count as a hit and end the search there.
    const quotes = statements.filter(isMeant)
    return quotes.length > 0 ? [{ quotes }] : []
  })
}

/** The open deals whose day has passed, or whose customer had doubts in the last call. */
export function* listRisks(request: Request): Chunks {
  const { reply, records, namedDeals, text, openMeeting, isAboutOpenMeeting } = request
  const meant = isAboutOpenMeeting ? request.dealsOf(openMeeting?.account_id_list ?? []) : namedDeals
  // All deals are looked at when none is named, and also when the open meeting has none linked to
  // it.
  const candidates = meant.length > 0 ? meant : records.of('pipeline').all()
  const isOnlyLateMeant = /\b(late|overdue)\b/i.test(text)
  const risks = candidates.filter(isOpen).flatMap((deal) => {
    // Only the first meeting held with the account is heard; a deal without one can be listed only
    // for being late.
    const [meeting] = request.heldWith([deal.account_id])
    const transcript = meeting ? spokenIn(records, meeting) : []
    const statements = statementsIn(transcript)
    const doubts = slotRule('objection')
      .find(statements)
      .flatMap(([, finding]) => statementsBehind(finding, statements))
    const isLate = deal.expected_close_date < dateText(new Date())
    // Either reason is enough, unless the question is about late deals: then doubts alone do not
    // count. A late deal still brings its doubts along as quotes.
    if (!isLate && (isOnlyLateMeant || doubts.length === 0)) return []
    // flatMap removes one level of arrays, so the inner one keeps a deal and its quotes together
    // as one block. The ! relies on an empty transcript giving no doubts.
    return [[dealLine(deal), ...doubts.map((said) => quote(said, meeting!, transcript))]]
  })
  yield* reply.step('search_opportunities', {}, { deals: risks.length })
  const [found, none] = isOnlyLateMeant
    ? ['These should have closed by now:', 'No open deal is late.']
    : ['These are late, or their customer had doubts in the last call:', 'No open deal is late, and I heard no doubts in the last calls.']
  yield* reply.say(risks.length > 0 ? found : none, ...risks)
}

function slotRule(slotKey: string): SlotRule {
  // The ! claims that the key exists. With an unknown key the result is undefined, and the caller
  // throws as soon as it reads the rule, which for tellFindings is when the skill runs and not
  // when it is made.
  return SLOT_RULES.find(({ key }) => key === slotKey)!
}

interface Answer {
  summary?: string
  quotes: Statement[]
}

function* tellFromCalls(request: Request, subject: string, answersIn: (statements: Statement[]) => Answer[]): Chunks {
  const { reply, records, isQuick } = request
  const meetings = request.meetingsMeant
  if (!isQuick) yield* reply.step('get_meeting_transcripts', { meeting_ids: meetings.map(({ id }) => id) }, { meetings: meetings.length })
  for (const meeting of meetings) {
    const transcript = spokenIn(records, meeting)
    const answers = answersIn(statementsIn(transcript))
    if (answers.length === 0) continue
    const where = isQuick ? 'this meeting' : datedMeetingLink(meeting)
    const [first] = answers
    // The summary goes into the lead only when it belongs to the sole answer. With two or more
    // answers the lead names just the subject, and the quotes have to speak for themselves.
    const lead =
      answers.length === 1 && first?.summary ? `**${subject}:** ${plain(first.summary)}, from ${where}.` : `**${subject}** in ${where}:`
    // Two findings may rest on the same statement. The set drops the repeat by object identity,
    // and it does so before the cut, so repeats do not use up any of the six places.
    const quotes = [...new Set(answers.flatMap((answer) => answer.quotes))].slice(0, MAX_QUOTES)
    return yield* reply.say(
      lead,
      quotes.map((said) => quote(said, meeting, transcript))
    )
  }
  // Reached only if no meeting had an answer. The reply names the first meeting, or asks for one
  // if there was none to search.
  const [meeting] = meetings
  const where = isQuick ? 'this meeting' : meeting && datedMeetingLink(meeting)
  yield* reply.say(
    where ? `I heard no answer to that in ${where}.` : 'I found no recorded meeting that fits. Open a meeting, or name a customer.'
  )
}

/** What the user has promised: in the open call, else in all of late. */
export function* listOwnPromises({ reply, records, turn, isQuick, openMeeting, namedAccounts, heldMeetings }: Request): Chunks {
  // Naming a customer widens the search from the open meeting to the recent ones, except in a
  // quick request.
  const isOneMeant = openMeeting && (isQuick || namedAccounts.length === 0)
  // A start that cannot be parsed becomes NaN, the comparison is then false, and the meeting is
  // left out.
  const isRecent = (meeting: MeetingRecord) => Date.parse(startOf(meeting)) > Date.now() - RECENT_MS
  const meetings = isOneMeant ? [openMeeting] : heldMeetings.filter(isRecent)
  if (!isQuick) yield* reply.step('get_meeting_transcripts', { meeting_ids: meetings.map(({ id }) => id) }, { meetings: meetings.length })
  // The test for an empty result at the end relies on headed giving nothing for a meeting without
  // promises.
  const promised = meetings.flatMap((meeting) => {
    const transcript = spokenIn(records, meeting)
    // Promises are matched to the user by name, so the transcript must spell the speaker exactly
    // like the user's display name.
    const own = summaryOf(records, meeting, transcript).nextSteps.filter(({ speaker }) => speaker === turn.user.display_name)
    return headed(
      datedMeetingLink(meeting),
      own.map((said) => quote(said, meeting, transcript))
    )
  })
  const when = isOneMeant ? 'in this meeting' : 'in the last two weeks'
  yield* promised.length > 0 ? reply.say(`What you promised ${when}:`, ...promised) : reply.say(`I found no promise of yours ${when}.`)
}
