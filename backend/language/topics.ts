const MAX_TOPICS = 3
/** After these comes a thing; after others, such as "to" and "can", often only what is done. */
const BEFORE_THING =
  /^(?:an?|the|our|your|my|their|his|her|its|this|these|those|any|some|no|each|every|new|more|of|for|in|on|at|by|from|with|without|about|one|two|three|four|five|six|seven|eight|nine|ten|\w+teen|\w+ty|hundred|thousand)$/i

/** Words that say nothing about what a conversation is about. */
const FILLERS = new Set(
  `a about actually after again all also always am an and another any anything are around as ask at away back be because been before being
  best better between big bit both but by call called came can cannot come comes coming could couldn't day days did didn't different do
  does doesn't doing don't done down each either else end enough even ever every everybody everyone everything exactly far few fine first
  for from fun get gets getting give go goes going gone good got great guess had half happy hard has have haven't having he he's hear hello
  help her here here's hey hi him his hold honestly how i i'd i'll i'm i've if in instead into is isn't it it's its just keep kind know
  last later least less let let's like little long look looking lot made main make makes making many may maybe me mean means meet
  meeting might mind minute minutes month months more morning most mostly much must my need needs never new next nice no nobody not nothing
  now of off okay old on once one ones only open or other our ours out over own part people perfect perhaps please point pretty probably put
  question quick quickly quite rather read ready real really right said same say saying says see seen send sense sent set share she should
  show side since small so some somebody someone something soon sorry sounds spend still stop such sure take takes talk talked tell
  than thank thanks that that's the their them then there there's these they they're they've thing things think this those though three through
  time times to today together told tomorrow too took tried try trying two under until up us use used using usually very want wanted
  wants was wasn't way we we'd we'll we're we've week weeks well went were what what's when where whether which while who whole why will
  with within without won't work worked working works worth would wouldn't yeah year years yep yes yesterday yet you you'd you'll you're you've your yours
  january february march april june july august september october november december
  four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen twenty thirty forty fifty sixty
  seventy eighty ninety hundred thousand million happen happens happened euro euros dollar dollars pound pounds percent people person monday tuesday wednesday thursday friday saturday sunday afternoon early late side start started starts goodbye bye second third write writes written change changes changed number
  wrong ask asked hand expect expected add added company companies colleague colleagues customer customers hour hours
  fourth fifth sixth seventh eighth ninth tenth eleventh twelfth thirteenth fourteenth fifteenth twentieth thirtieth`.split(/\s+/)
)

export function contentWords(text: string): string[] {
  const words =
    text
      .toLowerCase()
      .replaceAll('’', "'")
      .match(/\p{L}[\p{L}'-]*/gu) ?? []
  return words.filter((word) => word.length > 2 && !FILLERS.has(word))
}

/**
 * The phrases that a conversation keeps coming back to, the most frequent first: two words where they stand together, else one.
 * The names of those who spoke are no topics.
 */
export function topicsOf(sentences: string[], names: string[]): string[] {
  const phrases = new Map<string, { phrase: string; weight: number; times: number; isThing: boolean }>()
  const count = (phrase: string, weight: number, isThing: boolean) => {
    const key = phrase.split(' ').map(stem).join(' ')
    const known = phrases.get(key) ?? { phrase, weight: 0, times: 0, isThing: false }
    // A name has its capital also where it does not begin a sentence.
    const written = /\p{Lu}/u.test(phrase) ? phrase : known.phrase
    const { weight: before, times } = known
    phrases.set(key, { phrase: written, weight: before + weight, times: times + 1, isThing: known.isThing || isThing })
  }
  const nameWords = new Set(names.flatMap((name) => name.toLowerCase().split(' ')))
  const isTopic = (word: string) => contentWords(word)[0] === word.toLowerCase() && !nameWords.has(word.toLowerCase())

  for (const run of sentences.flatMap((sentence) => sentence.split(/[^\p{L}'’\s-]+/u))) {
    const words = run.trim().split(/\s+/)
    for (const [index, word] of words.entries()) {
      if (!isTopic(word)) continue
      const [before = '', next = ''] = [words[index - 1], words[index + 1]]
      // The first word of a sentence has its capital from there.
      const written = index === 0 ? word.toLowerCase() : word
      const isPartOfName = [before, next].some((other) => /^\p{Lu}\p{Ll}/u.test(other))
      count(isPartOfName ? word.toLowerCase() : written, 1, index === 0 || BEFORE_THING.test(before))
      // Words that stand together say more than each alone.
      if (isTopic(next)) count(`${written} ${next}`, 3, true)
    }
  }

  const topics: string[] = []
  const stems = new Set<string>()
  const repeated = [...phrases]
    .filter(([, { times, isThing }]) => times > 1 && isThing)
    .sort(([, one], [, other]) => other.weight - one.weight)
  for (const [key, { phrase }] of repeated) {
    const parts = key.split(' ')
    if (topics.length === MAX_TOPICS || parts.some((part) => stems.has(part))) continue
    topics.push(phrase)
    for (const part of parts) stems.add(part)
  }
  return topics
}

/** The words with which a text begins, up to the first that says nothing: "trade fair" of "trade fair in April". */
export function leadingTopic(text: string): string {
  const words = text.split(' ')
  const end = words.findIndex((word) => contentWords(word).length === 0)
  const topic = words.slice(0, end < 0 ? words.length : end).join(' ')
  return topic.replace(/[^\p{L}]+$/u, '')
}

/** The same for "shift" and "Shifts". */
export function stem(word: string): string {
  return word.toLowerCase().replace(/(?<=\w{3}[^s])s$/, '')
}
