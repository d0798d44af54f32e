/*
 * Decides from a schema descriptor which operators a filter field offers and which editor it gets.
 * The checks run from special to general and the first match wins, ending in a text field, so the
 * order of the branches matters. Fixed choices are listed with the field itself, while choices
 * that must be fetched get a custom editor. The id, label and icon are added around the result,
 * and a field without a usable kind is dropped.
 */
import {
  BOOLEAN_OPERATORS,
  DATE_OPERATORS,
  LIST_OPERATORS,
  NUMBER_OPERATORS,
  REFERENCE_OPERATORS,
  TEXT_OPERATORS
} from '#packages/list-filter/index.ts'
import type { FieldOption, FilterField } from '../model/filter-field.ts'
import { companyCategoriesOptions, companyTechnologiesOptions } from './company-options.ts'
import { BooleanFilterRenderer } from './editors/boolean-filter-renderer.tsx'
import { DateRangeFilterRenderer } from './editors/date-range-filter-renderer.tsx'
import { OpportunityPipelineFilterRenderer, SelectListFilterRenderer, StageListFilterRenderer } from './editors/list-pickers.tsx'
import { ObjectReferenceFilterRenderer } from './editors/object-reference-filter-renderer.tsx'
import { getConversationSchemaIcon } from './schema-icons.ts'
import type { SchemaField } from './walk-conversation-schema.ts'

/** How a field is tested and edited. */
type FieldKind = Omit<FilterField, 'id' | 'label' | 'icon'>

export const TEXT_FIELD: FieldKind = { type: 'text', customOperators: TEXT_OPERATORS }
/**
 * Dates count as custom because their value may be more than a plain day. The same constant serves
 * the date types of the schema and the fields shown without one.
 */
export const DATE_FIELD: FieldKind = {
  type: 'custom',
  customOperators: DATE_OPERATORS,
  renderField: (props) => <DateRangeFilterRenderer {...props} />
}

const NUMBER_TYPES = ['NUMERIC', 'PERCENT', 'CURRENCY']
const DATE_TYPES = ['TIMESTAMP', 'LOCAL_DATE', 'TIME_OF_DAY', 'LOCAL_TIME_OF_DAY']

/** Undefined for a field that offers nothing to choose. */
export function descriptorToFilterField(field: SchemaField, iconName: string | undefined): FilterField | undefined {
  const kind = kindOf(field)
  // An undefined kind passes straight through, and the tree builder leaves such a field out.
  return kind && { id: field.fieldId, label: labelOf(field), icon: getConversationSchemaIcon(iconName), ...kind }
}

export function labelOf({ inlineLabel, descriptor }: SchemaField): string {
  // Empty texts are passed over like missing ones. With no names at all, the path ['address',
  // 'city'] gives the label city.
  return inlineLabel || descriptor.display_name || descriptor.field_identity.path.at(-1) || 'Field'
}

function kindOf({ descriptor, relationshipTarget, isDisplayField }: SchemaField): FieldKind | undefined {
  const { field_type: type, is_list, enum_values, select_list_id, select_list_ids } = descriptor
  const path = descriptor.field_identity.path.join('.')
  // The default for choices and pickers: a list is tested by what it contains, a single value by
  // what it is. Some branches below replace it.
  const customOperators = is_list ? LIST_OPERATORS : REFERENCE_OPERATORS
  const choice = (options: FieldOption[]): FieldKind => ({ type: 'multiselect', customOperators, options, allowCreate: false })
  const picker = (renderField: FilterField['renderField']): FieldKind => ({ type: 'custom', customOperators, renderField })

  if (type === 'DEFAULT_ENUM') {
    // An enum without values would open an empty menu, so it yields no field. A value without a
    // display name is shown as the raw value.
    return enum_values?.length ? choice(enum_values.map(({ value, display_name }) => ({ value, label: display_name ?? value }))) : undefined
  }
  if (type === 'OBJECT_REFERENCE') {
    // The display field of a relationship stands for the related record, so the picker searches
    // the relationship's target. Other references use the object that owns the descriptor.
    const object = (isDisplayField && relationshipTarget) || descriptor.object_identifier
    // The operators come after the spread so that they win: even a reference marked as a list gets
    // the reference operators.
    return {
      ...picker((props) => <ObjectReferenceFilterRenderer {...props} objectIdentifier={object} />),
      customOperators: REFERENCE_OPERATORS
    }
  }
  // These two lists are recognized by their path, not their type, so they must be tested before
  // the branches that go by type. The path is joined with dots, and a match anywhere in it is
  // enough.
  if (is_list && path.includes('category_list')) return choice(companyCategoriesOptions)
  if (is_list && path.includes('technology_list')) return choice(companyTechnologiesOptions)
  // Without the id of its select list there is nothing to load, so such a field falls through to
  // the text kinds at the end. The same goes for a stage list without ids.
  if ((type === 'SINGLE_SELECT' || type === 'MULTI_SELECT') && select_list_id) {
    return picker((props) => <SelectListFilterRenderer {...props} selectListId={select_list_id} />)
  }
  if (type === 'STAGE_LIST' && select_list_ids) return picker((props) => <StageListFilterRenderer {...props} descriptor={descriptor} />)
  if (type === 'OPPORTUNITY_PIPELINE') return picker((props) => <OpportunityPipelineFilterRenderer {...props} />)
  if (NUMBER_TYPES.includes(type)) return { type: 'number', customOperators: NUMBER_OPERATORS }
  if (DATE_TYPES.includes(type)) return DATE_FIELD
  if (type === 'BOOLEAN_CHECKBOX') return { ...picker((props) => <BooleanFilterRenderer {...props} />), customOperators: BOOLEAN_OPERATORS }
  // What is left is edited as text. A list keeps the list operators chosen above, and a single
  // value gets the text operators.
  return is_list ? { type: 'text', customOperators } : TEXT_FIELD
}
