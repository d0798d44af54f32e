/*
 * Builds, once while the module loads, the description of what a list of meetings can be filtered
 * and sorted by. The calls of `field`, `reference` and `group` do two things at once: they enter a
 * descriptor or a relationship into a shared table, and return the id or row that names it. The
 * rows at the end therefore hold ids only, and each id leads to its entry in `descriptors`. Both
 * tables have to be declared above the first call that fills them. Filtering reaches into related
 * records too, while sorting has the meeting's own fields alone.
 */
import { standardObject, type ObjectIdentifier } from '#packages/list-filter/index.ts'
import type { FieldDescriptor, ObjectViewSchema, SchemaRelationship, SchemaRowNode } from '#packages/openapi-client/operations/index.ts'
import { STAGE_LIST_ID } from '../team/customers.ts'
import { selectLists } from '../team/select-lists.ts'
import { PRODUCT_OBJECT } from './custom-objects.ts'

type FieldType = FieldDescriptor['field_type']

/**
 * The keys are the types that `field` and `group` accept. A name here also becomes the title of
 * the `id` field with which each group begins.
 */
const NAMES = { meeting: 'Meeting', account: 'Account', pipeline: 'Opportunity', user: 'User', contact: 'Contact' }
/**
 * Needs the same keys as `NAMES`, since `group` looks up its icon here. The schema's `objects` are
 * made from these entries too.
 */
const ICONS = { meeting: 'event', account: 'briefcase', pipeline: 'attach_money', user: 'users', contact: 'users' }

type ObjectName = keyof typeof NAMES

/**
 * Filled as a side effect of `field`, so a call whose result nobody keeps still adds a field to
 * the schema.
 */
const descriptors: Record<string, FieldDescriptor> = {}

/** Describes one field and gives the id under which the rows name it. */
function field(object: ObjectName, name: string, display_name: string, field_type: FieldType, more: Partial<FieldDescriptor> = {}): string {
  // The type is part of the id because names recur: `account.stage_id` and `pipeline.stage_id` are
  // two fields with different lists. A second call with the same type and name replaces the first
  // descriptor.
  const id = `${object}.${name}`
  const field_identity = { kind: 'standard', path: [name] }
  // `more` comes last so that it can override what stands before it, such as `is_list` or the
  // object identifier.
  descriptors[id] = { object_identifier: standardObject(object), field_identity, field_type, display_name, is_list: false, ...more }
  return id
}

/** A field that holds the id of a record of another type. */
function reference(object: ObjectName, name: string, display_name: string, to: string | ObjectIdentifier, icon_name = 'list'): string {
  // The identifier given here replaces that of the owning type. The field `meeting.owner_user_id`
  // keeps `meeting` in its id and path, but its descriptor points to `user`.
  return field(object, name, display_name, 'OBJECT_REFERENCE', {
    object_identifier: typeof to === 'string' ? standardObject(to) : to,
    icon_name
  })
}

const TEXT = { icon_name: 'text_field' }
const CHECK_BOX = { icon_name: 'check_box' }
const CHOICE = { icon_name: 'circle-chevron-down' }

/**
 * These ids serve both the filter rows and the sort rows, so a field added here appears in both.
 */
const ownFields = [
  field('meeting', 'title', 'Title', 'TEXT', TEXT),
  field('meeting', 'description', 'Description', 'TEXT', TEXT),
  field('meeting', 'starts_at', 'Starts at', 'TIMESTAMP', { icon_name: 'event' }),
  // Fields of these two types are compared with days too, so they hold whole time stamps.
  field('meeting', 'started_at', 'Recording started', 'TIME_OF_DAY', { icon_name: 'clock-3' }),
  field('meeting', 'ended_at', 'Recording ended', 'LOCAL_TIME_OF_DAY', { icon_name: 'clock-3' }),
  field('meeting', 'meeting_platform', 'Platform', 'DEFAULT_ENUM', {
    ...CHOICE,
    enum_values: ['Zoom', 'Google Meet', 'Microsoft Teams'].map((value) => ({ value, display_name: value }))
  }),
  field('meeting', 'is_external_meeting', 'With customers', 'BOOLEAN_CHECKBOX', CHECK_BOX),
  field('meeting', 'is_no_show', 'No show', 'BOOLEAN_CHECKBOX', CHECK_BOX),
  reference('meeting', 'owner_user_id', 'Owner', 'user')
]

const relationships: Record<string, SchemaRelationship> = {}

/** A group of the fields of a related record, of which the record itself is the first. */
function group(relationship_id: string, to: ObjectName, display_name: string, ...fields: string[]): SchemaRowNode {
  // Keyed by relationship and not by type, since organizer and invited colleagues both lead to
  // `user` under different titles.
  relationships[relationship_id] = { target_object_identifier: standardObject(to), display_name, icon_name: ICONS[to] }
  // Two groups of users enter `user.id` twice, which does no harm because both descriptors are
  // alike.
  return { relationship_id, field_descriptor_ids: [field(to, 'id', NAMES[to], 'OBJECT_REFERENCE'), ...fields] }
}

/**
 * The select lists named here are the ones that `getSelectList` finds by id.
 */
const accountFields = [
  field('account', 'category_list', 'Industry', 'TEXT', { is_list: true }),
  field('account', 'technology_list', 'Technologies', 'TEXT', { is_list: true }),
  field('account', 'location_list', 'Locations', 'TEXT', { ...TEXT, is_list: true }),
  field('account', 'employee_count', 'Employees', 'NUMERIC', { icon_name: 'hash' }),
  field('account', 'tier_id', 'Tier', 'SINGLE_SELECT', { ...CHOICE, select_list_id: selectLists.tier.id }),
  field('account', 'shift_pattern_id_list', 'Shifts', 'MULTI_SELECT', { is_list: true, select_list_id: selectLists.shiftPattern.id }),
  field('account', 'stage_id', 'Stage', 'STAGE_LIST', { ...CHOICE, select_list_ids: { account_stage: [selectLists.accountStage.id] } }),
  reference('account', 'account_list_id', 'List', 'account_list')
]

/**
 * The stages of a deal come from `STAGE_LIST_ID`, which has a service of its own, and not from
 * `selectLists` like those of an account.
 */
const dealFields = [
  field('pipeline', 'amount', 'Amount', 'CURRENCY', { icon_name: 'attach_money' }),
  field('pipeline', 'probability', 'Probability', 'PERCENT', { icon_name: 'hash' }),
  field('pipeline', 'expected_close_date', 'Close date', 'LOCAL_DATE', { icon_name: 'event' }),
  field('pipeline', 'stage_id', 'Stage', 'STAGE_LIST', { ...CHOICE, select_list_ids: { pipeline_stage: [STAGE_LIST_ID] } }),
  reference('pipeline', 'product_id', 'Product', PRODUCT_OBJECT, 'blend'),
  reference('pipeline', 'team_id', 'Team', 'team', 'users'),
  reference('pipeline', 'permission_set_group_id', 'Visible to', 'permission_set_group', 'users')
]

// No row names it: the app adds the fields of this type itself.
field('pipeline', 'stage_list_id', 'Pipeline', 'OPPORTUNITY_PIPELINE', CHOICE)

/**
 * A heading within the opportunity group. It has no relationship id, as its fields belong to the
 * opportunity itself.
 */
const outreach: SchemaRowNode = {
  nested_object_type: 'outreach',
  display_name: 'Outreach',
  field_descriptor_ids: [
    reference('pipeline', 'sequence_id', 'Sequence', 'sequence', 'scroll-text'),
    reference('pipeline', 'event_schedule_id', 'Booking page', 'event_schedule', 'event'),
    reference('pipeline', 'contact_list_id', 'Contact list', 'contact_list'),
    reference('pipeline', 'email_account_id', 'Mailbox', 'email_account', 'mail')
  ]
}

/**
 * A group's relationship id must be unique, or the later one would take the earlier one's title
 * and target.
 */
const groups = [
  group('dca__meeting__to__account', 'account', 'Account', ...accountFields),
  { ...group('dca__meeting__to__pipeline', 'pipeline', 'Opportunity', ...dealFields), children: [outreach] },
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
