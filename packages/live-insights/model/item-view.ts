/*
 * Turns an item of a slot into plain values for the page, with trimmed texts and with states,
 * kinds and actions from the known vocabulary. itemView gathers the fields and the quotes first,
 * because the content signature is built from those finished results and not from the raw item.
 * Words outside the vocabulary fall back to a default or drop out. The functions keep no state
 * between calls.
 */
import type { AgentEvidence, AgentFieldDefinition, AgentItem, AgentItemField, AgentSlot } from '../view/agent-view.ts'
import {
  AGREED_VALUES,
  FIELD_KINDS,
  ITEM_ACTIONS,
  ITEM_STATES,
  NOT_AGREED_VALUES,
  oneOf,
  REVIEW_STATUSES,
  type FieldKind,
  type ItemAction,
  type ItemState,
  type ReviewStatus
} from '../view/vocabulary.ts'

export interface FieldView {
  key: string
  label: string
  kind: FieldKind
  isList: boolean
  values: string[]
  /** The answer of an agreement field. */
  agreed: boolean | null
}

export interface Quote {
  text: string
  /** The time in the call at which it ends. */
  endMs: number | null
}

/** An item as the page shows it. */
export interface ItemView {
  id: string
  entry: number
  version: number
  slotKey: string
  slotLabel: string
  slotIndex: number
  state: ItemState | null
  summary: string | null
  fields: FieldView[]
  quotes: Quote[]
  reviewStatus: ReviewStatus | null
  actions: ItemAction[]
  /** Equal for equal content. A review doesn't change it. */
  contentSignature: string
}

export function itemView(slot: AgentSlot, slotIndex: number, item: AgentItem, canEdit: boolean): ItemView {
  // A slot without states gives null, whatever the item says. An unknown or absent state in a slot
  // with states becomes "inferred".
  const state = slot.has_states ? (oneOf(ITEM_STATES, item.state) ?? 'inferred') : null
  const summary = item.summary?.trim() || null
  const fields = itemFields(slot, item)
  const quotes = quotesOf(item.evidence)
  // Entry, version, review status and the times of quotes stay out, so a change in these alone
  // leaves the signature as it was.
  const content = [state, summary, fields.map(({ key, values, agreed }) => [key, values, agreed]), quotes.map(({ text }) => text)]
  return {
    id: item.id,
    entry: item.entry,
    version: item.version,
    slotKey: slot.key,
    slotLabel: slot.name,
    slotIndex,
    state,
    summary,
    fields,
    quotes,
    reviewStatus: oneOf(REVIEW_STATUSES, item.review_status),
    actions: canEdit ? [...new Set(item.actions)].flatMap((action) => oneOf(ITEM_ACTIONS, action) ?? []) : [],
    contentSignature: JSON.stringify(content)
  }
}

/** The slot's fields, filled or not, then those that only the item has. */
function itemFields(slot: AgentSlot, item: AgentItem): FieldView[] {
  // A declared field that the item doesn't fill passes undefined on, which becomes null and then
  // an empty list of values.
  const declared = slot.fields.map((field) => fieldView(field, item.fields.find(({ key }) => key === field.key)?.value))
  const undeclared = item.fields.filter((field) => !slot.fields.some(({ key }) => key === field.key))
  return [...declared, ...undeclared.map((field) => fieldView(field, field.value))]
}

export function fieldView({ key, name, type }: AgentFieldDefinition, value: AgentItemField['value'] = null): FieldView {
  // Takes one "[]" off the end: "agreement[]" gives the kind "agreement" with isList true. An
  // unknown type such as "money" is read as text.
  const kind = oneOf(FIELD_KINDS, type.replace(/\[\]$/, '')) ?? 'text'
  const field: FieldView = { key, label: name, kind, isList: type.endsWith('[]'), values: [], agreed: null }
  for (const entry of value === null ? [] : [value].flat()) {
    const text = String(entry).trim()
    const agreed = kind === 'agreement' ? agreementIn(text) : null
    // The last recognised answer wins. Text that is neither yes nor no, such as a condition, stays
    // visible as a value.
    if (agreed !== null) field.agreed = agreed
    else if (text) field.values.push(text)
  }
  return field
}

function agreementIn(text: string): boolean | null {
  const answer = text.toLowerCase()
  if (AGREED_VALUES.includes(answer)) return true
  return NOT_AGREED_VALUES.includes(answer) ? false : null
}

function quotesOf(evidence: AgentEvidence[]): Quote[] {
  const quotes = evidence.map(({ quote, end_ms }) => ({ text: quote?.trim() ?? '', endMs: end_ms ?? null })).filter(({ text }) => text)
  // The key holds text and time, so equal words said at two times remain two quotes.
  return [...new Map(quotes.map((quote) => [JSON.stringify(quote), quote])).values()]
}
