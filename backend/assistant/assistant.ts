import type { AssistantTurn } from '../chat/assistant-turn.ts'
import { listMeetings, prepareForMeetings } from './calendar-answers.ts'
import { listCustomers, tellCustomer } from './customer-answers.ts'
import { chartDeals, exportDeals, listDeals } from './deal-answers.ts'
import { CHANGE_TOOL, dealNamesOf, proposeDealChange, settleDealChanges, wishIn } from './deal-changes.ts'
import {
  catchUp,
  draftFollowUp,
  listActionItems,
  summariseMeetings,
  tellCustomerConcerns,
  tellNews,
  tellWhoSpoke
} from './meeting-answers.ts'
import { listOwnPromises, listRisks, tellCompetitors, tellFindings } from './finding-answers.ts'
import { findPassages } from './passages.ts'
import type { Chunks } from './reply.ts'
import { Request, type Skill } from './request.ts'
import { researchCustomer } from './research.ts'

interface Rule {
  when: RegExp
  skill: Skill
  /** Something that the rule understands, for the list of what the assistant can do. */
  example?: string
  /** For what reaches beyond the one meeting that quick questions know: they refuse, or search that meeting for the words. */
  inQuickChat?: 'refuse' | 'search'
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
    inQuickChat: 'refuse'
  },
  {
    when: /\b(phone|number|e-?mail)( address)?\W*$|\bcontact details\b|\bhow (can|do) (i|we) (reach|contact|call)\b/i,
    skill: tellCustomer,
    example: "What is the customer's phone number?"
  },
  { when: /\b(chart|graph|plot)\b/i, skill: chartDeals, example: 'Draw a chart of the deals.', inQuickChat: 'refuse' },
  { when: /\b(export|csv|(in|into|to|as) a file)\b/i, skill: exportDeals, example: 'Export the deals to a file.', inQuickChat: 'refuse' },
  { when: /\b(research|look into|deep dive)\b/i, skill: researchCustomer, example: 'Research Tidewell.', inQuickChat: 'refuse' },
  {
    when: /\bwho\b.*\b(decid|signs?\b|approv|responsible|involved|(makes?|has) the (decision|final|last))|\bdecision.?makers?\b/i,
    skill: tellFindings('decision'),
    example: 'Who decides?'
  },
  {
    when: /\bbudget\b|\bhow much (can|could|do|will|would) (they|he|she|the customer)\b|\bafford\b|\b(like|want|willing|able) to (pay|spend)\b/i,
    skill: tellFindings('budget'),
    example: 'What is their budget?'
  },
  {
    when: /^(?!.*\b(meeting|call)\b).*\bwhen\b.*\b(start|begin|go live|decide|launch|ready)\b|\b(timeline|deadline|timing)\b/i,
    skill: tellFindings('timing'),
    example: 'When do they want to start?'
  },
  {
    when: /\bcompetit|\b(who|what) else\b.*\b(look|talk|consider|compar)|\balternatives?\b/i,
    skill: tellCompetitors,
    example: 'Is there a competitor?'
  },
  {
    when: /\b(which|what|any|open|their) (open )?questions?\b|\bdid (the )?\w+ ask\b/i,
    skill: tellFindings('question'),
    example: 'What did they ask?'
  },
  {
    when: /\bwhat do(es)? (?!i\b|we\b)(\S+ )+(need|want)\b|\b(the|their) problems?\b/i,
    skill: tellFindings('need'),
    example: 'What do they need?'
  },
  {
    when: /\b(i|we) promised?\b|\b(do i (still )?(have|need) to|should i) (do|call|write|contact)\b|\bdid (i|we) forget\b|\bmy (open )?(action items|tasks|to-?dos|promises|next steps)\b/i,
    skill: listOwnPromises,
    example: 'What did I promise?'
  },
  { when: /\b(prepare|prep|brief me)\b/i, skill: prepareForMeetings, example: 'Help me prepare.' },
  {
    when: /\b(summar|recap)|\bhow did .*\bgo\b|\bwhat (happened|did (we|they|you) (talk|discuss|speak))\b|\bwhat did (?!.*\bjust\b).* say( (the )?last time| in (the|our) last (call|meeting))?\W*$/i,
    skill: summariseMeetings,
    example: 'Summarize the meeting.'
  },
  {
    when: /\bwhat('s| is| has)? (new|changed)\b|\bany news\b/i,
    skill: tellNews,
    example: 'What is new?',
    inQuickChat: 'search'
  },
  {
    when: /\b(action items?|decisions?|(we|they) agreed?|next steps?|to-?dos?)\b/i,
    skill: listActionItems,
    example: 'What are the action items?'
  },
  {
    when: /\b(cares?d? (most )?about|concerns?|objections?|pain points?|hesitat\w+|(un)?happy|angry|upset|annoyed|complain\w*)\b/i,
    skill: tellCustomerConcerns,
    example: 'What did the customer care about most?'
  },
  { when: /\b(did i miss|catch me up|just (say|said)|so far)\b/i, skill: catchUp, example: 'What did I miss?' },
  {
    when: /\bwho (spoke|talked|attended|joined|took part|has spoken|is (here|talking|speaking)|did (i|we) (talk|speak))\b|\bhow long (was|did)\b/i,
    skill: tellWhoSpoke,
    example: 'Who spoke?'
  },
  {
    when: /\b(risk|danger|problem|stuck|block(s|ed|ing)?|worr(y|ied))\b.*\b(here|this (call|meeting))\b|\b(the customer|they|he|she)\b.*\bworr(y|ies|ied)\b/i,
    skill: tellFindings('objection')
  },
  {
    when: /\b(risk|danger|stuck|block(s|ed|ing)?|worr(y|ied))\b|\bdeals?\b.*\b(late|overdue)\b/i,
    skill: listRisks,
    example: 'Which deals are at risk?',
    inQuickChat: 'refuse'
  },
  { when: /\b(deals?|opportunit(y|ies)|pipeline|forecast)\b/i, skill: listDeals, example: 'Which deals close this month?' },
  {
    when: /\b(how many|list|show|all) ((me|all|of|our|my|the) )*(customers|accounts|clients)\b|\b(customers?|accounts?|clients?)\b.*\b(employees|people|biggest|largest|smallest|talked|spoken|called|met|lately)\b/i,
    skill: listCustomers,
    example: 'Which customer has the most employees?',
    inQuickChat: 'refuse'
  },
  {
    when: /\b(meetings|calls|calendar|schedule|(am|are) (i|we) (free|busy))\b/i,
    skill: listMeetings,
    example: 'Which meetings do I have today?',
    inQuickChat: 'refuse'
  },
  {
    when: /\b(next|last) (meeting|call)\b|\bwhen\b.*\b(meet|talk|speak|spoke|call|see)\b|\bwho (do|will|am) (i|we) (meet|see)|\bwhat (do i have|is on|'s on|happens)\b/i,
    skill: listMeetings,
    example: 'When is my next meeting with Oakrow?',
    inQuickChat: 'search'
  },
  {
    when: /\b(who|contacts?|status|where (do|are) we|tell me about|what do (we|you) know|to know about|how (big|large)|how many employees|how is)\b/i,
    skill: tellCustomer,
    example: "Who is the customer's contact?"
  }
]

/** The development backend's assistant. It has no language model: plain rules pick a skill, which works on the stored records. */
export function* assistant(turn: AssistantTurn): Chunks {
  const request = new Request(turn.question, turn)
  if (turn.answered.length === 0) return yield* respond(request)

  const anew = (text: string) => new Request(text, turn, request.reply)
  const answers: string[] = []
  for (const { toolCallId, answer } of turn.answered) {
    if (answer.type !== 'external_tool_result') continue
    // Each line is a question, a tab and its answer.
    answers.push(String(answer.output).replaceAll(/^.*\t/gm, ''))
    yield { type: 'tool-output-available', toolCallId, output: answer.output }
  }
  const changes = turn.answered.filter(({ toolName }) => toolName === CHANGE_TOOL)
  if (changes.length === 0) return yield* respond(anew([turn.question, ...answers].join(' ')))

  yield* settleDealChanges(request, changes)
  const [instead] = changes.flatMap(({ answer }) => (answer.type === 'tool_denied' && answer.reason) || [])
  if (!instead) return
  if (!wishIn(instead)) return yield* respond(anew(instead))
  // "Make it Proposal" is still about the deals that were on the table.
  yield* proposeDealChange(anew(anew(instead).namedDeals.length > 0 ? instead : `${dealNamesOf(changes)}: ${instead}`))
}

function respond(request: Request): Chunks {
  const rule = RULES.find(({ when }) => when.test(request.text))
  const inQuickChat = request.isQuick && rule?.inQuickChat
  if (inQuickChat === 'refuse') return request.reply.say('Here I only know this meeting. The main Ask Kiroa chat can do that.')
  return rule && !inQuickChat ? rule.skill(request) : findPassages(request)
}

function introduce({ reply, isQuick }: Request): Chunks {
  const examples = RULES.flatMap(({ example, inQuickChat }) => (example && !(isQuick && inQuickChat) ? `- ${example}` : []))
  return reply.say(
    'I am the assistant of the development backend. I have no language model and work by plain rules on your records. Try:',
    examples
  )
}
