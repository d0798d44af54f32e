/*
 * Adds the id of a pipeline field to the root node if the field belongs to the root object, or
 * else to direct children that reach its object. Changed nodes are copies, so the given schema
 * stays as it was.
 */
import { objectIdentifiersEqual } from '#packages/list-filter/index.ts'
import type { ObjectViewSchema, SchemaRowNode } from '#packages/openapi-client/operations/index.ts'
import { hopsOf, targetOf } from './walk-conversation-schema.ts'

/** The schema's tree of filterable fields, with the pipeline fields that it leaves out. */
export function injectPipelineDescriptors(schema: ObjectViewSchema): SchemaRowNode {
  let rows = schema.filter_rows
  for (const [id, { field_type, object_identifier: object }] of Object.entries(schema.field_descriptors)) {
    if (field_type !== 'OPPORTUNITY_PIPELINE') continue
    // Keeps an id from standing twice in one node.
    const lacks = (node: SchemaRowNode) => !node.field_descriptor_ids?.includes(id)
    const withField = (node: SchemaRowNode) => ({ ...node, field_descriptor_ids: [...(node.field_descriptor_ids ?? []), id] })
    if (objectIdentifiersEqual(object, schema.root_object_identifier)) {
      if (lacks(rows)) rows = withField(rows)
      continue
    }
    const home = rows.children?.find((child) => {
      const target = targetOf(schema, child)
      return hopsOf(child).length > 0 && lacks(child) && target !== undefined && objectIdentifiersEqual(target, object)
    })
    // Without a child that reaches the object, the field is left out.
    if (!home) continue
    // Siblings that end in the same relationship get the field too: the hops ['a', 'b'] and ['b']
    // both end in 'b'.
    const sharesRelationship = (child: SchemaRowNode) => hopsOf(child).at(-1) === hopsOf(home).at(-1) && lacks(child)
    rows = { ...rows, children: rows.children?.map((child) => (sharesRelationship(child) ? withField(child) : child)) }
  }
  return rows
}
