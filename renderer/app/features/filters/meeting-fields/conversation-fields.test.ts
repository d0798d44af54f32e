/*
 * Builds small schemas in memory, turns their rows into filter or sort fields, and compares the
 * resulting tree in a short form of labels and paths. Descriptors stay the same for the cases;
 * what varies is the rows, which say which fields are offered and through which relationships they
 * are reached. Since the outlines are compared as ordered lists, the cases check sorting and
 * pinning as well as content.
 */
import { expect, it } from 'vitest'
import { standardObject } from '#packages/list-filter/index.ts'
import type { FieldDescriptor, ObjectViewSchema, SchemaRowNode } from '#packages/openapi-client/operations/index.ts'
import { isFieldGroup, type FieldNode, type TreeField } from '../model/filter-field.ts'
import { conversationSchemaToFilterFields, conversationSchemaToSortFields } from './conversation-fields.ts'

/**
 * The key of each entry is both the descriptor id and its source: the object stands before the dot
 * and the field name after it. These types get special treatment, while the ids in TEXTS are plain
 * text.
 */
const TYPES = {
  'account.id': 'OBJECT_REFERENCE',
  'user.id': 'OBJECT_REFERENCE',
  'meeting.kind': 'DEFAULT_ENUM',
  'account.pipeline': 'OPPORTUNITY_PIPELINE'
}
const TEXTS = ['meeting.title', 'meeting.is_no_show', 'meeting.agenda', 'account.city', 'user.email']

function schemaOf(rows: SchemaRowNode): ObjectViewSchema {
  // For example, 'account.city' becomes the object account with the path ['city']. No display name
  // is set, so the label falls back to the last part of the path, here city.
  const describe = ([id, field_type]: string[]): [string, FieldDescriptor] => {
    const [object = '', name = ''] = id!.split('.')
    return [id!, { object_identifier: standardObject(object), field_identity: { kind: 'standard', path: [name] }, field_type: field_type! }]
  }
  // Both relationships start out from names the rows use: owner leads to a user, so a path says
  // owner where the descriptor says user.
  const to = (name: string, display_name: string) => ({ target_object_identifier: standardObject(name), display_name })
  return {
    root_object_identifier: standardObject('meeting'),
    field_descriptors: Object.fromEntries([...Object.entries(TYPES), ...TEXTS.map((id) => [id, 'TEXT'])].map(describe)),
    relationships: { account: to('account', 'Account'), owner: to('user', 'Owner') },
    objects: {},
    filter_rows: rows,
    sort_rows: rows
  }
}

/** Each field as its label and the names on the way to it. */
function outline(nodes: FieldNode<TreeField>[]): unknown[] {
  // Takes the quoted words that are directly followed by a comma or a closing bracket and joins
  // them with dots. A quoted word before a colon, such as a key, is left out.
  const way = (id: string) => [...id.matchAll(/"(\w+)"[,\]]/g)].map(([, name]) => name).join('.')
  return nodes.map((node) => (isFieldGroup(node) ? { [node.label]: outline(node.children) } : `${node.label} = ${way(node.id)}`))
}

// Each case holds its title, the rows and the expected outline. In the first one, kind drops out
// because its enum has no values, and missing because it has no descriptor. In the pipeline case
// the rows never name account.pipeline, so it can appear only because it is added, and id precedes
// city because it stands for the record itself.
it.each<[string, SchemaRowNode, unknown[]]>([
  [
    'puts the known fields first and skips what is of no use',
    {
      field_descriptor_ids: ['meeting.agenda', 'meeting.is_no_show', 'meeting.kind', 'meeting.title', 'missing'],
      children: [
        { nested_object_type: 'empty' },
        { relationship_id: 'unknown', field_descriptor_ids: ['user.id'] },
        { field_descriptor_ids: ['user.id'] }
      ]
    },
    ['title = title', 'is_no_show = is_no_show', 'agenda = agenda']
  ],
  [
    'folds a way to a record into one field, which comes first',
    {
      field_descriptor_ids: ['meeting.agenda'],
      children: [{ relationship_id: 'owner', children: [{ relationship_id: 'account', field_descriptor_ids: ['account.id'] }] }]
    },
    ['Account = owner.account.id', 'agenda = agenda']
  ],
  [
    'adds the pipeline field to the group of its object',
    { children: [{ relationship_id: 'account', field_descriptor_ids: ['account.city', 'account.id'] }] },
    [{ Account: ['id = account.id', 'city = account.city', 'pipeline = account.pipeline'] }]
  ],
  [
    'reaches the fields on the way of a chain by its first hop',
    { children: [{ relationship_ids: ['account', 'owner'], field_descriptor_ids: ['user.email', 'account.city'] }] },
    [{ Account: ['city = account.city', 'email = account.owner.email'] }]
  ]
])('%s', (_, rows, expected) => {
  expect(outline(conversationSchemaToFilterFields(schemaOf(rows)))).toEqual(expected)
})

// The enum without values gives no filter, yet sorting needs no values to choose from. By the
// alphabet kind would come first; title leads because it is in the preferred order.
it('sorts also by a field that nothing can be filtered by', () => {
  expect(outline(conversationSchemaToSortFields(schemaOf({ field_descriptor_ids: ['meeting.kind', 'meeting.title'] })))).toEqual([
    'title = title',
    'kind = kind'
  ])
})
