/*
 * Offers the tree of fields as a combobox with a single choice and reports the id of the picked
 * field. The chosen field is looked up in the tree by its id and drawn with its parents' path, or
 * like a row of the list where it has no such path.
 */
import { useMemo } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Combobox } from '#packages/ui/index.ts'
import { buildFieldPath, findFieldInHierarchy, getParentPath, type FieldNode, type FilterField } from '../model/filter-field.ts'
import { FIELD_LIST, transformFieldsForCombobox } from './field-options.tsx'
import { FieldPathDisplay } from './field-path-display.tsx'

interface FieldSelectorProps {
  fields: FieldNode[]
  value: string
  onChange: (fieldId: string) => void
  placeholder?: string
  emptyMessage?: string
  disabled?: boolean
  className?: string
  popoverAlign?: 'start' | 'end'
}

/** Chooses the field of a condition. */
export function FieldSelector({
  fields,
  value,
  onChange,
  placeholder = translate('pkg-ui:fieldSelector.selectField', 'Select field...'),
  emptyMessage = translate('pkg-ui:fieldSelector.noAvailableFilters', 'No available filters'),
  ...props
}: FieldSelectorProps) {
  // Without rules nothing is left out: fields used by other conditions and groups without children
  // stay in the list.
  const options = useMemo(() => transformFieldsForCombobox<FilterField>(fields), [fields])
  const field = findFieldInHierarchy(fields, value)
  const parentPath = field && getParentPath(buildFieldPath(fields, field.id))
  const renderChosen = () => {
    if (!field) return null
    return parentPath ? (
      <FieldPathDisplay parentPath={parentPath} fieldLabel={field.label} icon={field.icon} />
    ) : (
      FIELD_LIST.renderOption(field)
    )
  }
  // An id that the tree does not know is still passed as the value, but nothing is drawn for it.
  // An emptied choice reaches onChange as an empty string.
  return (
    <Combobox
      {...FIELD_LIST}
      {...props}
      options={options}
      value={value ? [field?.id ?? value] : []}
      onValueChange={([picked = '']) => onChange(String(picked))}
      placeholder={placeholder}
      emptyMessage={emptyMessage}
      renderSelectedOption={renderChosen}
      hideChevron
    />
  )
}
