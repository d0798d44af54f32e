/*
 * Matches a question against an ordered list of patterns and passes on the chunks of the skill
 * that fits, or of a passage search when none does. A turn that carries answers to earlier tool
 * calls takes a longer way: answers to questions are added to the original question, and decisions
 * on deal changes are settled before anything new is proposed. Everything is a generator, so a
 * skill does its work only as its chunks are read.
 */
import type { AssistantTurn } from '../chat/assistant-turn.ts'
import { listMeetings, prepareForMeetings } from './calendar-answers.ts'
import { listCustomers, tellCustomer } from './customer-answers.ts'
import { chartDeals, exportDeals, listDeals } from './deal-answers.ts'
import { CHANGE_TOOL, dealNamesOf, proposeDealChange, settleDealChanges, wishIn } from './deal-changes.ts'
import { draftFollowUp } from './follow-up.ts'
import { catchUp, summariseMeetings, tellWhoSpoke } from './meeting-answers.ts'
import { findPassages } from './passages.ts'
import type { Chunks } from './reply.ts'
import { Request, type Skill } from './request.ts'
import { researchCustomer } from './research.ts'

interface Rule {
  /**
   * Tested against the whole question. Patterns overlap, so a narrow rule has to stand above a
   * wide one: "Export the deals" also fits the rule that lists deals, and gives a file only
   * because the export rule comes first. Leave out the `g` flag, with which `test` would remember
   * its position from one question to the next.
   */
  when: RegExp
  skill: Skill
  /** Something that the rule understands, for the list of what the assistant can do. */
  example?: string
  /** For what reaches beyond one meeting: quick questions refuse it, or the words of the open meeting are searched instead. */
  onMeeting?: 'refuse' | 'search'
}

/** The first that fits is taken. */
const RULES: Rule[] = [
  { when: /\bwhat can (you|ask kiroa) do\b|^\W*(help|hi|hello|hey)\W*$/i, skill: introduce },
  { when: /^\W*(many )?(thanks|thank you)( (a lot|so much|very much))?\W*$/i, skill: ({ reply }) => reply.say('You are welcome.') },
  {
    when: /\b((say|said|mention(ed)?|anything) about|ask(ed)? about \w)|^\W*(find|search)\b/i,
    skill: findPassages,
    example: 'What was said about the budget?'
  },
  { when: /\b(draft|write|compose|send)\b.*\b(follow.?up|e-?mail)/i, skill: draftFollowUp, example: 'Draft a follow-up.' },
  {
    when: /^\W*((please|(can|could) you) )*(move|change|set|update|mark)\b/i,
    skill: proposeDealChange,
    example: 'Move a deal to another stage.',
    onMeeting: 'refuse'
  },
  { when: /\b(chart|graph|plot)\b/i, skill: chartDeals, example: 'Draw a chart of the deals.', onMeeting: 'refuse' },
  { when: /\b(export|csv|(in|into|to|as) a file)\b/i, skill: exportDeals, example: 'Export the deals to a file.', onMeeting: 'refuse' },
  { when: /\b(research|look into|deep dive)\b/i, skill: researchCustomer, example: 'Research Tidewell.', onMeeting: 'refuse' },
  { when: /\b(prepare|prep|brief me)\b/i, skill: prepareForMeetings, example: 'Help me prepare.' },
  {
    when: /\b(summar|recap|action items?|decisions\b|next steps?|(we|they) agreed?\b)|(?<!\bdo i .*)\bnext\W*$|\bwhat('s| is) new\b|\bany news\b|\bhow did .*\bgo\b|\bwhat (happened|did (we|they|you) (talk|discuss|speak))\b|\bwhat did (?!.*\bjust\b).* say( (the )?last time| in (the|our) last (call|meeting)| today| yesterday| (this|last) week)?\W*$/i,
    skill: summariseMeetings,
    example: 'Summarize the meeting.'
  },
  {
    when: /\b(cares?d?|concerns?|worr(y|ies|ied)|doubts?|risk|stuck)\b/i,
    skill: findPassages,
    example: 'What did the customer care about most?'
  },
  { when: /\b(did i miss|catch me up|just (say|said)|so far)\b/i, skill: catchUp, example: 'What did I miss?' },
  {
    when: /\bwho (?!(\w+ ){1,2}about\b)(spoke|talked|attended|joined|took part|has spoken|(was|were) (on|in|there)|is (here|talking|speaking)|did (i|we) (talk|speak))\b|\bhow long (was|did)\b/i,
    skill: tellWhoSpoke,
    example: 'Who spoke?'
  },
  { when: /\b(deals?|opportunit(y|ies)|pipeline|forecast)\b/i, skill: listDeals, example: 'Which deals close this month?' },
  {
    when: /\b(how many|list|show|all) ((me|all|of|our|my|the) )*(customers|accounts|clients)\b|\b(customers?|accounts?|clients?)\b.*\b(employees|people|biggest|largest|smallest|talked|spoken|called|met|lately)\b/i,
    skill: listCustomers,
    example: 'Which customer has the most employees?',
    onMeeting: 'refuse'
  },
  {
    when: /\b(meetings|calls|calendar|schedule|(am|are) (i|we) (free|busy)|my (next|last) (meeting|call)|(next|last) (meeting|call) with|what do i have(?! to)|who (do|will|am) (i|we) (meet|see))\b/i,
    skill: listMeetings,
    example: 'Which meetings do I have today?',
    onMeeting: 'refuse'
  },
  {
    when: /\b(next|last) (meeting|call)\b|\bwhen\b.*\b(meet|talk|speak|spoke|call|see)\b|\bwhat (is on|'s on|happens)\b/i,
    skill: listMeetings,
    example: 'When do we talk again?',
    onMeeting: 'search'
  },
  {
    when: /\b(phone|number|e-?mail)( address)?\W*$|\bhow (can|do) (i|we) (reach|call)\b|\b(who (is|are|works)|contacts?|status|where (do|are) we|tell me about|what do (we|you) know|to know about|how (big|large)|how many employees|how is)\b/i,
    skill: tellCustomer,
    example: "What is the customer's phone number?"
  }
]

/** The development backend's assistant. It has no language model: plain rules pick a skill, which works on the stored records. */
export function* assistant(turn: AssistantTurn): Chunks {
  const request = new Request(turn.question, turn)
  if (turn.answered.length === 0) return yield* respond(request)

  // Reads another text as a question within the same turn. The reply is handed on, so everything
  // that the turn says goes through one object.
  const anew = (text: string) => new Request(text, turn, request.reply)
  const answers: string[] = []
  for (const { toolCallId, answer } of turn.answered) {
    // Approvals and refusals carry no output to add to the question. They are handled further
    // down.
    if (answer.type !== 'external_tool_result') continue
    // Each line is a question, a tab and its answer.
    answers.push(String(answer.output).replaceAll(/^.*\t/gm, ''))
    yield { type: 'tool-output-available', toolCallId, output: answer.output }
  }
  const changes = turn.answered.filter(({ toolName }) => toolName === CHANGE_TOOL)
  // "Move a deal to another stage." and the answers become one text, which the rules then read
  // like a question that was complete from the start.
  if (changes.length === 0) return yield* respond(anew([turn.question, ...answers].join(' ')))

  // The approved changes are made first, so a new proposal below starts from the records as they
  // are afterwards.
  yield* settleDealChanges(request, changes)
  // Takes the first refusal that gives a reason. A null or empty reason falls through to `[]` and
  // disappears, and then the turn ends here.
  const [instead] = changes.flatMap(({ answer }) => (answer.type === 'tool_denied' && answer.reason) || [])
  if (!instead) return
  // A reason that asks for no change, such as a question, is answered like any other text.
  if (!wishIn(instead)) return yield* respond(anew(instead))
  // "Make it Proposal" is still about the deals that were on the table.
  yield* proposeDealChange(anew(anew(instead).namedDeals.length > 0 ? instead : `${dealNamesOf(changes)}: ${instead}`))
}

function respond(request: Request): Chunks {
  const rule = RULES.find(({ when }) => when.test(request.text))
  const { isQuick, openMeeting, reply } = request
  // Comes before the skill is called, so a refused request neither reads nor changes anything.
  if (isQuick && rule?.onMeeting === 'refuse') return reply.say('Here I only know this meeting. The main Ask Kiroa chat can do that.')
  // "When do we talk again?" is looked up in the open meeting's transcript if there is one, and in
  // the calendar otherwise. A quick question searches in either case.
  const isSearched = rule?.onMeeting === 'search' && (isQuick || openMeeting?.has_transcript)
  return rule && !isSearched ? rule.skill(request) : findPassages(request)
}

function introduce({ reply, isQuick }: Request): Chunks {
  // In a quick question any `onMeeting` value drops the example, since both kinds reach beyond the
  // meeting. `RULES` names this function and this function reads `RULES`; that works because the
  // function is hoisted and the list is read only at the call.
  const examples = RULES.flatMap(({ example, onMeeting }) => (example && !(isQuick && onMeeting) ? `- ${example}` : []))
  return reply.say(
    'I am the assistant of the development backend. I have no language model and work by plain rules on your records. Try:',
    examples
  )
}
