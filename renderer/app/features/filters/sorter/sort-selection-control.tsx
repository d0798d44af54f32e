/*
 * Draws one row of the sort order as a drag handle, a field picker, a direction button and a
 * remove button. It holds no order of its own: each change goes up through a callback, and the
 * next `row` comes back down from the parent that keeps the rows. `useSortable` ties the row to
 * the surrounding `SortableContext` by `row.id`. The picker's options come from
 * `transformSortFieldsForCombobox`, which leaves out what other rows already sort by and what is
 * disabled.
 */
import { useSortable } from '@dnd-kit/sortable'
import { CSS } from '@dnd-kit/utilities'
import { ArrowDown, ArrowUp, GripVertical, Trash2 } from 'lucide-react'
import { useMemo } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, cn, Combobox, IconButton, type ComboboxOption } from '#packages/ui/index.ts'
import { getAllFieldsFromHierarchy } from '../model/filter-field.ts'
import type { SortableField, SortDirection, SortFieldDefinition, SortRow } from '../model/sort-order.ts'
import { FIELD_LIST, transformFieldsForCombobox } from '../picking/field-options.tsx'
import { FieldPathDisplay } from '../picking/field-path-display.tsx'

interface SortSelectionControlProps {
  row: SortRow
  fields: SortFieldDefinition[]
  /** The fields of all rows. */
  selectedFieldIds: string[]
  parentPath?: string[]
  disabled: boolean
  onFieldChange: (fieldId: string) => void
  onDirectionChange: (direction: SortDirection) => void
  onRemove: () => void
}

/** One row of the sorter: a field and its direction. */
export function SortSelectionControl({ row, fields, selectedFieldIds, parentPath, disabled, ...on }: SortSelectionControlProps) {
  // A row without a field has nothing to order, so it can be neither dragged nor turned, but its
  // picker and its remove button still work.
  const isFixed = disabled || row.isEmpty
  const { attributes, listeners, setNodeRef, setActivatorNodeRef, transform, transition, isDragging } = useSortable({
    id: row.id,
    disabled: isFixed
  })
  // `selectedFieldIds` includes this row's own field, which has to stay among its options or the
  // picker could not show it as chosen. With rows for `name` and `size`, the `name` row passes on
  // only `size` and so still offers `name`.
  const options = useMemo(
    () =>
      transformSortFieldsForCombobox(
        fields,
        selectedFieldIds.filter((id) => id !== row.fieldId),
        true
      ),
    [fields, selectedFieldIds, row.fieldId]
  )
  const isDescending = row.direction === 'desc'
  // The label comes from the row and not from `fields`, so a sort by a field that is no longer
  // offered still shows its name. It also names the drag handle for screen readers.
  const label = row.fieldLabel ?? translate('pkg-ui:sortSelectionControl.selectField', 'Select field...')
  // When the other rows have used up the fields, there is nothing to pick and the picker is
  // disabled, even though the row itself can still be removed.
  const cannotChoose = disabled || options.length === 0

  // The whole row moves, but the drag listeners sit on the handle alone, so that clicks on the
  // picker and the buttons do not start a drag. `CSS.Translate` leaves out the scale that dnd-kit
  // may add, which would stretch a row. The picker ignores an empty choice, so a row never loses
  // its field that way.
  return (
    <div
      ref={setNodeRef}
      data-testid={`sort-row-${row.id}`}
      style={{ transform: CSS.Translate.toString(transform), transition }}
      className={cn(
        'grid grid-cols-[minmax(0,1fr)_auto_auto] items-center gap-2 sm:grid-cols-[auto_minmax(0,1fr)_auto_auto]',
        isDragging && 'opacity-50'
      )}
    >
      <span
        ref={setActivatorNodeRef}
        data-testid="sort-field-drag-handle"
        aria-label={label}
        {...attributes}
        {...listeners}
        className={cn('hidden touch-none rounded-sm text-secondary sm:block', isFixed ? 'cursor-default opacity-50' : 'cursor-grab')}
      >
        <GripVertical aria-hidden className="size-4" />
      </span>
      <Combobox
        {...FIELD_LIST}
        options={options}
        value={row.fieldId ? [row.fieldId] : []}
        onValueChange={([picked]) => picked !== undefined && on.onFieldChange(String(picked))}
        emptyMessage={translate('pkg-ui:sortSelectionControl.noAvailableFields', 'No available fields')}
        aria-label={label}
        disabled={cannotChoose}
        customTrigger={
          <Button
            variant="outline"
            role="combobox"
            aria-label={label}
            data-testid={`sort-field-selector-${row.id}`}
            disabled={cannotChoose}
            className={cn('w-full justify-start font-normal', row.isEmpty && 'text-secondary')}
          >
            {row.icon && <row.icon aria-hidden className="text-secondary" />}
            {parentPath ? <FieldPathDisplay parentPath={parentPath} fieldLabel={label} /> : <span className="truncate">{label}</span>}
          </Button>
        }
      />
      <Button
        variant="outline"
        size="sm"
        data-testid={`sort-direction-selector-${row.id}`}
        aria-pressed={isDescending}
        aria-label={
          isDescending
            ? translate('pkg-ui:sortSelectionControl.aria.descending', 'Sort direction: Descending. Click to toggle.')
            : translate('pkg-ui:sortSelectionControl.aria.ascending', 'Sort direction: Ascending. Click to toggle.')
        }
        disabled={isFixed}
        className="h-8 w-20 justify-start font-normal"
        onClick={() => on.onDirectionChange(isDescending ? 'asc' : 'desc')}
      >
        {isDescending ? <ArrowDown aria-hidden /> : <ArrowUp aria-hidden />}
        {isDescending ? translate('pkg-ui:sortSelectionControl.desc', 'Desc') : translate('pkg-ui:sortSelectionControl.asc', 'Asc')}
      </Button>
      {!disabled && (
        <IconButton
          icon={Trash2}
          variant="ghost"
          size="sm"
          data-testid={`remove-sort-row-${row.id}`}
          tooltip={translate('pkg-ui:sortSelectionControl.removeSort', 'Remove sort')}
          className="size-8 text-secondary enabled:hover:text-error"
          onClick={on.onRemove}
        />
      )}
    </div>
  )
}

/** Unlike the filter's pickers, the sorter does not list a disabled field. */
export function transformSortFieldsForCombobox(
  fields: SortFieldDefinition[],
  selectedIds: string[],
  removeEmptyGroups = false
): ComboboxOption[] {
  // The hierarchy is flattened first, because a disabled field may sit inside a group.
  const disabledIds = getAllFieldsFromHierarchy<SortableField>(fields).flatMap(({ id, disabled }) => (disabled ? [id] : []))
  // Disabled fields are passed as if they were already selected, which takes them out of the list.
  // With `removeEmptyGroups`, a group whose fields are all taken goes as well.
  return transformFieldsForCombobox<SortableField>(fields, { selectedFieldIds: [...selectedIds, ...disabledIds], removeEmptyGroups })
}
