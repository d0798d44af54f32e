/*
 * Lists the fields that are not yet in use and hands the id of the picked one to the caller. The
 * picker keeps no choice of its own, so the caller has to add the id to the selected ones for it
 * to leave the list. The trigger is the caller's element, an icon or a labelled button, in this
 * order of preference.
 */
import { ListFilter, Plus } from 'lucide-react'
import { cloneElement, useMemo, type ReactElement, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, Combobox, IconButton, type ComboboxFooterTools, type ComboboxValue } from '#packages/ui/index.ts'
import type { FieldNode, FilterField } from '../model/filter-field.ts'
import { FIELD_LIST, transformFieldsForCombobox } from './field-options.tsx'

/** The picker never shows a field as chosen. */
const EMPTY_VALUE: ComboboxValue[] = []

export interface FilterTriggerButtonProps {
  fields: FieldNode[]
  /** These are not offered again. */
  selectedFieldIds: string[]
  onSelectField: (fieldId: string) => void
  disabled?: boolean
  iconOnly?: boolean
  /**
   * The footer of the list is shown only when this is given.
   */
  onAddAdvancedFilter?: () => void
  /** Opens or closes the list whenever it changes. */
  open?: boolean
  onOpenChange?: (open: boolean) => void
  customTrigger?: ReactElement<{ disabled?: boolean }>
  customTriggerTooltip?: ReactNode
  popoverAlign?: 'start' | 'end'
}

/** Picks one more field to filter by. */
export function FilterTriggerButton(props: FilterTriggerButtonProps) {
  const { fields, selectedFieldIds, onSelectField, iconOnly, onAddAdvancedFilter, customTrigger, customTriggerTooltip } = props
  // Both inputs are compared by reference, so a caller that builds a new array of ids on each
  // render has the options rebuilt each time. A group whose fields are all chosen drops out as
  // well, unless it has content of its own.
  const options = useMemo(
    () => transformFieldsForCombobox<FilterField>(fields, { selectedFieldIds, removeEmptyGroups: true }),
    [fields, selectedFieldIds]
  )
  // If the tree holds two fields and both are chosen, no option is left and the trigger is
  // disabled. A field that is itself disabled still counts as an option.
  const disabled = Boolean(props.disabled) || options.length === 0
  const addFilter = translate('pkg-ui:filterTriggerButton.addFilter', 'Add filter')

  // Either side can disable the caller's element. An enabled picker does not override the
  // element's own disabled state.
  const trigger = customTrigger ? (
    cloneElement(customTrigger, { disabled: disabled || customTrigger.props.disabled })
  ) : iconOnly ? (
    <IconButton icon={Plus} variant="secondary" size="sm" tooltip={addFilter} disabled={disabled} />
  ) : (
    <Button variant="outline" disabled={disabled}>
      <ListFilter aria-hidden />
      {addFilter}
    </Button>
  )

  const footer = ({ handleClose }: ComboboxFooterTools) => (
    <Button
      variant="ghost"
      className="m-1 w-[calc(100%-0.5rem)] justify-start"
      onClick={() => {
        handleClose()
        onAddAdvancedFilter?.()
      }}
    >
      <Plus aria-hidden />
      {translate('pkg-ui:filterTriggerButton.addAdvancedFilters', 'Add advanced filters')}
    </Button>
  )

  // An emptied pick holds no id and is ignored. The tooltip is passed on only with the caller's
  // own trigger, as the icon button brings one itself.
  return (
    <Combobox
      {...FIELD_LIST}
      options={options}
      value={EMPTY_VALUE}
      onValueChange={([picked]) => picked !== undefined && onSelectField(String(picked))}
      label={translate('pkg-ui:filterTriggerButton.filterFields', 'Filter fields')}
      labelClassName="sr-only"
      emptyMessage={translate('pkg-ui:filterTriggerButton.noAvailableFilters', 'No available filters')}
      disabled={disabled}
      open={props.open}
      onOpenChange={props.onOpenChange}
      popoverAlign={props.popoverAlign}
      customTrigger={trigger}
      triggerTooltip={customTrigger && customTriggerTooltip}
      footer={footer}
      hideFooter={!onAddAdvancedFilter}
    />
  )
}
