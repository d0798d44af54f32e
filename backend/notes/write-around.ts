import * as Y from 'yjs'
import { NOTE_FRAGMENT } from '#packages/editor/schema/index.ts'

const LISTS = ['bulletList', 'orderedList', 'taskList']
const NUMBER = 'citationNumber'

/**
 * Writes a text anew into a note, around what people have made of the last one. A line is an item of a list with all that is below it, or
 * any other block.
 * - What somebody has added or changed stays where it is, with its heading, and so does a line that the new text has below the same one.
 * - What somebody has deleted stays away, unless nothing is left as it was written: then all of the text is wanted.
 * - A new line comes behind the one before it in the text, and behind what people have added there.
 *
 * From then on the note's references count from 1. Answers with the number that each had: in the text, or else in the note.
 */
export function writeAround(doc: Y.Doc, text: Y.XmlFragment): number[] {
  const note = doc.getXmlFragment(NOTE_FRAGMENT)
  /** The place of each line as it was written, by its id. Of a line that was deleted, too. */
  const written = doc.getMap<string>('writtenLines')
  const originOf = (line: Y.XmlElement) => (isBlank(line) ? undefined : written.get(idOf(line)))
  const isUntouched = (line: Y.XmlElement) => wordsAt(originOf(line)) === wordsOf(line)
  const wanted = placesOf(linesIn(text))
  const places = [...wanted.values()]

  const untouched = linesIn(note).filter(isUntouched).map(wordsOf)
  // A line that was cut and pasted has got another id, and older notes have no record of their lines.
  for (const [line, place] of placesOf(linesIn(note))) {
    const words = wordsAt(place)
    if (originOf(line) || untouched.includes(words!) || !places.some((one) => wordsAt(one) === words)) continue
    const [id, origin] = [...written].find(([, one]) => wordsAt(one) === words) ?? [idOf(line), place]
    written.delete(id)
    written.set(idOf(line), origin)
  }
  const isAnyLeft = linesIn(note).some(isUntouched)

  const missing = [...places]
  const removed: string[] = []
  let below: Y.XmlElement | undefined
  // An undo can have brought back what was written anew since, above that: the lower one stays.
  for (const line of linesIn(note).toReversed()) {
    // What people have written keeps its heading.
    const isNeeded = line.nodeName === 'heading' && below !== undefined && below.nodeName !== 'heading'
    if (isUntouched(line) && !takeFrom(missing, originOf(line)) && !isNeeded) {
      removed.push(wordsOf(line))
      written.delete(idOf(line))
      remove(line)
    } else if (!isBlank(line)) below = line
  }
  const known = isAnyLeft ? [...written.values()].map(wordsAt) : []
  // What has just stood below another heading is wanted, also if somebody deleted an earlier one.
  const newLines = new Set(linesIn(text).filter((line) => removed.includes(wordsOf(line)) || !takeFrom(known, wordsOf(line))))
  const isNew = (block: Y.XmlElement | undefined) => block !== undefined && linesOf(block).some((line) => newLines.has(line))

  const numbers = new Map<Y.XmlElement, number>()
  weave(note, elementsOf(text))
  return elementsOf(note)
    .flatMap(referencesIn)
    .map((reference, index) => {
      const number = numbers.get(reference) ?? numberOf(reference)
      if (numberOf(reference) !== index + 1) reference.setAttribute(NUMBER, (index + 1) as never)
      return number
    })

  function weave(parent: Y.XmlFragment, parts: Y.XmlElement[]): void {
    const rest = elementsOf(parent)
    let place: Y.XmlElement | undefined
    for (const [index, part] of parts.entries()) {
      const standing = rest.find((one) => standsFor(one, part))
      if (standing) {
        takeFrom(rest, standing)
        if (isList(part)) weave(standing, elementsOf(part))
        else if (isUntouched(standing)) noteNumbers(standing, part)
        place = standing
        // A heading that was deleted is needed again above something new.
      } else if (isNew(part) || (part.nodeName === 'heading' && isNew(parts[index + 1]))) place = insert(parent, part, place)
    }
  }

  function noteNumbers(standing: Y.XmlElement, part: Y.XmlElement): void {
    const current = referencesIn(part).map(numberOf)
    for (const [index, reference] of referencesIn(standing).entries()) numbers.set(reference, current[index]!)
  }

  function standsFor(one: Y.XmlElement, part: Y.XmlElement): boolean {
    if (!isList(part)) return originOf(one) === wanted.get(part)
    const heading = headingAt(wanted.get(linesOf(part)[0]!))
    return isList(one) && linesOf(one).some((line) => headingAt(originOf(line)) === heading)
  }

  function insert(parent: Y.XmlFragment, part: Y.XmlElement, place: Y.XmlElement | undefined): Y.XmlElement {
    const siblings = elementsOf(parent)
    let behind = place
    for (const next of siblings.slice(place ? siblings.indexOf(place) + 1 : 0)) {
      const isInText = linesOf(next).some((line) => places.includes(originOf(line)!))
      if (isInText || (next.nodeName === 'heading' && part.nodeName !== 'heading')) break
      if (!linesOf(next).every(isBlank)) behind = next
    }
    // What was deleted there comes back in its place when that is undone.
    let item = behind?._item ?? null
    for (let next = item ? item.right : parent._start; next?.deleted; next = next.right) item = next

    if (isList(part)) for (const line of linesOf(part)) if (!newLines.has(line)) remove(line)
    const copy = parent instanceof Y.XmlElement && parent.nodeName === 'taskList' ? asTask(part) : part.clone()
    parent.insertAfter(item, [copy])
    for (const [index, line] of linesOf(part).entries()) written.set(idOf(linesOf(copy)[index]!), wanted.get(line)!)
    return copy
  }
}

/** Any program can put anything into a shared note. What is no element stays where it is. */
function elementsOf(parent: Y.XmlFragment): Y.XmlElement[] {
  return parent.toArray().filter((child) => child instanceof Y.XmlElement)
}

const isList = ({ nodeName }: Y.XmlElement) => LISTS.includes(nodeName)
const linesOf = (block: Y.XmlElement) => (isList(block) ? elementsOf(block) : [block])
const linesIn = (note: Y.XmlFragment) => elementsOf(note).flatMap(linesOf)

/** An item goes by the id of its first paragraph. */
function idOf(line: Y.XmlElement): string {
  return line.getAttribute('id') ?? elementsOf(line)[0]?.getAttribute('id') ?? ''
}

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

/** What stands in a line, with its marks. A reference is the same under another number. */
function wordsOf(line: Y.XmlElement): string {
  return partsOf(line)
    .map((part) => (part instanceof Y.XmlElement ? `<${part.nodeName}>` : String(part)))
    .join('')
}

/** Where each line stands: its heading's words, and its own. */
function placesOf(lines: Y.XmlElement[]): Map<Y.XmlElement, string> {
  let heading = ''
  const places = new Map<Y.XmlElement, string>()
  for (const line of lines) {
    if (line.nodeName === 'heading') heading = wordsOf(line)
    places.set(line, `${heading}\n${wordsOf(line)}`)
  }
  return places
}

const headingAt = (place: string | undefined) => place?.slice(0, place.indexOf('\n'))
const wordsAt = (place: string | undefined) => place?.slice(place.indexOf('\n') + 1)

function referencesIn(block: Y.XmlElement): Y.XmlElement[] {
  return partsOf(block).filter((part) => part instanceof Y.XmlElement && part.nodeName === 'citationRef') as Y.XmlElement[]
}

const numberOf = (reference: Y.XmlElement) => Number(reference.getAttribute(NUMBER))

function isBlank(line: Y.XmlElement): boolean {
  const isText = ['paragraph', 'heading', 'listItem', 'taskItem'].includes(line.nodeName)
  return isText && !partsOf(line).some((part) => part instanceof Y.XmlText && part.length > 0)
}

function remove(line: Y.XmlElement): void {
  const parent = line.parent as Y.XmlFragment
  parent.delete(parent.toArray().indexOf(line))
  // No editor can show an empty list.
  if (parent instanceof Y.XmlElement && parent.length === 0) remove(parent)
}

function asTask(item: Y.XmlElement): Y.XmlElement {
  const task = new Y.XmlElement('taskItem')
  task.insert(
    0,
    elementsOf(item).map((child) => child.clone())
  )
  return task
}

/** Answers whether it was there. */
function takeFrom<Item>(list: Item[], item: Item): boolean {
  const index = list.indexOf(item)
  if (index >= 0) list.splice(index, 1)
  return index >= 0
}
