import * as Y from 'yjs'
import { NOTE_FRAGMENT } from '#packages/editor/schema/index.ts'

const LISTS = ['bulletList', 'orderedList', 'taskList']
const NUMBER = 'citationNumber'

/** What stands behind a reference with this number, in the note or in a text for it. */
export type SourceOf = (number: number) => string | undefined

/**
 * Writes a text anew into a note, around what people have made of the last one. A line is an item of a list with all that is below it, or
 * any other block.
 * - What somebody has added or changed stays where it is, with its heading. A changed line isn't written again as it was.
 * - A line that somebody has changed to what the text says by now is the text's own again.
 * - All else becomes what the text has. So a line that somebody has deleted comes back.
 * - What a line of somebody's own cites, such as two quotes that were joined, isn't quoted once more.
 * - A new line comes behind the one before it in the text, and behind what people have added there.
 *
 * From then on the note's references count from 1. Answers with the number that each had: in the text, or else in the note.
 */
export function writeAround(doc: Y.Doc, text: Y.XmlFragment, sourceOf: SourceOf = () => undefined): number[] {
  const note = doc.getXmlFragment(NOTE_FRAGMENT)
  const written = writtenIn(doc)

  const wanted = placesIn(text)
  /** What stands in the note for each line of the text, by its place. */
  const standing = new Map<string, Y.XmlElement>()
  const isFromText = (line: Y.XmlElement) => standing.get(placeOf(line)!) === line

  const before = linesIn(note).filter((line) => !isBlank(line))
  // Somebody can have put one line into another, too.
  const ownLines = before.filter((line) => !isAsWritten(line))
  const isChanged = (part: Y.XmlElement) => placeOf(part) !== undefined
  const changedParts = ownLines.flatMap((line) => [line, ...elementsWithin(line)]).filter(isChanged)
  const changed = new Set(changedParts.flatMap((part) => [wordsAt(placeOf(part)), wordsOf(part)]))
  /** Lines that the text has no more as they were, by what people have made of them, be it bold or not. */
  const corrected = new Map(
    ownLines.filter((line) => isChanged(line) && !wanted.has(placeOf(line)!)).map((line) => [wordsOf(line, plainText), line])
  )
  const sourcesOf = (line: Y.XmlElement) => referencesIn(line).flatMap((reference) => sourceOf(numberOf(reference)) ?? [])
  const cited = new Set(ownLines.flatMap(sourcesOf))
  // A quote that the text now has elsewhere is only moved, whoever else cites it.
  for (const line of before)
    if (isAsWritten(line) && !wanted.has(placeOf(line)!)) for (const source of sourcesOf(line)) cited.delete(source)
  // What was cut and pasted has got another id, and older notes have no record of their lines: those go by their words.
  // An undo can have brought back what was written again since, above that: the lower one stays.
  const known = new Map(before.map((line) => [placeOf(line) ?? wordsOf(line), line]))
  for (const [place, part] of wanted) {
    const candidates = [corrected.get(wordsOf(part, plainText)), known.get(place), known.get(wordsOf(part))]
    const line = candidates.find((one) => one && !isFromText(one))
    if (line) settle(place, line)
    else if (changed.has(wordsOf(part)) || sourcesOf(part).some((source) => cited.has(source))) wanted.delete(place)
  }

  let lines = linesIn(note)
  let latestIndex = 0
  let above: Y.XmlElement | undefined
  for (const [place, part] of wanted) {
    const line = standing.get(place) ?? insert(part, above)
    settle(place, line)
    // Somebody can have moved it to below another heading.
    if (isHeading(part) || isInOneSection(line, above)) above = line
  }

  let below: Y.XmlElement | undefined
  const outdated: Y.XmlElement[] = []
  for (const line of lines.filter((line) => !isBlank(line)).toReversed()) {
    const isNeeded = isHeading(line) && below && !isHeading(below)
    if (isFromText(line) || !isAsWritten(line) || isNeeded) below = line
    else {
      written.delete(idOf(line))
      outdated.push(line)
    }
  }
  remove(outdated)
  lines = linesIn(note)

  // In the text, the references of a line that stays have other numbers.
  const inText = (line: Y.XmlElement) => (isAsWritten(line) && wanted.get(placeOf(line)!)) || line
  const numbers = lines.flatMap((line) => referencesIn(inText(line)).map(numberOf))
  for (const [index, reference] of lines.flatMap(referencesIn).entries()) {
    if (numberOf(reference) !== index + 1) reference.setAttribute(NUMBER, (index + 1) as never)
  }
  return numbers

  function settle(place: string, line: Y.XmlElement): void {
    standing.set(place, line)
    if (placeOf(line) !== place) written.set(idOf(line), place)
  }

  /** Where a line stands: most often right behind the one that was looked for last. */
  function indexOf(line: Y.XmlElement | undefined): number {
    if (!line) return -1
    const index = lines.indexOf(line, latestIndex)
    return (latestIndex = index < 0 ? lines.indexOf(line) : index)
  }

  /** Whether two lines stand below the same heading of the text. People can have put others between them. */
  function isInOneSection(line: Y.XmlElement, other: Y.XmlElement | undefined): boolean {
    const [from, to] = [indexOf(other), indexOf(line)].toSorted((a, b) => a - b) as [number, number]
    return !lines.slice(from + 1, to + 1).some((one) => isHeading(one) && isFromText(one))
  }

  function insert(part: Y.XmlElement, above: Y.XmlElement | undefined): Y.XmlElement {
    let behind = above
    for (let index = indexOf(above) + 1; index < lines.length; index++) {
      const next = lines[index]!
      const isElsewhere = isHeading(next) || (listOf(behind) && listOf(behind) !== listOf(next))
      if (isFromText(next) || (isElsewhere && !isHeading(part))) break
      if (!isBlank(next)) behind = next
    }

    const line = putBehind(note, part, behind)
    const list = listOf(behind)
    // What is no item comes behind the whole list.
    const last = list && listOf(line) !== list ? lines.findLast((one) => listOf(one) === list) : behind
    lines.splice(indexOf(last) + 1, 0, line)
    return line
  }
}

/**
 * Brings back the lines that were taken out when a note was written anew, but that somebody without a connection had changed or added. It
 * takes what the document was before each time, and that late change.
 */
export function bringBack(doc: Y.Doc, former: Uint8Array[], late: Uint8Array): void {
  const note = doc.getXmlFragment(NOTE_FRAGMENT)
  const written = writtenIn(doc)
  const lines = linesIn(note)
  const standing = new Map(lines.map((line) => [idOf(line), line]))
  /** The lines with the same words, the first of them last. */
  const byWords = new Map<string, Y.XmlElement[]>(lines.map((line) => [wordsOf(line), []]))
  for (const line of lines.toReversed()) byWords.get(wordsOf(line))!.push(line)
  // A line that a colleague has deleted is still among those written. Of all others, only their last state counts.
  const settled = new Set([...written.keys(), ...standing.keys()])
  for (const before of former.toReversed()) {
    const past = new Y.Doc()
    const pastLines = () => linesIn(past.getXmlFragment(NOTE_FRAGMENT))
    Y.applyUpdate(past, before)
    const known = new Set(pastLines().map(idOf))
    Y.applyUpdate(past, late)
    let above: Y.XmlElement | undefined
    for (const line of pastLines()) {
      const id = idOf(line)
      const place = placeOf(line)
      const isTyped = place ? !isAsWritten(line) : !known.has(id)
      if (isTyped && !isBlank(line) && !settled.has(id)) {
        const moved = place === undefined ? undefined : byWords.get(wordsAt(place)!)?.pop()
        // Their numbers stand for something else by now.
        remove(referencesIn(line))
        standing.set(id, putBehind(note, line, moved ?? above))
        if (place) written.set(id, place)
        if (moved) {
          standing.delete(idOf(moved))
          remove([moved])
        }
      }
      settled.add(id)
      above = standing.get(id) ?? above
    }
  }
}

export const lineIdsIn = (doc: Y.Doc) => new Set(linesIn(doc.getXmlFragment(NOTE_FRAGMENT)).map(idOf))

/**
 * Makes a change of somebody's. An undo brings a line back as it was before the text was written anew. It goes when that has written it
 * again, and if it stays, its references get the numbers that they have by now. It takes the lines that stood when that was done.
 */
export function settleReturned(doc: Y.Doc, numbered: Set<string>, change: () => void): void {
  const writtenLines = () =>
    linesIn(doc.getXmlFragment(NOTE_FRAGMENT)).flatMap((line) => {
      const place = placeOf(line)
      return place && !isBlank(line) ? [{ place, line, numbers: referencesIn(line).map(numberOf) }] : []
    })

  const before = writtenLines()
  const stood = new Set(before.map(({ line }) => line))
  change()
  const now = writtenLines()
  const returned = now.filter(({ line }) => !stood.has(line))
  if (returned.length === 0) return
  const byPlace = new Map(before.toReversed().map((one) => [one.place, one]))
  const standing = new Set(now.map(({ line }) => line))
  /** In how many lines each number stands. */
  const uses = new Map<number, number>()
  for (const { numbers } of now) for (const number of new Set(numbers)) uses.set(number, (uses.get(number) ?? 0) + 1)
  doc.transact(() => {
    for (const { place, line } of returned) {
      const known = byPlace.get(place)
      if (!known) {
        if (numbered.has(idOf(line))) continue
        // The text has the line no more, and its numbers can stand for something else by now.
        for (const reference of referencesIn(line)) if (uses.get(numberOf(reference))! > 1) remove([reference])
        continue
      }
      for (const [index, reference] of referencesIn(line).entries()) {
        const number = known.numbers[index] ?? numberOf(reference)
        if (number !== numberOf(reference)) reference.setAttribute(NUMBER, number as never)
      }
      const double = standing.has(known.line) && [line, known.line].find((one) => wordsOf(one) === wordsAt(place))
      if (double) remove([double])
    }
  })
}

/** An item goes on in the list that stands there. */
function putBehind(note: Y.XmlFragment, part: Y.XmlElement, behind: Y.XmlElement | undefined): Y.XmlElement {
  const block = listOf(behind) ?? behind
  const list = listOf(part) && (listIn(block) ?? listIn(block ? block.nextSibling : note.firstChild))
  const line = listOf(part) ? asItem(part, list) : part.clone()
  if (list) list.insertAfter(list === block ? behind! : null, [line])
  else note.insertAfter(block ?? null, [listOf(part) ? asList(line) : line])
  return line
}

/** Any program can put anything into a shared note, also in place of an id, a number or a text. What is no element stays where it is. */
function elementsOf(parent: Y.XmlFragment): Y.XmlElement[] {
  return parent.toArray().filter((child) => child instanceof Y.XmlElement)
}

const isHeading = ({ nodeName }: Y.XmlElement) => nodeName === 'heading'
const isList = ({ nodeName }: Y.XmlElement) => LISTS.includes(nodeName)
const listIn = (place: unknown) => (place instanceof Y.XmlElement && isList(place) ? place : undefined)
const listOf = (line: Y.XmlElement | undefined) => (line?.parent instanceof Y.XmlElement ? line.parent : undefined)
const linesOf = (block: Y.XmlElement) => (isList(block) ? elementsOf(block) : [block])
const linesIn = (note: Y.XmlFragment) => elementsOf(note).flatMap(linesOf)

/** An item goes by the id of its first paragraph. */
function idOf(line: Y.XmlElement): string {
  const id: unknown = line.getAttribute('id') ?? elementsOf(line)[0]?.getAttribute('id')
  return typeof id === 'string' ? id : ''
}

/** The place of each line in the text that it was written from, by its id. */
const writtenIn = (doc: Y.Doc) => doc.getMap('writtenLines')

function placeOf(line: Y.XmlElement): string | undefined {
  const place = writtenIn(line.doc!).get(idOf(line))
  return typeof place === 'string' ? place : undefined
}

const wordsAt = (place: string | undefined) => place?.slice(place.indexOf('\n') + 1)
const isAsWritten = (line: Y.XmlElement) => wordsAt(placeOf(line)) === wordsOf(line)

/** All that is in a block, which may be deeper than functions can call one another. */
function partsOf(block: Y.XmlElement): unknown[] {
  const parts: unknown[] = []
  const rest: unknown[] = block.toArray().toReversed()
  while (rest.length > 0) {
    const part = rest.pop()
    parts.push(part)
    if (part instanceof Y.XmlElement) for (const child of part.toArray().toReversed()) rest.push(child)
  }
  return parts
}

/** What stands in a line, with its marks. A reference is the same under another number, and nobody sees a space at the end. */
function wordsOf(line: Y.XmlElement, textOf = markedText): string {
  return partsOf(line)
    .map((part) => (part instanceof Y.XmlElement ? `<${part.nodeName}>` : textOf(part)))
    .join('')
    .trimEnd()
}

function markedText(part: unknown): string {
  try {
    return String(part)
  } catch {
    // A mark can hold what is no text. The line then counts as changed.
    return '?'
  }
}

const plainText = (part: unknown) => (part instanceof Y.XmlText ? Y.Text.prototype.toString.call(part) : '')

/** Each line by its place: its heading's words, and its own. White space before them, which stays short, tells equal ones apart. */
function placesIn(text: Y.XmlFragment): Map<string, Y.XmlElement> {
  let heading = ''
  const places = new Map<string, Y.XmlElement>()
  const counts = new Map<string, number>()
  for (const line of linesIn(text)) {
    if (isHeading(line)) heading = wordsOf(line)
    const place = `${heading}\n${wordsOf(line)}`
    const count = counts.get(place) ?? 0
    counts.set(place, count + 1)
    places.set('\t'.repeat(count / 100) + ' '.repeat(count % 100) + place, line)
  }
  return places
}

const elementsWithin = (block: Y.XmlElement) => partsOf(block).filter((part) => part instanceof Y.XmlElement)
const referencesIn = (block: Y.XmlElement) => elementsWithin(block).filter(({ nodeName }) => nodeName === 'citationRef')

function numberOf(reference: Y.XmlElement): number {
  const number: unknown = reference.getAttribute(NUMBER)
  return typeof number === 'number' ? number : 0
}

function isBlank(line: Y.XmlElement): boolean {
  const isText = ['paragraph', 'heading', 'listItem', 'taskItem'].includes(line.nodeName)
  return isText && !partsOf(line).some((part) => part instanceof Y.XmlText && part.length > 0)
}

/** A deletion by its place would walk through the whole parent. */
function remove(lines: Y.XmlElement[]): void {
  lines[0]?.doc?.transact((change) => {
    for (const line of lines) line._item!.delete(change)
  })
  // No editor can show an empty list.
  const emptied = new Set(lines.flatMap(({ parent }) => (parent instanceof Y.XmlElement && parent.length === 0 ? [parent] : [])))
  if (emptied.size > 0) remove([...emptied])
}

function asItem(line: Y.XmlElement, list: Y.XmlElement | undefined): Y.XmlElement {
  const item = new Y.XmlElement(list?.nodeName === 'taskList' ? 'taskItem' : 'listItem')
  item.insert(
    0,
    elementsOf(line).map((child) => child.clone())
  )
  return item
}

function asList(item: Y.XmlElement): Y.XmlElement {
  const list = new Y.XmlElement('bulletList')
  list.setAttribute('id', crypto.randomUUID())
  list.insert(0, [item])
  return list
}
