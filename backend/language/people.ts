/*
 * Finds the people in a sentence and labels each by name, by role or by both. peopleIn collects
 * roles and names separately, as mentions with their place in the text, sorts them by that place
 * and joins neighbours that describe one person. Names come from known first names in any case, or
 * from capitals that withoutOpening and isName do not put down to something else. The places must
 * stay those of the original text, because both the joining and the check of the words before a
 * name cut the text by them.
 */
import { capitalised } from './sentences.ts'
import { contentWords } from './topics.ts'

/** Common first names that mean nothing else. A recogniser writes them like any other word. */
const FIRST_NAMES = new Set(
  `aaron adam adrian agnes ahmed alan albert alex alexander alice alicia amanda amelia amy ana andre andrea andrew andy angela anita ann anna anne
  anthony antonio arthur barbara beatrice ben benjamin bernard beth betty brandon brenda brian bruce carla carlos carmen carol caroline catherine
  cathy charles charlotte chris christian christina christine christopher claire clara claudia craig cynthia dan daniel daniela david deborah denise
  dennis diana diane donald donna doris dorothy douglas edward elena elizabeth ellen emily emma eric erica erik ernest eva evelyn felix fiona
  frances francis frederick gabriel gary george gerald gloria gordon greg gregory hannah harold harry hans heather helen henry howard hugo ian
  ingrid irene isabel jacob james jan jane janet jason jeff jeffrey jennifer jenny jeremy jessica jim joan joe johan john jonathan jose joseph
  joshua juan judith judy julia julian julie justin karen karl kate katherine kathleen keith kelly kenneth kevin kim klaus kyle larry laura
  lauren laurie leah leo leon leonard lewis linda lisa liz louis louise lucas lucy luis luke lynn marco marcus margaret maria marie marion
  martha martin martina mary matt matthew melissa michael michelle miguel mike mohammed monica monika nancy natalie nathan nicholas nicole nina
  oliver olivia oscar pamela patricia patrick paul paula pedro peter philip rachel ralph raymond rebecca richard robert roberta roger ronald
  rosa roy russell ruth ryan samantha samuel sandra sara sarah scott sean sebastian sharon shirley simon sofia sophia sophie stefan stephanie
  stephen steve steven stuart susan suzanne sylvia teresa theresa thomas tim timothy tina todd tom tony valerie vanessa victor victoria
  vincent virginia walter wayne wendy william yvonne`.split(/\s+/)
)

/**
 * The longer titles stand first, since the first alternative that fits wins: "finance director"
 * must not end as "finance".
 */
const ROLE =
  /\b(?:chief \w+(?: officer)?|(?:(?:finance|financial|managing|executive|sales|operations|technical|general|purchasing|marketing|regional|plant|office|hr|human resources|security|legal|procurement) )?(?:director|manager|officer|team|department)|head of \w+|works council|council|committee|(?:vice )?president|procurement|purchasing|board|ceo|cfo|cto|boss|owner|finance|legal|lawyers?)\b/gi
const CALENDAR_WORD =
  /^(?:i|(?:mon|tues|wednes|thurs|fri|satur|sun)day|january|february|march|april|may|june|july|august|september|october|november|december|christmas|easter)$/i
/** After these a capital is that of a place, a firm or a feast: "in Leeds", "our German site". */
const BEFORE_NO_PERSON = /\b(?:in|at|from|before|after|until|since|near|the|an?|my|our|your|their)\s$/i
/** What stands between a name and the role that explains it. */
const APPOSITION = /^(?:[,.]? (?:(?:who|he|she|that)(?: is|'s) )?(?:our|the|my|their)(?: new)?|,)? $/i

/**
 * It has a name, a role or, once joined, both. The end is the place just behind the last
 * character.
 */
interface Mention {
  name?: string
  role?: string
  start: number
  end: number
}

/** The people whom a sentence speaks of, by name, by role or both: "Martin (finance director)". */
export function peopleIn(text: string): string[] {
  const roles = [...text.matchAll(ROLE)].map<Mention>(({ 0: role, index }) => ({
    role: roleName(role),
    start: index,
    end: index + role.length
  }))
  // A capitalised title such as "Board" also looks like a name. Whatever starts inside a role is
  // therefore dropped from the names.
  const isRole = (place: number) => roles.some(({ start, end }) => start <= place && place < end)
  // The first alternative takes a run of capitalised words as one name; the second takes any other
  // word singly, so that a first name in small letters is found too.
  const names = [...text.matchAll(/\p{Lu}[\p{L}-]*(?: \p{Lu}[\p{Ll}-]+)*|\p{L}[\p{L}-]*/gu)]
    .map(withoutOpening)
    .filter(({ name, start }) => !isRole(start) && isName(name, text.slice(0, start)))
  const mentions = [...roles, ...names.map<Mention>(({ name, start }) => ({ name: capitalised(name), start, end: start + name.length }))]

  const people: Mention[] = []
  // The roles stand before the names in the list, so without sorting the text between two
  // neighbours could not be cut out.
  for (const mention of mentions.sort((one, other) => one.start - other.start)) {
    const last = people.at(-1)
    // One of the two must bring the name and the other the role, with nothing but an apposition
    // between them. In "Martin, our new finance director" the gap is ", our new ", which gives
    // "Martin (finance director)". Two names in a row stay two people.
    const isSame =
      last && !(last.name && mention.name) && !(last.role && mention.role) && APPOSITION.test(text.slice(last.end, mention.start))
    // The joined mention reaches to the end of the second one, so the next gap is measured from
    // there.
    if (isSame) Object.assign(last, { ...last, ...mention, start: last.start })
    else people.push({ ...mention })
  }
  // Only equal labels fall together: "Martin" and "Martin (finance director)" remain two entries.
  return [...new Set(people.map(({ name, role }) => (name && role ? `${name} (${role})` : (name ?? role ?? ''))))]
}

/** "Only Ngozi": the first word of a sentence has its capital from there, and may be none of the name. */
function withoutOpening({ 0: words, index }: RegExpExecArray): { name: string; start: number } {
  const [first = '', ...rest] = words.split(' ')
  // Only a run of several words at the very start can lose its first word, and only if
  // contentWords finds nothing in it. For "Only Ngozi" the name then starts at 5, behind four
  // letters and a space.
  const isOpening = index === 0 && rest.length > 0 && contentWords(first).length === 0
  return isOpening ? { name: rest.join(' '), start: first.length + 1 } : { name: words, start: index }
}

function isName(words: string, before: string): boolean {
  const [first = '', ...rest] = words.split(' ')
  // A known first name needs no capital and may follow any word, so this comes before the stricter
  // tests.
  if (FIRST_NAMES.has(first.toLowerCase())) return true
  // A single word at the beginning of a sentence has a capital anyway.
  const isMarked = before !== '' || rest.length > 0
  // Any other name needs a capital with a small letter behind it, which leaves out abbreviations.
  // "We met Ngozi" passes, while "in Leeds" fails by the word before it.
  return isMarked && /^\p{Lu}\p{Ll}+/u.test(first) && !CALENDAR_WORD.test(first) && !BEFORE_NO_PERSON.test(before)
}

function roleName(role: string): string {
  // One spelling for each role lets "Board" and "board" count as the same; "ceo" becomes "CEO".
  return /^c.o$/i.test(role) ? role.toUpperCase() : role.toLowerCase()
}
