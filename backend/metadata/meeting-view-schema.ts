import { standardObject } from '#packages/list-filter/index.ts'
import type { FieldDescriptor, ObjectViewSchema, SchemaRelationship, SchemaRowNode } from '#packages/openapi-client/operations/index.ts'
import { STAGE_LIST_ID } from '../team/customers.ts'

type FieldType = FieldDescriptor['field_type']

const NAMES = { meeting: 'Meeting', account: 'Account', pipeline: 'Opportunity', user: 'User', contact: 'Contact' }
const ICONS = { meeting: 'event', account: 'briefcase', pipeline: 'attach_money', user: 'users', contact: 'users' }

type ObjectName = keyof typeof NAMES

const descriptors: Record<string, FieldDescriptor> = {}

/** Describes one field and gives the id under which the rows name it. */
function field(object: ObjectName, name: string, display_name: string, field_type: FieldType, more: Partial<FieldDescriptor> = {}): string {
  const id = `${object}.${name}`
  const field_identity = { kind: 'standard', path: [name] }
  descriptors[id] = { object_identifier: standardObject(object), field_identity, field_type, display_name, is_list: false, ...more }
  return id
}

const ownFields = [
  field('meeting', 'title', 'Title', 'TEXT', { icon_name: 'text_field' }),
  field('meeting', 'description', 'Description', 'TEXT', { icon_name: 'text_field' }),
  field('meeting', 'starts_at', 'Starts at', 'TIMESTAMP', { icon_name: 'event' }),
  field('meeting', 'meeting_platform', 'Platform', 'DEFAULT_ENUM', {
    icon_name: 'list',
    enum_values: ['Zoom', 'Google Meet', 'Microsoft Teams'].map((value) => ({ value, display_name: value }))
  }),
  field('meeting', 'is_external_meeting', 'With customers', 'BOOLEAN_CHECKBOX', { icon_name: 'check_box' }),
  field('meeting', 'is_no_show', 'No show', 'BOOLEAN_CHECKBOX', { icon_name: 'check_box' })
]

const relationships: Record<string, SchemaRelationship> = {}

/** A group of the fields of a related record, of which the record itself is the first. */
function group(relationship_id: string, to: ObjectName, display_name: string, ...fields: string[]): SchemaRowNode {
  relationships[relationship_id] = { target_object_identifier: standardObject(to), display_name, icon_name: ICONS[to] }
  return { relationship_id, field_descriptor_ids: [field(to, 'id', NAMES[to], 'OBJECT_REFERENCE'), ...fields] }
}

const groups = [
  group('dca__meeting__to__account', 'account', 'Account', field('account', 'industry', 'Industry', 'TEXT', { icon_name: 'text_field' })),
  group(
    'dca__meeting__to__pipeline',
    'pipeline',
    'Opportunity',
    field('pipeline', 'amount', 'Amount', 'CURRENCY', { icon_name: 'attach_money' }),
    field('pipeline', 'stage_id', 'Stage', 'STAGE_LIST', { icon_name: 'list', select_list_ids: { pipeline_stage: [STAGE_LIST_ID] } })
  ),
  group('dca__meeting__to__organizer_user', 'user', 'Organizer'),
  group('dca__meeting__to__invitee_user', 'user', 'Invited colleagues'),
  group('dca__meeting__to__invitee_contact', 'contact', 'Invited contacts')
]

/** By which fields meetings can be filtered and sorted. */
export const meetingViewSchema: ObjectViewSchema = {
  root_object_identifier: standardObject('meeting'),
  field_descriptors: descriptors,
  relationships,
  objects: Object.fromEntries(
    Object.entries(ICONS).map(([name, icon_name]) => [name, { object_identifier: standardObject(name), icon_name }])
  ),
  filter_rows: { field_descriptor_ids: ownFields, children: groups },
  sort_rows: { field_descriptor_ids: ownFields }
}
