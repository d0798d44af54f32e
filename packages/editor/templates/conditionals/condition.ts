/*
 * Defines what a condition is and carries it between its three forms: node attributes, `data-`
 * attributes in markup, and a summary in words. Inline and block conditionals share
 * `conditionalBlockAttributes`, so both are stored alike. Markup is read leniently: what is absent
 * or cannot be parsed falls back to a default instead of failing.
 */
import type { Attributes } from '@tiptap/core'
import { translate } from '#packages/i18n/index.ts'
import type { TemplateVariable } from '../tokens/variable-token.ts'

export type ConditionalOperator = 'EQUALS' | 'CONTAINS' | 'INCLUDES_ANY' | 'IS_EMPTY' | 'IS_NOT_EMPTY'

export interface Condition {
  field: string
  operator: ConditionalOperator
  /** For "EQUALS" and "CONTAINS". */
  value: string | null
  /** For "INCLUDES_ANY". */
  values: string[] | null
}

/** What the host's editor of conditions is opened with. Only an inline conditional has branch texts. */
export interface ConditionalPopoverRequest {
  targetElement: HTMLElement
  initialField: string
  initialOperator: ConditionalOperator
  initialValue: string | null
  initialValues: string[] | null
  initialIfContent: string
  initialElseContent: string
  showBranchInputs?: false
  onSave: (saved: Condition & { ifContent?: string; elseContent?: string }) => void
  onCancel: () => void
  onDelete: () => void
}

export interface ConditionalOptions {
  onConditionalBlockInserted?: (inserted: Pick<Condition, 'operator' | 'field'>) => void
  /** For the host's own editor of conditions. */
  getVariables: () => TemplateVariable[]
  /** Without it, a condition cannot be edited. */
  isAdvPersonalizationEnabled: boolean
  /** Where it answers null, the default summary shows. */
  formatConditionalSummary: ((condition: Condition) => string | null) | null
  /** Answers the function that closes what it has opened. */
  openConditionalPopover?: (request: ConditionalPopoverRequest) => () => void
}

/**
 * `randomUUID` is there only in secure contexts. Elsewhere the id is made of the time and up to
 * eight random base-36 characters, `slice(2, 10)` having cut off the leading "0.".
 */
export function createBlockId(): string {
  return crypto.randomUUID?.() ?? `cb_${Date.now()}_${Math.random().toString(36).slice(2, 10)}`
}

/**
 * An absent attribute is read as the text `null`, which is no array and so gives null. A list is
 * taken whole or not at all: `["a","b"]` passes, while `["a",1]` gives null.
 */
function parseValues(json = 'null'): string[] | null {
  try {
    const values: unknown = JSON.parse(json)
    return Array.isArray(values) && values.every((value) => typeof value === 'string') ? values : null
  } catch {
    // Malformed JSON must not stop the whole template from being parsed.
    return null
  }
}

export const conditionalBlockAttributes = (): Attributes => ({
  blockId: {
    default: null,
    // An absent attribute gives undefined here, for which Tiptap keeps the default.
    parseHTML: ({ dataset }) => dataset.blockId,
    renderHTML: ({ blockId }) => ({ 'data-block-id': blockId || null })
  },
  field: { default: '', parseHTML: ({ dataset }) => dataset.field, renderHTML: ({ field }) => ({ 'data-field': field ?? '' }) },
  operator: {
    default: 'EQUALS',
    // Turns an empty attribute into null, so that the default "EQUALS" applies. Any other text is
    // taken over unchecked.
    parseHTML: ({ dataset }) => dataset.operator || null,
    renderHTML: ({ operator }) => ({ 'data-operator': operator || 'EQUALS' })
  },
  value: { default: null, parseHTML: ({ dataset }) => dataset.value, renderHTML: ({ value }) => ({ 'data-value': value }) },
  values: {
    default: null,
    parseHTML: ({ dataset }) => parseValues(dataset.values),
    // An empty list is not written at all, so it comes back as null after a round trip.
    renderHTML: ({ values }) => ({ 'data-values': values?.length ? JSON.stringify(values) : null })
  },
  // The host's to use while the template is open.
  validationIssue: { default: null, parseHTML: () => null, rendered: false }
})

/** A condition in words. */
export function ConditionalChipSummary({ field, operator, value, values }: Condition): string {
  // Without a field no sentence can be formed, whatever the operator, so this comes first.
  if (!field) return translate('pkg-editor:conditionalChip.setCondition', 'Set condition')
  // Null, an empty text and an empty list all end as '', which picks the pending wording with "…".
  // With field `city`, "INCLUDES_ANY" and the values `Rome` and `Oslo`, this is "Rome, Oslo" and
  // the summary "city is any of Rome, Oslo".
  const compared = (operator === 'INCLUDES_ANY' ? values?.join(', ') : value) ?? ''
  const say = (key: string, english: string) => translate(`pkg-editor:conditionalChip.summary.${key}`, english, { field, value: compared })

  switch (operator) {
    case 'INCLUDES_ANY':
      return compared ? say('includesAnyWithValue', '{{field}} is any of {{value}}') : say('includesAnyPending', '{{field}} is any of …')
    case 'EQUALS':
      return compared ? say('equalsWithValue', '{{field}} is {{value}}') : say('equalsPending', '{{field}} is …')
    case 'CONTAINS':
      return compared ? say('containsWithValue', '{{field}} includes {{value}}') : say('containsPending', '{{field}} includes …')
    case 'IS_EMPTY':
      return say('isEmpty', '{{field}} is empty')
    case 'IS_NOT_EMPTY':
      return say('isNotEmpty', '{{field}} is not empty')
    default:
      // Reached despite the type, because the operator may come unchecked from markup.
      return ''
  }
}
