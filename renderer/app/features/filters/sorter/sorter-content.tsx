/*
 * Keeps the rows of a sort order in state and reports each new order through `onChange`. The rows
 * may include empty ones that wait for a field, while `internalRowsToValue` turns them into the
 * value that the caller sees. Picking, removing, dropping and clearing go through `commit`;
 * turning the direction sets the state itself, so that it can delay `onChange`. The optional
 * `onSort...` callbacks tell of the single step beside the new order.
 */
import { closestCenter, DndContext, KeyboardSensor, PointerSensor, useSensor, useSensors, type DragEndEvent } from '@dnd-kit/core'
import { SortableContext, sortableKeyboardCoordinates, verticalListSortingStrategy } from '@dnd-kit/sortable'
import { Plus } from 'lucide-react'
import { startTransition, useMemo, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, Skeleton } from '#packages/ui/index.ts'
import { buildFieldIdToParentPathMap } from '../model/filter-field.ts'
import {
  createEmptySortRow,
  findSortField,
  getAllSelectableFields,
  internalRowsToValue,
  moveSortRow,
  valueToInternalRows,
  type SortableField,
  type SortDirection,
  type SortField,
  type SortFieldDefinition,
  type SortRow
} from '../model/sort-order.ts'
import { SortSelectionControl } from './sort-selection-control.tsx'

export interface SorterProps {
  fields: SortFieldDefinition[]
  value?: SortField[]
  onChange: (value: SortField[]) => void
  disabled?: boolean
  isLoading?: boolean
  maxSortFields?: number
  onSortAdded?: (fieldId: string, direction: SortDirection) => void
  onSortRemoved?: (fieldId: string) => void
  onSortDirectionChanged?: (fieldId: string, direction: SortDirection) => void
  onSortReordered?: (count: number) => void
  onSortCleared?: () => void
}

/**
 * `as const` keeps the literal types, without which `variant` and `size` would widen to `string`
 * and no longer fit the button's props.
 */
const ACTION = { variant: 'ghost', size: 'sm', className: 'text-secondary hover:text-primary' } as const

/** The rows of a sort order, which can be dragged. It reads `value` once, at the start. */
export function SorterContent(props: SorterProps & { readOnly?: boolean }) {
  const { fields, value = [], onChange, maxSortFields = 5 } = props
  const disabled = Boolean(props.disabled || props.readOnly)
  // Later changes to `value` do not reach the rows. To load another order, the caller has to mount
  // the component anew, for instance with another React key.
  const [rows, setRows] = useState(() => valueToInternalRows(value))
  // Rows without a field drop out here, so this can be shorter than `rows`: a `name` row and an
  // empty row give only `['name']`.
  const selectedFieldIds = useMemo(() => rows.flatMap(({ fieldId }) => fieldId ?? []), [rows])
  const parentPaths = useMemo(() => buildFieldIdToParentPathMap<SortableField>(fields), [fields])
  const sensors = useSensors(useSensor(PointerSensor), useSensor(KeyboardSensor, { coordinateGetter: sortableKeyboardCoordinates }))
  // This return has to stay below the hooks, since React needs the same hooks to run in each
  // render.
  if (props.isLoading) return <SorterSkeleton />

  // The limit counts empty rows too. Below it, the button still goes once each selectable field is
  // in use. Adding a row only sets the state, as an empty row does not change the order yet.
  const canAdd = rows.length < maxSortFields && getAllSelectableFields(fields).some(({ id }) => !selectedFieldIds.includes(id))
  // The row is found by identity, so `row` has to be an object from the current `rows`; a copy
  // would match nothing and the change would be lost.
  const changed = (row: SortRow, changes: Partial<SortRow>) => rows.map((other) => (other === row ? { ...row, ...changes } : other))
  // At least one row stays on screen: removing the last one puts an empty row in the state, while
  // `onChange` gets the empty order.
  const commit = (next: SortRow[]) => {
    setRows(next.length > 0 ? next : [createEmptySortRow()])
    onChange(internalRowsToValue(next))
  }

  const changeField = (row: SortRow, fieldId: string) => {
    const field = findSortField(fields, fieldId)
    if (!field) return
    // A replaced field is told as removed before the new order goes out, and the new field as
    // added after it. The row keeps its direction and its place.
    if (row.fieldId) props.onSortRemoved?.(row.fieldId)
    commit(changed(row, { fieldId, fieldLabel: field.label, icon: field.icon, isEmpty: false }))
    props.onSortAdded?.(fieldId, row.direction)
  }
  const changeDirection = (row: SortRow, direction: SortDirection) => {
    if (row.fieldId) props.onSortDirectionChanged?.(row.fieldId, direction)
    const next = changed(row, { direction })
    setRows(next)
    // The button turns at once; a long list may follow at its leisure.
    startTransition(() => onChange(internalRowsToValue(next)))
  }
  const remove = (row: SortRow) => {
    if (row.fieldId) props.onSortRemoved?.(row.fieldId)
    commit(rows.filter((other) => other !== row))
  }
  const drop = ({ active, over }: DragEndEvent) => {
    // `over` is null when the drop hits no row, and `moveSortRow` gives undefined for a drop on an
    // empty row. Neither changes or reports anything.
    const next = over && moveSortRow(rows, String(active.id), String(over.id))
    if (!next) return
    commit(next)
    props.onSortReordered?.(selectedFieldIds.length)
  }
  const clearAll = () => {
    commit([])
    props.onSortCleared?.()
  }

  return (
    <div data-testid="sorter-content" className="flex flex-col gap-2">
      <DndContext sensors={sensors} collisionDetection={closestCenter} onDragEnd={drop}>
        <SortableContext items={rows.filter(({ isEmpty }) => !isEmpty)} strategy={verticalListSortingStrategy}>
          {rows.map((row) => (
            <SortSelectionControl
              key={row.id}
              {...{ row, fields, selectedFieldIds, disabled }}
              parentPath={parentPaths.get(row.fieldId ?? '')}
              onFieldChange={(fieldId) => changeField(row, fieldId)}
              onDirectionChange={(direction) => changeDirection(row, direction)}
              onRemove={() => remove(row)}
            />
          ))}
        </SortableContext>
      </DndContext>
      {!disabled && (
        <div className="flex justify-between">
          {canAdd ? (
            <Button {...ACTION} data-testid="sorter-add-field" onClick={() => setRows([...rows, createEmptySortRow()])}>
              <Plus aria-hidden />
              {translate('pkg-ui:sorterContent.addField', 'Add field')}
            </Button>
          ) : (
            <span />
          )}
          {selectedFieldIds.length > 0 && (
            <Button {...ACTION} data-testid="sorter-clear-all" onClick={clearAll}>
              {translate('pkg-ui:sorterContent.clearAll', 'Clear all')}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}

function SorterSkeleton() {
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center gap-2">
        <Skeleton className="size-4" />
        <Skeleton className="h-8 flex-1" />
        <Skeleton className="h-8 w-20" />
        <Skeleton className="size-8" />
      </div>
      <Skeleton className="h-8 w-24" />
    </div>
  )
}
