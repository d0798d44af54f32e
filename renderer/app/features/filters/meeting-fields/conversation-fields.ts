/*
 * Turns the rows of a schema into trees of fields to filter or sort by. A walk over the rows sends
 * events for fields and for groups that open and close, and one shared builder turns them into
 * nested lists, with a callback that makes either a filter field or a sort field. The finished
 * tree is sorted by label on every level, and then the top level alone is rearranged by a fixed
 * list of ids. That second step relies on the first, because ids outside the list keep their
 * alphabetical order.
 */
import type { ObjectViewSchema, SchemaRowNode } from '#packages/openapi-client/operations/index.ts'
import { isFieldGroup, type FieldNode, type FilterField, type TreeField } from '../model/filter-field.ts'
import type { SortableField, SortFieldDefinition } from '../model/sort-order.ts'
import { DATE_FIELD, descriptorToFilterField, labelOf, TEXT_FIELD } from './descriptor-to-filter-field.tsx'
import { coreFieldId } from './field-ids.ts'
import { injectPipelineDescriptors } from './inject-pipeline-descriptors.ts'
import { getConversationSchemaIcon, resolveFieldIconName } from './schema-icons.ts'
import { walkConversationSchema, type SchemaField } from './walk-conversation-schema.ts'

/**
 * It has to match what the builder makes from the 'group-' prefix and the id of the group;
 * otherwise the group silently loses its preferred place.
 */
const groupId = (related: string) => `group-dca__meeting__to__${related}`

/** What people look for most stands first. */
const CONVERSATION_FILTER_ID_ORDER = [
  ...['title', 'description', 'starts_at'].map(coreFieldId),
  ...['account', 'pipeline', 'organizer_user', 'organizer_contact', 'invitee_user', 'invitee_contact'].map(groupId),
  ...['meeting_platform', 'meeting_type', 'is_external_meeting', 'is_sales_meeting', 'is_no_show'].map(coreFieldId),
  ...['attendee_user', 'attendee_contact'].map(groupId)
]

/**
 * It lists no groups, so in the sort menu groups come after these fields, along with the fields
 * that are not named here.
 */
const CONVERSATION_SORT_ID_ORDER = [
  'starts_at',
  'title',
  'meeting_type',
  'meeting_platform',
  'is_external_meeting',
  'is_sales_meeting',
  'is_no_show',
  'description'
].map(coreFieldId)

/** What a meeting can be filtered by while there is no schema. */
export function createConversationFallbackFilterFields(): FilterField[] {
  return [
    { id: coreFieldId('title'), label: 'Title', ...TEXT_FIELD },
    { id: coreFieldId('description'), label: 'Description', ...TEXT_FIELD },
    { id: coreFieldId('starts_at'), label: 'Starts at', ...DATE_FIELD }
  ]
}

export function conversationSchemaToFilterFields(schema: ObjectViewSchema): FieldNode[] {
  // The pipeline fields are added to the rows before the tree is built, so they are sorted and
  // grouped like the rest. Sorting uses its own rows without that step.
  return reorderById(buildFilterTree(schema, injectPipelineDescriptors(schema)), CONVERSATION_FILTER_ID_ORDER)
}

export function conversationSchemaToSortFields(schema: ObjectViewSchema): SortFieldDefinition[] {
  return reorderById(buildSortTree(schema, schema.sort_rows), CONVERSATION_SORT_ID_ORDER)
}

export function buildFilterTree(schema: ObjectViewSchema, rows: SchemaRowNode): FieldNode[] {
  return buildTree(schema, rows, 'group-', descriptorToFilterField)
}

export function buildSortTree(schema: ObjectViewSchema, rows: SchemaRowNode): SortFieldDefinition[] {
  // This callback returns a field in every case, so unlike the filter tree the sort tree drops
  // none of the fields that the walk reports.
  return buildTree<SortableField>(schema, rows, 'sort-group-', (field, iconName) => ({
    id: field.fieldId,
    label: labelOf(field),
    type: 'field',
    icon: getConversationSchemaIcon(iconName)
  }))
}

function buildTree<Field extends TreeField>(
  schema: ObjectViewSchema,
  rows: SchemaRowNode,
  groupPrefix: string,
  toField: (field: SchemaField, iconName: string | undefined) => Field | undefined
): FieldNode<Field>[] {
  const root: FieldNode<Field>[] = []
  // A stack of the lists being filled: the top level at the bottom, the innermost open group at
  // the end. Each enter_group adds one list and the closing event removes it, so the two must come
  // in pairs.
  const openLists = [root]
  const pinnedIds = new Set<string>()
  walkConversationSchema(schema, rows, (event) => {
    const list = openLists.at(-1)!
    if (event.kind === 'field') {
      const field = toField(event, resolveFieldIconName(schema, event.descriptor, event.relationshipTarget))
      if (field) list.push(field)
      // The id is noted here because the sorted nodes no longer tell which field stands for the
      // record.
      if (event.isDisplayField) pinnedIds.add(event.fieldId)
    } else if (event.kind === 'enter_group') {
      // The same array goes into the group and onto the stack, so fields that are pushed later
      // show up inside the group that is already in its parent's list.
      const children: FieldNode<Field>[] = []
      list.push({
        id: groupPrefix + event.groupId,
        label: event.label,
        type: 'group',
        children,
        icon: getConversationSchemaIcon(event.iconName)
      })
      openLists.push(children)
    } else {
      openLists.pop()
      // A group that stayed empty is taken out again. It must be the last entry of its parent,
      // since nothing was added there while the group was open. Inner groups close first, so a
      // group holding nothing but empty groups vanishes as well.
      if (list.length === 0) openLists.at(-1)!.pop()
    }
  })
  return sortFieldsByLabel(root, pinnedIds)
}

/** By the alphabet on every level, but for the related record itself, which comes before its fields. */
function sortFieldsByLabel<Field extends TreeField>(nodes: FieldNode<Field>[], pinnedIds: Set<string>): FieldNode<Field>[] {
  const sorted = nodes
    .map((node) => (isFieldGroup(node) ? { ...node, children: sortFieldsByLabel(node.children, pinnedIds) } : node))
    .sort((one, other) => one.label.toLowerCase().localeCompare(other.label.toLowerCase()))
  // One field per level is lifted to the front, and groups are never pinned. Should several pinned
  // fields meet on one level, the first by the alphabet wins and the others stay in place.
  const pinned = sorted.find((node) => !isFieldGroup(node) && pinnedIds.has(node.id))
  return pinned ? [pinned, ...sorted.filter((node) => node !== pinned)] : sorted
}

function reorderById<Node extends { id: string }>(nodes: Node[], preferred: string[]): Node[] {
  // An id that is not listed ranks after the listed ones. For the 8 sort ids, the first gets 0 and
  // an unlisted one gets 8; the sort is stable, so equal ranks keep the order they came in.
  const place = ({ id }: Node) => (preferred.includes(id) ? preferred.indexOf(id) : preferred.length)
  return nodes.toSorted((one, other) => place(one) - place(other))
}
