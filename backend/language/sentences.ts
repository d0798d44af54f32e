/** Something that somebody said. */
export interface Said {
  speaker: string | null
  text: string
  /** From the beginning of the meeting. */
  startMs: number
  /** Not said by one of the team. */
  isBuyer: boolean
}

const PROMISE =
  /\b(i'll|i will|i'm going to|we'll|we will|shall we|let's|let us|let me(?! (?:(?:just|first|quickly|briefly) )?(?:introduce|ask you|walk you))|can you|could you|would you|please|you'll|(i|we) (need|have) to)\b/i
const TASK =
  /\b(send|share(?! my screen)|show (?:it|this|that|them|the|my|our)|schedule|set up|book|prepare|draft|write|call|e-?mail|check|confirm|review|introduce|invite|follow up|get back|come back|put together|bring|talk to|ask(?= \S)|update|sign|loop in|walk|meet|finish|order|replace|find out|look into|give me|get (you|them|him|her)|put (\S+ ){1,3}in writing|run (it|this|that) (by|past)|copy in|let (you|them|him|her|us|me) know|(speak|talk) again|do a (demo|pilot|trial|test))\b/i

/** Says what somebody will do, whatever that is, but for what is done at once or by nobody. */
const INTENT =
  /\b(?:(?:i|we)(?:'ll| will)|let's|let us) (?:(?:then|also|just|simply) )?(?!(?:be|have|see|say|think|need|want|know|show|tell|explain|start|begin|share|go|move|look|talk|speak|take|try|keep|lose|miss|like|love|hear|never|not|still|probably|all|only|always)\b)\w+ \w+/i

/** Asks for something without a word of asking. */
const REQUEST = /(?:^|\b(?:please|help|and|just|then|okay) )(?:send|give|call|show|e-?mail) (?:(?:it|them|that) )?(?:to )?(?:me|us)\b/i

const SOON = '(?:to(?:day|morrow|night)|(?:mon|tues|wednes|thurs|fri)day|this (?:morning|afternoon|evening|week)|next \\w+)'
/** "You will have it tomorrow", and "Wednesday at ten works for me". */
const ASSURANCE = new RegExp(
  `\\byou(?:'ll| will) (?:get|have|receive|hear) .{0,80}\\b${SOON}\\b|\\b${SOON}\\b.{0,40} (?:works|suits|is (?:fine|good|perfect))(?: for)? (?:me|us)\\b`,
  'i'
)

/** What people say before they come to the point. */
const LEAD_IN =
  /^(((okay|oh|and|so|but|well|fine|good|great|perfect|wonderful|sure|right|yes|yeah|yep|no|then|sorry|thanks|thank you|hi|hello|i see|i understand|no problem)\b[ ,.]*)+)/i
const QUESTION_PHRASE = '(?:what|when|where|which|why|how)(?: (?!you|we|they|i|it)\\w+){0,2}'
const AUXILIARY = '(?:is|are|do|does|did|can|could|would|will|shall|should|have|has)'
const SUBJECT = '(?:you|we|they|it|he|she|there|that|this|your|our|somebody|anybody)'
/** A verb that comes before its subject, as in "how many drivers do you", asks. */
const OPENING_QUESTION = new RegExp(
  `^(?:(?:who|how (?:many|much|long|often|soon|big)|what (?:exactly|else|happened|\\w+s)|tell (?:me|us) (?:about|more|how|what|who|when|where|which|why))\\b|(?:${QUESTION_PHRASE} )?${AUXILIARY} (?:${SUBJECT}|i|the)\\b)`,
  'i'
)
/** The same in the middle of a sentence, where "the team has that" is none. */
const VERB_FIRST = `(?:(?:do|does|did|can|could|would|will|shall|should) ${SUBJECT}|(?:is|are|have) you|(?:shall|should) i)`
/** After these the verb belongs to what went before: "as we do you" is no question. */
const BEFORE_NO_QUESTION =
  '(?<!\\b(?:as|so|than|nor|and|i|we|you|they|he|she|it|that|who|which|to|can|will|would|could|must|should|may|might|not|all) )'
/** Where a question begins in the middle of what a recogniser wrote, since it hears no punctuation. */
const LATER_QUESTION = new RegExp(
  ` (?=(?:and who (?:decides|else|is|will)|(?:can|could|would) you (?:\\w+ )?(?:send|give|tell|show|share|call|bring|check|write|explain)|(?:(?:and|so|but) )?(?:${QUESTION_PHRASE} ${AUXILIARY} ${SUBJECT}|${BEFORE_NO_QUESTION}${VERB_FIRST}))\\b)`,
  'i'
)

/** Where a promise begins that a recogniser has joined to what went before. */
const LATER_PROMISE = / (?=(?:i|we)(?: will|'ll) )/i
/** What goes before belongs to the promise: "if it works I will", "and I will". */
const LEADS_ON =
  /\b(?:if|when|once|until|unless|soon|(?:before|after) (?:i|we|you|they|he|she|the))\b|\b(?:and|but|so|or|then|that|what|which|who|because|since|where|as|than|think|hope|know|sure|also)$|^\S+(?: \S+)?$/i

const SMALL_TALK =
  /\b(how are you|how was|(nice|good|lovely|terrible) weather|weather (is|like)|(nice|good|happy|glad) to (meet|see|hear|have) (you|that|from)|(happy|glad) that|have a (nice|good|great)|see you|good ?bye|hear me|(see|share) (me|my screen)|i (only )?(have|got) ((only|just|about|got) )*\S+ minutes)\b/i
/** More than a pleasantry can follow these. */
const COURTESY = /\b(hello|hi|hey|thanks|thank you|bye|good (morning|afternoon|evening)|welcome|sorry)\b/i
const MAX_COURTESY_WORDS = 8

/** The sentences of what was said in one go. */
export function splitSentences<Spoken extends { text: string }>(said: Spoken): Spoken[] {
  const written = said.text.split(/(?<=[.?!…])\s+(?=\S)/)
  const texts = written
    .flatMap((text) => (/[,;:?]/.test(text) || isQuestion(text) ? text : text.split(LATER_QUESTION).flatMap(splitPromises)))
    .map((text) => text.trim())
  return texts.filter(Boolean).map((text) => ({ ...said, text }))
}

/** What is left when somebody comes to the point. */
export function withoutLeadIn(text: string): string {
  return text.replace(LEAD_IN, '')
}

function splitPromises(text: string): string[] {
  const parts: string[] = []
  for (const part of text.split(LATER_PROMISE)) {
    const before = parts.at(-1)
    if (before && LEADS_ON.test(before)) parts.splice(-1, 1, `${before} ${part}`)
    else parts.push(part)
  }
  return parts
}

export function isQuestion(text: string): boolean {
  return text.endsWith('?') || OPENING_QUESTION.test(withoutLeadIn(text))
}

/** A promise or a request. */
export function isNextStep(text: string): boolean {
  const isAskingFor = /^(what|when|where|which|why|how|who)\b/i.test(withoutLeadIn(text))
  const isIntent = INTENT.test(text) && !/\bif\b/i.test(text)
  return !isAskingFor && (isIntent || (PROMISE.test(text) && TASK.test(text)) || REQUEST.test(text) || ASSURANCE.test(text))
}

export function isSmallTalk(text: string): boolean {
  const isShort = text.split(/\s+/).length <= MAX_COURTESY_WORDS
  return SMALL_TALK.test(text) || (isShort && COURTESY.test(text)) || withoutLeadIn(text).length === 0
}

export function joinNames(names: string[]): string {
  return names.length > 1 ? `${names.slice(0, -1).join(', ')} and ${names.at(-1)}` : (names[0] ?? '')
}

export function capitalised(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}
