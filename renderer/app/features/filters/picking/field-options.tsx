import type { ReactNode } from 'react'
import { TruncateText, type ComboboxOption } from '#packages/ui/index.ts'
import { isFieldGroup, type FieldNode, type TreeField } from '../model/filter-field.ts'

interface FieldOptionRules {
  /** These fields are left out. */
  selectedFieldIds?: readonly string[]
  removeEmptyGroups?: boolean
}

/** A tree of fields as the nested options of a combobox. */
export function transformFieldsForCombobox<Field extends TreeField>(
  nodes: FieldNode<Field>[],
  rules: FieldOptionRules = {}
): ComboboxOption[] {
  return nodes.flatMap((node): ComboboxOption[] => {
    const option = { value: node.id, label: node.label, icon: node.icon }
    if (!isFieldGroup(node)) return rules.selectedFieldIds?.includes(node.id) ? [] : [{ ...option, disabled: node.disabled }]
    const { onNavigate, childrenContent } = node
    const children = transformFieldsForCombobox(node.children, rules)
    return rules.removeEmptyGroups && children.length === 0 && !childrenContent
      ? []
      : [{ ...option, children, onNavigate, childrenContent }]
  })
}

/** Draws a field with its icon. It is the same function each time, so the rows of a list need not redraw. */
export function createFieldOptionRenderer(): (option: Pick<ComboboxOption, 'label' | 'icon'>) => ReactNode {
  return renderFieldOption
}

function renderFieldOption({ label, icon: Icon }: Pick<ComboboxOption, 'label' | 'icon'>): ReactNode {
  return (
    <span className="flex min-w-0 items-center gap-2">
      {Icon && <Icon aria-hidden className="size-4 shrink-0 text-secondary" />}
      <TruncateText as="span" text={label} />
    </span>
  )
}

/** What all the lists of fields have in common. */
export const FIELD_LIST = { mode: 'single', popoverWidth: 320, scrollShadow: 'bottom', renderOption: createFieldOptionRenderer() } as const
