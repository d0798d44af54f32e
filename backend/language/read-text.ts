import nlp from 'compromise/two'

/** What one sentence tells by its words alone. */
export interface Reading {
  text: string
  /** Its telling words in their basic form: "price" for "prices" and "pricing". */
  words: string[]
  people: string[]
  /** A sum of money. */
  amount: string | undefined
  /** A time to come. */
  date: string | undefined
  /** A number or a share. */
  figure: string | undefined
  isQuestion: boolean
  /** Says what somebody will do after the call. */
  isPromise: boolean
  isWish: boolean
  /** Says no, or names another one who may get the order. */
  isRefusal: boolean
  /** Says what is wrong. */
  isComplaint: boolean
  isSmallTalk: boolean
}

interface Term {
  normal: string
  /** What a contraction leaves out: "will" in "I'll". */
  implicit?: string
  post: string
  root?: string
  tags: string[]
}

nlp.plugin({
  tags: { Feast: { isA: 'Date' } },
  words: Object.fromEntries(['christmas', 'easter', 'spring', 'summer', 'autumn', 'winter'].map((word) => [word, 'Feast']))
})

const TERMS = { terms: { implicit: true, root: true, tags: true } }
const SUM = '(#Money|#Value|#Currency|thousand|million|grand|k)+'
const OF_MONEY = '(#Money|#Currency|thousand|million|grand|k|/^[0-9.,]+k$/)'
/** Sums of which nobody says that they are money. With no end to their figures, a row of thousands would be read anew from each. */
const BARE_SUMS = ['#Value{1,20} (a|per) (month|year)', '(under|below|above) #Value+$']
const DATES = [
  'not? (before|after|until) the? (#Feast|#Month)',
  '(in|within) (a|#Value) #Duration',
  '(the|this|next)? week after next',
  '(the|this|next)? (end|middle|beginning) of (the|this|next)? #Date+',
  '(next|this) (#Date|morning|afternoon|evening)+',
  '#Ordinal of #Month',
  // Lower ones count other things: "on the second floor".
  '(on|for|until|by|before|after) the (#Ordinal && !first && !second && !third)',
  '#Month the? #Value?',
  '(#WeekDay|#Feast|today|tomorrow|tonight)'
]

const TELLING_TAG = /^(Noun|Verb|Adjective|Value)$/
const EMPTY_TAG = /^(Pronoun|Possessive|Copula|Modal|Auxiliary|QuestionWord|Expression)$/
const EMPTY_WORD =
  /^(be|is|do|have|get|go|come|make|take|give|let|see|say|tell|know|think|mean|understand|thing|way|lot|much|many|more|most|one|ahead|good|sure|right|fine|great|nice|perfect|okay|happy|glad|thanks?|welcome|sorry|morning|afternoon|evening|bye|goodbye)$/

/** What people say before they come to the point. */
const LEAD_IN =
  '(?:(?:and|so|but|okay|ok|alright|well|then|yes|no|sure|right|great|good|nice|perfect|hello|hi|oh|cool|amazing|wonderful|cheers|anyway|by the way|sorry|exactly|understood|i see|i understand|thanks|thank you)\\b[ ,.!]*)*'
const ASKING = '(?:what|which|why|how|when|where)'
const AUXILIARY = '(?:is|are|was|were|do|does|did|can|could|may|will|would|shall|should|have|has)'
const SUBJECT = '(?:you|we|they|he|she|it|there|that|this|the|your|our|somebody|anybody)'
/** A recogniser hears no question mark, and joins a question to what went before it. */
const QUESTION = new RegExp(
  [
    `^${LEAD_IN}(?:(?:who|${ASKING}(?! (?:i|an?|my|not$|${SUBJECT})\\b))\\b|(?!do (?:it|that|this)\\b)${AUXILIARY} (?:i|any|${SUBJECT})\\b|tell (?:me|us)\\b)`,
    `\\b${ASKING} (?:(?!(?:i|an?|${SUBJECT})\\b)\\w+ ){0,2}${AUXILIARY} (?:i|${SUBJECT})\\b`,
    `(?<!\\b(?:as|so|than|i|we|you|they|it|that|who|to|not|all) )\\b(?:do|does|did|can|could|would|are|have|should|shall) (?:you|we|they)\\b`,
    `\\b(?:and|but|so) (?:who (?:else )?\\w+s|(?:what|how|why)(?! (?:i|an?|my|${SUBJECT})\\b))\\b`,
    '\\bdoes (?:it|that|this)\\b',
    '\\bquestion is\\b|^and (?:the|your) (?:\\w+ )?\\w+$',
    // What somebody asks for is a question too.
    '\\bplease (?!(?:do|ask|go|stop)\\b)\\w+|\\w+ \\w+ please$|(?<!\\b(?:i|you|we|they|he|she|it|to|not|will|would|can|could) )(?:send|give|call|show|email|ask) (?:me|us)\\b',
    `^${LEAD_IN}(?:send|give|show|write|forward|ask|tell) (?:it|them|to|him|her)\\b|\\b(?:want|need|like) to know\\b`
  ].join('|')
)

const PROMISE =
  /(?<!\b(?:if|when|once|until|unless)\b.*)\b(?:i|we) (?:(?:will|shall) (?:(?:also|then|just|\w+ly) )?|(?:am|are) going to |(?:would )?(?:need|have) to (?=ask|check|talk|speak|discuss|find out|take (?:it|that|this) to)|(?=(?:send|call|email) you\b))(.+)|\blet me ((?:check|ask|find|talk|run the|(?:get|come) back|see (?:if|what|whether))\b.+)/
const NO_DEED =
  /^(be|believe|thanks?|have(?! (my|our|some\w+|(it|them) \w+ed)\b)|need|want|see(?! (if|what|whether)\b)|think|know|like|love|hope|miss|hear|lose|never|not|probably|still|all|cancel|terminate|switch|(go|stay) with|look elsewhere)\b/
/** What is done at once, unless a day is named. */
const AT_ONCE = /^(start|begin|say|go|keep|stop|wait)\b|^(tell|show|explain|ask|share|walk|talk to|speak to) (you|my screen|it|this)\b/
/** Words that promise something when they name a day. */
const ASSURANCE =
  /\bi promise\b|\blet us (meet|talk|speak|call|book|schedule|review)\b|\byou will (get|have|receive|hear)\b|\bi can (tell|send|give|let)\b|\b(i|we) (call|meet|send|write) (you|him|her|them)\b|\b(works?|suits?|is (fine|good|perfect))( for (me|us))?$/

/** What is wanted, and what troubles somebody today. */
const WISH =
  /\b(would (\w+ly )?(like|love|want|prefer)|needs?|wants?|wish|prefer|matters?|(?<!\b(you|a) )must|important|looking for|count (me|us) in|we (take|buy|accept) (it|that|this|them)|(i|we|they) miss|ha(ve|s) to|headaches?|struggl\w+)\b/
/** Whoever only has to ask somebody first wants nothing yet. */
const ERRAND = /\b(need|have|want)s? to (ask|check|talk|speak|discuss|decide|go|leave|run)\b/

const BUSINESS = '(vendor|provider|supplier|company|firm|tool|system|software|planner|app|product|solution|offer)s?'
const REFUSAL = new RegExp(
  [
    String.raw`\b(can|could|will|would|should) (not|never) (?!(mind|wait|complain|hear|say|tell|share)\b)\w+`,
    String.raw`\b(do|does|did) not (?!(have|know|mean|mind|use|worry|remember|hear|only|decide)\b)\w+`,
    String.raw`(?<!\bam )\b(is|are|was|were) not\b(?! (sure|bad|yet|me|mine|only|far|urgent|the|an? (problem|issue))\b)`,
    String.raw`\b(is|was|say|says|said|still) (an? (\w+ )?no\b(?! brainer)|(\w+ )?no$)|\b(stay|stick)(ing)? with (?!you\b)`,
    String.raw`\bam not (?!(sure|here|there|in|at|on|the)\b)|\b(i|we) never\b|\bnever \w+(ed|s)\b`,
    String.raw`\b(an)?other (\w+ )?${BUSINESS}\b|\b(some\w+ else|elsewhere|competit\w+|cheaper|decided against|cancel\w*|terminat\w+|done with (you|this)\w*|thinking (of|about) (leaving|switching))\b`
  ].join('|')
)
const TROUBLE = String.raw`(problem|issue|trouble|error|bug|outage|delay|complain|concern|worr[iy]|risk|doubt|wrong|bad\b|worse|broken?\b|crash|fail|annoy|disappoint|frustrat|complicat|terribl|awful|useless|confus|unhappy|angry|upset|furious)\w*`
const COMPLAINT = new RegExp(
  [
    String.raw`\b${TROUBLE}`,
    String.raw`\b(hate|refund|expensive|slow|unacceptable|nobody \w+|los[et]|wait(ed|ing)|money back|keeps? \w+ing|twice(?! an?\b)|stuck|froze|frozen|on hold|blank|missing|difficult|hard to)\b`,
    String.raw`(?<!\b(you|me|us|that|it|them) )\btoo (?!(bad)\b)\w+`,
    String.raw`\b(is|was|are|were|been) (down|late|(\w+ )?a lot( of money)?$)`,
    String.raw`\bprices? \w+ up\b|\b(above|over|beyond|out of) (our|my) (limit|budget)\b`
  ].join('|')
)
/** "No problem" is none. */
const NO_TROUBLE = new RegExp(String.raw`\b(no|not|never|without|any|solves?|avoids?|expected) (an? |\w+ )?${TROUBLE}`, 'g')

const SMALL_TALK =
  /^(hi|hello|hey|good (morning|afternoon|evening)|thanks|thank you|bye)\b(( \w+){0,2}| .* from \w+)$|^(\w+ )?(did|do|does|is|are|was|were|has|have|can|will|would) (i|you|we|he|she|it|they|that)$|\b(my name is|\w+ speaking$|have to (run|go)$|how are you|how (was|were) your|(hear|here|see) (me|it)|(talk|speak) to you|see you|(my|your) screen|(only|got) \w+ minutes|no problem)\b/
const MAX_SMALL_TALK_WORDS = 4

const known = new Map<string, Reading[]>()

/** Reads a text sentence by sentence. What it has read it remembers, as live insights go through a call with each new sentence. */
export function readText(text: string): Reading[] {
  let readings = known.get(text)
  if (!readings) known.set(text, (readings = read(text)))
  return readings
}

function read(text: string): Reading[] {
  const readings: Reading[] = []
  nlp(text)
    .compute('root')
    .forEach((sentence) => {
      const [{ terms }] = sentence.json(TERMS) as [{ terms: Term[] }]
      const spoken = terms.map(({ normal, implicit }) => implicit || normal).join(' ')
      const firstOf = (matches: string[]) => matches.map((match) => bare(sentence.match(match).eq(0).text())).find(Boolean)
      const date = firstOf(DATES)
      const [, ours, deed = ours] = PROMISE.exec(spoken) ?? []
      const isDeed = deed !== undefined && !NO_DEED.test(deed) && !AT_ONCE.test(deed)
      const words = wordsOf(terms)
      readings.push({
        text: sentence.text().trim(),
        words,
        people: (sentence.match('(#Person|#ProperNoun)+').not('(#Place|#Organization|#Date|#Pronoun)').out('array') as string[]).map(bare),
        amount: bare(sentence.match(SUM).if(OF_MONEY).eq(0).text()) || firstOf(BARE_SUMS),
        date,
        figure: bare(sentence.match('(#Value|#Percent)+').not('(one|#Ordinal)').eq(0).text()) || undefined,
        isQuestion: /\?\W*$/.test(sentence.text()) || QUESTION.test(spoken),
        isPromise: isDeed || (!!date && ((deed !== undefined && !NO_DEED.test(deed)) || ASSURANCE.test(spoken))),
        isWish: WISH.test(spoken) && !ERRAND.test(spoken),
        isRefusal: REFUSAL.test(spoken),
        isComplaint: COMPLAINT.test(spoken.replaceAll(NO_TROUBLE, '')),
        isSmallTalk: words.length <= MAX_SMALL_TALK_WORDS && SMALL_TALK.test(spoken)
      })
    })
  return readings
}

function wordsOf(terms: Term[]): string[] {
  const words: string[] = []
  let isJoined = false
  for (const { normal, root, tags, post } of terms) {
    const isTelling = tags.some((tag) => TELLING_TAG.test(tag)) && !tags.some((tag) => EMPTY_TAG.test(tag))
    const word = root || normal
    // "Single sign-on" has nothing to do with signing.
    if (isJoined) words.push(`${words.pop() ?? ''}-${word}`)
    else if (isTelling && !EMPTY_WORD.test(word)) words.push(word)
    isJoined = post === '-'
  }
  return words
}

function bare(text: string): string {
  return text.replace(/[\s.,;:!?]+$/, '')
}
