import { contentWords, topicsOf } from './topics.ts'

/** Something that somebody said. */
export interface Said {
  speaker: string | null
  text: string
  /** From the beginning of the meeting. */
  startMs: number
}

export interface Summary {
  title: string
  /** Who talked about what, in a sentence. */
  gist: string
  /** The same with the first next step. */
  quickTake: string
  speakers: string[]
  /** What was said about the things that the meeting was about, in the order of the meeting. */
  keyPoints: Said[]
  /** What somebody promised or asked for. */
  nextSteps: Said[]
}

const MAX_KEY_POINTS = 5
const MAX_NEXT_STEPS = 6
const MIN_WORDS = 5

const PROMISE = /\b(i'll|i will|i'm going to|we'll|we will|let's|let me|can you|could you|would you|please|you'll)\b/i
const TASK =
  /\b(send|share|schedule|set up|book|prepare|draft|write|call|email|check|confirm|review|introduce|invite|follow up|get back|come back|put together|bring|talk to|ask|update|sign|loop in|walk|meet|finish)\b/i

/** A recogniser writes no question marks. */
const QUESTION =
  /^((okay|and|so|but) )*((who|how (many|much|long|often))\b|((what|when|where|which|why|how) )?(is|are|do|does|did|can|could|would|will|have|has) (you|we|they|i|it|he|she|there|that|this|your|our|the)\b)/i

/** Tells what a meeting was about from nothing but its own words: who spoke, the sentences that matter, the next steps named in them. */
export function summarise(transcript: Said[]): Summary {
  const sentences = transcript.flatMap(splitSentences)
  const speakers = [...new Set(sentences.flatMap(({ speaker }) => speaker ?? []))]
  const topics = topicsOf(
    sentences.map(({ text }) => text),
    speakers
  )
  const nextSteps = sentences.filter(({ text }) => isNextStep(text)).slice(0, MAX_NEXT_STEPS)
  const gist = gistOf(speakers, topics)
  return {
    title: titleOf(topics, sentences),
    gist,
    quickTake: withNextStep(gist, nextSteps),
    speakers,
    keyPoints: keyPointsOf(sentences, nextSteps),
    nextSteps
  }
}

/** One segment of speech can hold several sentences. */
export function splitSentences(said: Said): Said[] {
  const texts = said.text.split(/(?<=[.?!…])\s+(?=\S)/).map((text) => text.trim())
  return texts.filter(Boolean).map((text) => ({ ...said, text }))
}

function keyPointsOf(sentences: Said[], nextSteps: Said[]): Said[] {
  const weights = new Map<string, number>()
  for (const word of sentences.flatMap(({ text }) => contentWords(text))) weights.set(word, (weights.get(word) ?? 0) + 1)
  const score = ({ text }: Said) => {
    const words = new Set(contentWords(text))
    const weight = [...words].reduce((sum, word) => sum + (weights.get(word) ?? 0), /\d/.test(text) ? 3 : 0)
    return weight / Math.sqrt(words.size + 4)
  }
  const statements = sentences.filter((said) => isStatement(said) && !nextSteps.includes(said))
  // Small talk has no figures, and no words that come back.
  const telling = statements.filter(({ text }) => {
    const words = contentWords(text)
    return /\d/.test(text) || (words.length > 1 && words.some((word) => weights.get(word) !== 1))
  })
  const best = (telling.length > 0 ? telling : statements)
    .map((said) => ({ said, score: score(said) }))
    .sort((one, other) => other.score - one.score)
    .slice(0, MAX_KEY_POINTS)
    .map(({ said }) => said)
  return sentences.filter((said) => best.includes(said))
}

export function isNextStep(text: string): boolean {
  return PROMISE.test(text) && TASK.test(text)
}

export function isQuestion(text: string): boolean {
  return text.endsWith('?') || QUESTION.test(text)
}

function isStatement({ text }: Said): boolean {
  return !isQuestion(text) && text.split(/\s+/).length >= MIN_WORDS
}

function titleOf(topics: string[], sentences: Said[]): string {
  const [first, second] = topics
  const title = first && second ? `${first} and ${second}` : (first ?? sentences[0]?.text.split(/\s+/).slice(0, 6).join(' ') ?? '')
  return title.charAt(0).toUpperCase() + title.slice(1)
}

function gistOf(speakers: string[], topics: string[]): string {
  const who = speakers.length > 0 ? joinNames(speakers) : 'The participants'
  return topics.length > 0 ? `${who} talked about ${joinNames(topics)}.` : `${who} spoke briefly.`
}

function withNextStep(gist: string, [nextStep]: Said[]): string {
  return nextStep ? `${gist} Next step${nextStep.speaker ? `, from ${nextStep.speaker}` : ''}: ${nextStep.text}` : gist
}

export function joinNames(names: string[]): string {
  return names.length > 1 ? `${names.slice(0, -1).join(', ')} and ${names.at(-1)}` : (names[0] ?? '')
}
