import { objectIdentifiersEqual, type FieldReference, type ObjectIdentifier } from '#packages/list-filter/index.ts'
import type { FieldDescriptor, ObjectViewSchema, SchemaRowNode } from '#packages/openapi-client/operations/index.ts'
import { serializeConversationFieldPath } from './field-ids.ts'

export interface SchemaField {
  descriptor: FieldDescriptor
  reference: FieldReference
  fieldId: string
  /** The type of the related records in which the field lies. */
  relationshipTarget?: ObjectIdentifier
  /** The name of the relationship that was folded into this field. */
  inlineLabel?: string | null
  /** The field stands for the related record itself. */
  isDisplayField: boolean
}

export type SchemaWalkEvent =
  | ({ kind: 'field' } & SchemaField)
  | { kind: 'enter_group'; groupId: string; label: string; iconName?: string | null }
  | { kind: 'exit_group'; groupId: string }

/** Tells of the fields and groups of one of the schema's trees, in their order. */
export function walkConversationSchema(schema: ObjectViewSchema, rows: SchemaRowNode, onEvent: (event: SchemaWalkEvent) => void): void {
  /** `stack` leads from the meeting to `object`; its last `ownHops` relationships are those of this node. */
  function visit(node: SchemaRowNode, object: ObjectIdentifier, stack: string[], ownHops: number): void {
    const relationshipTarget = stack.length > 0 && schema.relationships[stack.at(-1)!] ? object : undefined
    for (const id of node.field_descriptor_ids ?? []) {
      const descriptor = schema.field_descriptors[id]
      if (!descriptor) continue
      // A node of several hops also lists fields of the record that the first one reaches.
      const isOnTheWay = ownHops > 1 && !objectIdentifiersEqual(descriptor.object_identifier, object)
      const address = addressOf(descriptor, isOnTheWay ? stack.slice(0, 1 - ownHops) : stack)
      onEvent({ kind: 'field', ...address, relationshipTarget, isDisplayField: isRelationshipDisplayLeaf(descriptor, relationshipTarget) })
    }
    for (const child of node.children ?? []) {
      const groupId = child.nested_object_type
      if (hopsOf(child).length > 0) visitRelationship(child, stack)
      else if (groupId) inGroup(groupId, child.display_name ?? groupId, child.icon_name ?? 'folder', () => visit(child, object, stack, 0))
    }
  }

  function visitRelationship(node: SchemaRowNode, stack: string[]): void {
    const hops = hopsOf(node)
    const first = schema.relationships[hops[0]!]
    const target = targetOf(schema, node) ?? first?.target_object_identifier
    if (!target) return
    const folded = tryCollapseRelationshipChain(schema, node, stack)
    if (folded) return onEvent({ kind: 'field', ...folded })
    const label = node.display_name ?? first?.display_name ?? hops[0]!
    inGroup(hops[0]!, label, node.icon_name ?? first?.icon_name, () => visit(node, target, [...stack, ...hops], hops.length))
  }

  function inGroup(groupId: string, label: string, iconName: string | null | undefined, visitContent: () => void): void {
    onEvent({ kind: 'enter_group', groupId, label, iconName })
    visitContent()
    onEvent({ kind: 'exit_group', groupId })
  }

  visit(rows, schema.root_object_identifier, [], 0)
}

/** The relationships that a node follows, the first one first. */
export function hopsOf({ relationship_id, relationship_ids }: SchemaRowNode): string[] {
  if (relationship_ids?.length) return relationship_ids
  return relationship_id ? [relationship_id] : []
}

/** The type of the records that a node reaches. */
export function targetOf(schema: ObjectViewSchema, node: SchemaRowNode): ObjectIdentifier | undefined {
  return node.related_object_identifier ?? schema.relationships[hopsOf(node).at(-1) ?? '']?.target_object_identifier
}

/** A way that leads to nothing but a related record becomes one field, in place of a group with one entry. */
function tryCollapseRelationshipChain(schema: ObjectViewSchema, node: SchemaRowNode, stack: string[]): SchemaField | undefined {
  const [hop, ...further] = hopsOf(node)
  if (hop === undefined || further.length > 0) return undefined
  const [ids, children] = [node.field_descriptor_ids ?? [], node.children ?? []]
  if (ids.length + children.length !== 1) return undefined
  if (children[0]) return tryCollapseRelationshipChain(schema, children[0], [...stack, hop])

  const descriptor = schema.field_descriptors[ids[0]!]
  const relationshipTarget = targetOf(schema, node)
  if (!descriptor || !isRelationshipDisplayLeaf(descriptor, relationshipTarget)) return undefined
  const inlineLabel = node.display_name ?? schema.relationships[hop]?.display_name
  return { ...addressOf(descriptor, [...stack, hop]), relationshipTarget, inlineLabel, isDisplayField: true }
}

function isRelationshipDisplayLeaf(
  { field_identity: { kind, path }, object_identifier }: FieldDescriptor,
  target: ObjectIdentifier | undefined
): boolean {
  return target !== undefined && kind === 'standard' && path.join('.') === 'id' && objectIdentifiersEqual(object_identifier, target)
}

function addressOf(descriptor: FieldDescriptor, stack: string[]): Pick<SchemaField, 'descriptor' | 'reference' | 'fieldId'> {
  const reference = stack.reduceRight<FieldReference>((field, relationship_id) => ({ relationship_id, field }), {
    path: descriptor.field_identity.path
  })
  return { descriptor, reference, fieldId: serializeConversationFieldPath(reference) }
}
