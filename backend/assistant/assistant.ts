import type { AssistantTurn } from '../chat/assistant-turn.ts'
import { listMeetings, prepareForMeetings } from './calendar-answers.ts'
import { chartDeals, exportDeals, listDeals } from './deal-answers.ts'
import { CHANGE_TOOL, dealNamesOf, proposeDealChange, settleDealChanges, wishIn } from './deal-changes.ts'
import { catchUp, draftFollowUp, listActionItems, summariseMeeting, tellCustomerConcerns, tellWhoSpoke } from './meeting-answers.ts'
import { findPassages } from './passages.ts'
import type { Chunks } from './reply.ts'
import { Request, type Skill } from './request.ts'
import { researchCustomer } from './research.ts'

interface Rule {
  when: RegExp
  skill: Skill
  /** Something that the rule understands, for the list of what the assistant can do. */
  example?: string
  /** It reaches beyond the one meeting that quick questions know. */
  needsFullChat?: true
}

/** The first that fits is taken. */
const RULES: Rule[] = [
  { when: /\bwhat can (you|ask kiroa) do\b|^\W*(help|hi|hello|hey)\W*$/i, skill: introduce },
  {
    when: /\b(say|said|mention(ed)?|anything) about\b|^\W*(find|search)\b/i,
    skill: findPassages,
    example: 'What was said about the budget?'
  },
  { when: /\b(draft|write|compose)\b.*\b(follow.?up|e-?mail)/i, skill: draftFollowUp, example: 'Draft a follow-up.' },
  {
    when: /^\W*((please|(can|could) you) )*(move|change|set|update|mark)\b/i,
    skill: proposeDealChange,
    example: 'Move a deal to another stage.',
    needsFullChat: true
  },
  { when: /\b(chart|graph|plot)\b/i, skill: chartDeals, example: 'Draw a chart of the deals.', needsFullChat: true },
  { when: /\b(export|csv|(in|into|to|as) a file)\b/i, skill: exportDeals, example: 'Export the deals to a file.', needsFullChat: true },
  { when: /\b(research|look into|deep dive)\b/i, skill: researchCustomer, example: 'Research Tidewell.', needsFullChat: true },
  { when: /\b(prepare|prep|brief me)\b/i, skill: prepareForMeetings, example: 'Help me prepare.' },
  { when: /\b(summar|recap)/i, skill: summariseMeeting, example: 'Summarize the meeting.' },
  { when: /\b(action items?|decisions?|next steps?|to-?dos?)\b/i, skill: listActionItems, example: 'What are the action items?' },
  {
    when: /\b(cares?d? (most )?about|concerns?|objections?|pain points?)\b/i,
    skill: tellCustomerConcerns,
    example: 'What did the customer care about most?'
  },
  { when: /\b(did i miss|catch me up|just (say|said)|so far)\b/i, skill: catchUp, example: 'What did I miss?' },
  { when: /\bwho (spoke|talked|has spoken|is (here|talking|speaking))\b/i, skill: tellWhoSpoke, example: 'Who spoke?' },
  { when: /\b(deals?|opportunit(y|ies)|pipeline)\b/i, skill: listDeals, example: 'Show the deals.' },
  { when: /\b(meetings|calls|calendar)\b/i, skill: listMeetings, example: 'Which meetings do I have today?', needsFullChat: true }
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
  if (request.isQuick && rule?.needsFullChat)
    return request.reply.say('Here I only know this meeting. The main Ask Kiroa chat can do that.')
  return (rule?.skill ?? findPassages)(request)
}

function introduce({ reply, isQuick }: Request): Chunks {
  const examples = RULES.flatMap(({ example, needsFullChat }) => (example && !(isQuick && needsFullChat) ? `- ${example}` : []))
  return reply.say(
    'I am the assistant of the development backend. I have no language model and work by plain rules on your records. Try:',
    examples
  )
}
