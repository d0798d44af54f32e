/*
 * Draws a plain form for a conditional in a popup beside its element and hands the result to the
 * callbacks of the request. The fields are uncontrolled: they start from the request's initial
 * values and are read from the form data on saving. The form never closes itself; that is left to
 * whoever holds the returned function.
 */
import type { SubmitEvent } from 'react'
import { Button, ButtonGroup, Card, EditorInput } from '../../index.ts'
import type { ConditionalOperator, ConditionalPopoverRequest } from '../../templates/index.ts'
import { AnchoredPanel } from '../../templates/popups/anchored-panel.tsx'
import { openPopupRoot } from '../../templates/popups/popup-root.ts'

/**
 * These strings are the text of the options, and an option without a `value` submits its text, so
 * they must be the exact operator names.
 */
const OPERATORS: ConditionalOperator[] = ['EQUALS', 'CONTAINS', 'INCLUDES_ANY', 'IS_EMPTY', 'IS_NOT_EMPTY']

/** The least that a host brings for editing a condition. */
export function openConditionForm(request: ConditionalPopoverRequest): () => void {
  function save(event: SubmitEvent<HTMLFormElement>) {
    event.preventDefault()
    // `branches` collects the remaining fields, `ifContent` and `elseContent`. When the branch
    // inputs are not shown it is empty, so `onSave` gets no such keys rather than empty texts.
    const {
      field = '',
      operator,
      value = '',
      ...branches
    } = Object.fromEntries(new FormData(event.currentTarget)) as Record<string, string>
    // One of `value` and `values` is null. With `INCLUDES_ANY`, `a, b,,c` becomes `['a', 'b',
    // 'c']`, as empty pieces are dropped.
    const compared = operator === 'INCLUDES_ANY' ? { value: null, values: value.split(/\s*,\s*/).filter(Boolean) } : { value, values: null }
    request.onSave({ field, operator: operator as ConditionalOperator, ...compared, ...branches })
  }

  const input = (name: string, label: string, text?: string | null) => (
    <EditorInput name={name} aria-label={label} placeholder={label} defaultValue={text ?? ''} autoFocus={name === 'field'} />
  )

  const popup = openPopupRoot(request.targetElement)
  // Drawn only once; the panel asks for the element's rectangle again and again, and so follows it
  // when it moves.
  popup.draw(
    <AnchoredPanel getReferenceRect={() => request.targetElement.getBoundingClientRect()}>
      <Card>
        <form className="grid w-72 gap-2 p-3" onSubmit={save} onKeyDown={({ key }) => key === 'Escape' && request.onCancel()}>
          {input('field', 'Field', request.initialField)}
          <select name="operator" aria-label="Operator" className="editor-input" defaultValue={request.initialOperator}>
            {OPERATORS.map((operator) => (
              <option key={operator}>{operator}</option>
            ))}
          </select>
          {input('value', 'Value', request.initialValues?.join(', ') ?? request.initialValue)}
          {request.showBranchInputs !== false && input('ifContent', 'Then', request.initialIfContent)}
          {request.showBranchInputs !== false && input('elseContent', 'Otherwise', request.initialElseContent)}
          <ButtonGroup orientation="horizontal" className="justify-end">
            <Button data-style="ghost" onClick={request.onDelete}>
              Delete
            </Button>
            <Button data-style="ghost" onClick={request.onCancel}>
              Cancel
            </Button>
            <Button data-style="primary" type="submit">
              Save
            </Button>
          </ButtonGroup>
        </form>
      </Card>
    </AnchoredPanel>
  )
  // `close` does not use `this`, so it can be handed out on its own.
  return popup.close
}
