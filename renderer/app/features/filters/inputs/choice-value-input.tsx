/*
 * Picks the control for a field whose value comes from a set of options: a free multi-input, a
 * disabled box when there is nothing to choose from, or a combobox for several values or one. The
 * incoming value is first brought into a plain list, whatever its shape, and the branches are
 * tried in that order. Comboboxes report the labels along with the values, so that a choice can be
 * shown by name later.
 */
import { translate } from '#packages/i18n/index.ts'
import { Combobox, Input, MultiInput, type ComboboxOption, type ComboboxValue, type RenderedOption } from '#packages/ui/index.ts'
import { isEmpty } from '../model/condition.ts'
import type { FieldEditorProps, FieldOption, FilterField } from '../model/filter-field.ts'
import { operatorExpectsArray } from '../model/operators.ts'

interface ChoiceValueInputProps extends FieldEditorProps {
  field: FilterField
  operator: string
  popoverAlign?: 'start' | 'end'
}

/** One or several of the options of a "select" or "multiselect" field. */
export function ChoiceValueInput({ field, operator, value, onChange, disabled, className, popoverAlign }: ChoiceValueInputProps) {
  const { options = [], onSearchChange, isLoading, renderOption, renderSelectedValue } = field
  const isMultiselect = field.type === 'multiselect'
  // With custom operators the operator decides, so a select field can take a list too. Without
  // them the type decides, whichever operator is set.
  const takesList = field.customOperators ? operatorExpectsArray(operator, field) : isMultiselect
  const allowCreate = isMultiselect && field.allowCreate
  const groups = (isMultiselect && field.optionGroups) || []
  // A single 'a' becomes ['a'] and ['a', 'b'] stays as it is, so a value left from the other shape
  // can still be shown. Empty entries drop out.
  const chosen = [value].flat().filter((entry) => !isEmpty(entry)) as string[]

  // Here the names are typed freely, so neither options nor labels play a part.
  if (isMultiselect && field.useMultiInput && takesList) {
    return (
      <MultiInput
        {...{ disabled, className }}
        value={chosen}
        onValueChange={(names) => onChange(names)}
        placeholder={translate('pkg-ui:valueInput.names.placeholder', 'Enter names...')}
        popoverPlaceholder={translate('pkg-ui:valueInput.names.popoverPlaceholder', 'Type a name and press Enter')}
      />
    )
  }
  // A combobox is still worth showing without options if the user can create them, search for them
  // or is waiting for them to load.
  if (options.length + groups.length === 0 && !allowCreate && !onSearchChange && !isLoading) {
    const placeholder = translate('pkg-ui:valueInput.noOptionsAvailable', 'No options available')
    // A single stored value stays readable here, while a list gives way to the placeholder.
    return <Input disabled value={Array.isArray(value) ? '' : (chosen[0] ?? '')} placeholder={placeholder} className={className} />
  }

  // Values that are not among the field's options get no entry: with only a: Alpha on offer, ['a',
  // 'x'] gives { a: 'Alpha' }.
  const labelsOf = (values: ComboboxValue[]) =>
    Object.fromEntries(options.filter((option) => values.includes(option.value)).map((option) => [option.value, option.label]))
  const renderChosen = renderSelectedValue && ((option: ComboboxOption) => renderSelectedValue(option as FieldOption))
  // Shared by both comboboxes. Local filtering is off where options are searched through the
  // callback or can be created.
  const common = {
    disabled,
    className,
    popoverAlign,
    loading: isLoading,
    disableLocalFilter: Boolean(allowCreate || onSearchChange),
    onSearchChange,
    // Closing the list resets the search, so the options do not stay narrowed to the last search
    // text.
    onOpenChange: (open: boolean) => !open && onSearchChange?.(''),
    renderOption: renderOption && ((option: RenderedOption) => renderOption(option as FieldOption, option.isSelected))
  }
  // Groups take precedence over plain options if the field has both, and a group's label doubles
  // as its value.
  if (takesList) {
    return (
      <Combobox
        {...common}
        mode={allowCreate ? 'tags' : 'multiple'}
        allowCreate={allowCreate}
        options={groups.length > 0 ? groups.map((group) => ({ ...group, value: group.label })) : options}
        value={chosen}
        onValueChange={(values) => onChange(values, labelsOf(values))}
        renderSelectedOption={renderChosen}
        placeholder={translate('pkg-ui:valueInput.selectOptions', 'Select options...')}
        popoverWidth="matchTrigger"
        disableSelectedReorder
      />
    )
  }
  // Shows the first entry if a list was stored, and a cleared choice is reported as an empty text.
  // The field's own renderer is used only if the value is among the options, since it expects one
  // of them.
  return (
    <Combobox
      {...common}
      mode="single"
      options={options}
      value={chosen.slice(0, 1)}
      onValueChange={([first = '']) => onChange(first, labelsOf([first]))}
      renderSelectedOption={options.some((option) => option.value === chosen[0]) ? renderChosen : undefined}
      placeholder={translate('pkg-ui:valueInput.selectOption', 'Select option...')}
    />
  )
}
