import type { ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { CustomOperator } from '#packages/list-filter/index.ts'
import type { IconView } from '#packages/ui/index.ts'

export type FilterFieldType = 'text' | 'number' | 'date' | 'boolean' | 'select' | 'multiselect' | 'custom'

/** The labels of values, by the text of each. */
export type ValueLabels = Record<string, string>

export interface FieldOption {
  value: string
  label: string
}

/** What the editor of a "custom" field is given. */
export interface FieldEditorProps {
  value: unknown
  onChange: (value: unknown, valueLabels?: ValueLabels) => void
  onValueLabelsLoaded?: (labels: ValueLabels) => void
  operator?: string
  expectsArray?: boolean
  civilDates?: boolean
  disabled?: boolean
  className?: string
  open?: boolean
  onOpenChange?: (open: boolean) => void
  /** The editor may be higher than one row. */
  expanded?: boolean
}

/** Something that a list can be filtered by. */
export interface FilterField {
  /** What stands before a first colon is its base id. */
  id: string
  label: string
  type: FilterFieldType
  icon?: IconView
  /** Take the place of the operators of the type. */
  customOperators?: readonly CustomOperator[]
  /** Listed, but not to be chosen. */
  disabled?: boolean
  /** Its badge opens nothing. */
  disableConfigPopover?: boolean
  hideOperatorSelector?: boolean
  /** Takes one condition only. */
  isSingularCondition?: boolean
  /** In the advanced filter its value is edited in a popover. */
  usesPopover?: boolean
  /** Its dates are days of the calendar, in no time zone. */
  civilDates?: boolean

  // Numbers
  suffix?: string
  min?: number
  max?: number
  step?: number

  // Choices
  options?: FieldOption[]
  optionGroups?: { label: string; options: FieldOption[] }[]
  allowCreate?: boolean
  /** Values are typed, not picked. */
  useMultiInput?: boolean
  /** The owner searches the options. */
  onSearchChange?: (search: string) => void
  isLoading?: boolean
  renderOption?: (option: FieldOption, isChosen: boolean) => ReactNode
  renderSelectedValue?: (option: FieldOption) => ReactNode

  // Custom fields
  renderField?: (props: FieldEditorProps) => ReactNode
  getValueLabel?: (value: string) => string | undefined
  open?: boolean
  onOpenChange?: (open: boolean) => void
}

/** Entries under one name, such as the fields of a related record. */
export interface FieldGroup<Field> {
  type: 'group'
  id: string
  label: string
  icon?: IconView
  children: FieldNode<Field>[]
  /** Shows in the picker in place of the children. */
  childrenContent?: ReactNode
  onNavigate?: () => void
}

export type FieldNode<Field = FilterField> = Field | FieldGroup<Field>

/** What the fields of a filter and those of a sort order have in common. */
export interface TreeField {
  id: string
  label: string
  type: string
  icon?: IconView
  disabled?: boolean
}

export function isFieldGroup<Field extends TreeField>(node: FieldNode<Field>): node is FieldGroup<Field> {
  return node.type === 'group'
}

/** The fields of a tree, depth first. */
export function getAllFieldsFromHierarchy<Field extends TreeField = FilterField>(nodes: FieldNode<Field>[]): Field[] {
  if (!Array.isArray(nodes)) return []
  return nodes.flatMap((node) => (isFieldGroup(node) ? getAllFieldsFromHierarchy(node.children) : [node]))
}

export function getBaseFieldId(fieldId: string): string {
  return fieldId.split(':')[0]!
}

/** The field with this id, or else the only one with its base id. */
export function findFieldInHierarchy(nodes: FieldNode[], fieldId: string): FilterField | undefined {
  const fields = getAllFieldsFromHierarchy<FilterField>(nodes)
  const exact = fields.find(({ id }) => id === fieldId)
  if (exact) return exact
  const akin = fields.filter(({ id }) => getBaseFieldId(id) === getBaseFieldId(fieldId))
  return akin.length === 1 ? akin[0] : undefined
}

/** For every field that lies in a group, the labels of its groups from the outside in. */
export function buildFieldIdToParentPathMap<Field extends TreeField>(nodes: FieldNode<Field>[]): Map<string, string[]> {
  const paths = new Map<string, string[]>()
  const walk = (level: FieldNode<Field>[], parents: string[]) => {
    for (const node of level) {
      if (isFieldGroup(node)) walk(node.children, [...parents, node.label])
      else if (parents.length > 0 && !paths.has(node.id)) paths.set(node.id, parents)
    }
  }
  walk(nodes, [])
  return paths
}

/** The labels from the outermost group down to the field. A field at the top has none. */
export function buildFieldPath(nodes: FieldNode[], fieldId: string): string[] | undefined {
  const parents = buildFieldIdToParentPathMap<FilterField>(nodes).get(fieldId)
  return parents && [...parents, findFieldInHierarchy(nodes, fieldId)!.label]
}

export function getParentPath(path: string[] | undefined): string[] | undefined {
  return path && path.length > 1 ? path.slice(0, -1) : undefined
}

export const PATH_SEPARATOR = ' > '

/** Such as "Account > Owner > Name". */
export function getFieldHierarchicalLabel(nodes: FieldNode[], fieldId: string, fallback?: string): string {
  return (
    buildFieldPath(nodes, fieldId)?.join(PATH_SEPARATOR) ??
    fallback ??
    findFieldInHierarchy(nodes, fieldId)?.label ??
    translate('pkg-ui:utils.unknownField', 'Unknown field')
  )
}
