/*
 * Draws one condition as a row of cells for field, operator and value, and turns each choice into
 * changes for the parent. The row keeps no copy of the condition: what it shows comes from props,
 * and onChange is the way back. A new field resets operator and value, while a new operator keeps
 * the value if it still fits. The value cell measures itself to choose between the standard input
 * and an editor supplied by the caller for tight space.
 */
import { Trash2 } from 'lucide-react'
import { useLayoutEffect, useRef, useState, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { cn, IconButton } from '#packages/ui/index.ts'
import { CELL_CONTROL, CELLS_FRAME } from '../inputs/condition-cells.ts'
import { OperatorSelector } from '../inputs/operator-selector.tsx'
import { ValueInput, type ValueInputProps } from '../inputs/value-input.tsx'
import { clearValueOnOperatorChange, type ConditionChanges, type RegularFilterCondition } from '../model/condition.ts'
import { findFieldInHierarchy, type FieldNode, type FilterField, type ValueLabels } from '../model/filter-field.ts'
import { findCustomOperator, getDefaultOperator, getDefaultValue, operatorRequiresValue } from '../model/operators.ts'
import { FieldSelector } from '../picking/field-selector.tsx'
import { observeElementResize } from '../picking/observe-element-resize.ts'

/** Pixels. In a narrower cell the caller's own editor takes over. */
const INLINE_MIN_WIDTH = 280

/**
 * The labels go along so that the caller's editor can show names for stored values.
 */
type NarrowEditorProps = ValueInputProps & { valueLabels?: ValueLabels }

/** What all the rows of a filter have in common. */
export interface ConditionRowSettings {
  fields: FieldNode[]
  fieldEmptyMessage?: string
  readOnly?: boolean
  popoverAlign?: 'start' | 'end'
  /** The editor of texts and numbers in a narrow row. */
  renderValueInput?: (props: NarrowEditorProps) => ReactNode
}

interface FilterConditionProps extends ConditionRowSettings {
  condition: RegularFilterCondition
  onChange: (changes: ConditionChanges) => void
  /**
   * Without it the row has no remove button, which is how read-only parents hide it.
   */
  onRemove?: () => void
}

/** One row with a whole condition: which field, which operator and which value. */
export function FilterCondition({
  fields,
  condition,
  onChange,
  onRemove,
  fieldEmptyMessage,
  readOnly,
  popoverAlign,
  renderValueInput
}: FilterConditionProps) {
  const { operator, value, valueLabels } = condition
  // Can be missing, for a new row or an id that is not among the fields. The operator is still
  // shown then, and the value cell gives way to a hint.
  const field = findFieldInHierarchy(fields, condition.fieldId)
  const takesValue = operatorRequiresValue(operator, field)
  const control = { disabled: readOnly, popoverAlign, className: CELL_CONTROL }
  const removeText = translate('pkg-ui:filterCondition.removeCondition', 'Remove condition')

  const changeField = (fieldId: string) => {
    const next = findFieldInHierarchy(fields, fieldId)
    // An id that is not found changes nothing, so the condition keeps its old field, operator and
    // value together.
    if (!next) return
    // The old operator and value belonged to the old field's type, so both start afresh. The
    // labels are named as undefined on purpose: leaving the key out would let old labels survive
    // where changes are merged.
    const fresh = { operator: getDefaultOperator(next), value: getDefaultValue(next.type), valueLabels: undefined }
    onChange({ id: condition.id, fieldId, fieldType: next.type, ...fresh })
  }
  const changeOperator = (next: string) => {
    // Picking the current operator again is no edit and is not reported.
    if (next === operator) return
    const kept = clearValueOnOperatorChange(next, value, field)
    // Labels describe the value, so they stay only if it came back as the same value or the same
    // array. If ['a', 'b'] is replaced by another array or cleared, its labels go as well.
    onChange({ ...condition, operator: next, value: kept, valueLabels: kept === value ? valueLabels : undefined })
  }

  // Three layouts follow from takesValue and field: an operator that needs no value lets its own
  // cell fill the row, one that needs a value gets the editor, and without a field a hint stands
  // there. A value reported without labels keeps those already stored.
  return (
    <div className="flex min-w-0 flex-1 items-center gap-1">
      <div className={cn(CELLS_FRAME, 'flex-1')}>
        {/* The field gives way first: its path has shorter forms, and an operator has none. */}
        <div className="w-45 min-w-20 shrink-100000">
          <FieldSelector {...control} fields={fields} value={condition.fieldId} onChange={changeField} emptyMessage={fieldEmptyMessage} />
        </div>
        <div className={cn('min-w-0', !takesValue && 'flex-1')}>
          <OperatorSelector {...control} field={field} value={operator} onChange={changeOperator} />
        </div>
        {takesValue && field && (
          <ValueCell
            // What one field's editor has typed or loaded is not the next one's.
            key={field.id}
            {...control}
            {...{ field, operator, value, valueLabels, renderValueInput }}
            onChange={(next, labels) => onChange({ ...condition, value: next, valueLabels: labels ?? valueLabels })}
          />
        )}
        {takesValue && !field && (
          <span className="min-w-30 flex-1 content-center truncate px-2 text-table-cell text-secondary opacity-50">
            {translate('pkg-ui:filterCondition.selectFieldFirst', 'Select field first')}
          </span>
        )}
      </div>
      {onRemove && (
        <IconButton
          icon={Trash2}
          variant="ghost"
          size="md"
          className="text-secondary"
          title={removeText}
          aria-label={removeText}
          onClick={onRemove}
        />
      )}
    </div>
  )
}

function ValueCell({ renderValueInput, ...editor }: NarrowEditorProps & Pick<ConditionRowSettings, 'renderValueInput'>) {
  const cell = useRef<HTMLDivElement>(null)
  // Starts as narrow and is corrected by the layout effect before the browser paints, so a wide
  // row does not flash the narrow editor.
  const [isWide, setIsWide] = useState(false)
  const hasNarrowEditor = renderValueInput !== undefined && needsRoom(editor.field, editor.operator)
  // Measures at once and again on resize, and what observeElementResize returns is used as the
  // cleanup. Rows without a narrow editor skip this and use ValueInput at any width.
  useLayoutEffect(() => {
    if (!hasNarrowEditor) return
    // The div is rendered in both cases, so the ref is filled by the time the effect runs.
    const element = cell.current!
    // The limit itself counts as wide: 280 pixels gives ValueInput, 279 the caller's editor.
    const measure = () => setIsWide(element.offsetWidth >= INLINE_MIN_WIDTH)
    measure()
    return observeElementResize(element, measure)
  }, [hasNarrowEditor])
  return (
    <div ref={cell} className="min-w-30 flex-1">
      {hasNarrowEditor && !isWide ? renderValueInput(editor) : <ValueInput {...editor} />}
    </div>
  )
}

function needsRoom(field: FilterField, operator: string): boolean {
  // Must come before the next line: a custom field with usesPopover would otherwise get the narrow
  // editor for list operators too.
  if (field.type === 'custom' && findCustomOperator(operator, field)?.expectsArray) return false
  return field.type === 'text' || field.type === 'number' || Boolean(field.usesPopover)
}
