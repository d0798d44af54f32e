/*
 * Turns an object type into options for a picker. sourceOf finds how its records are listed,
 * objectFilterSpec builds the filter from fixed conditions, search and ids, and loadObjectOptions
 * sends it with a cursor and has recordsToOptions read the reply. supportsServerSearch tells
 * whether a search has to go to the backend. A type without a source gets no options, no filter
 * and no server search.
 */
import {
  allOf,
  anyOf,
  fieldFilter,
  standardObject,
  type FilterSpec,
  type ListCursor,
  type ListFilter,
  type ListRequest,
  type ObjectIdentifier,
  type ValueFilter
} from '#packages/list-filter/index.ts'
import {
  AccountService,
  ContactService,
  CustomObjectService,
  DomainObjectListService,
  EmailsService,
  PermissionService,
  PipelineService,
  ScheduleService,
  SequenceService,
  TeamService,
  UserService
} from '#packages/openapi-client/index.ts'
import type { FieldOption } from '../../model/filter-field.ts'
import { recordsToOptions, type LabelKind } from './records-to-options.ts'

/** How the records of one type are asked for. */
interface OptionSource {
  list: (request: { body: ListRequest; throwOnError: true }) => Promise<{ data?: unknown }>
  /** Without them the list takes no filter. */
  searchFields?: string[]
  /** All records come at once, and the picker searches them. */
  isLoadedWhole?: boolean
  /**
   * These are joined by AND with the search and the ids, so a record has to meet them in either
   * case.
   */
  conditions?: ListFilter[]
  /**
   * The type to name in the filter where it differs from the one picked: contact_list and
   * account_list are both asked for as 'domain_object_list'.
   */
  listedAs?: string
  cursor?: ListCursor
  labelKind?: LabelKind
}

/** Only records that have the field at all. The backend wants no value with this operator. */
const isFilled = (field: string): ValueFilter => ({ filter_type: 'VALUE', field: { path: [field] }, operator: 'NBLANK' })

/**
 * Contact lists and account lists come from the same endpoint, and the condition on item_type
 * alone tells them apart.
 */
const listOf = (itemType: string): OptionSource => ({
  list: DomainObjectListService.listDomainObjectListsApiV1DomainObjectListsListPost,
  listedAs: 'domain_object_list',
  searchFields: ['name'],
  conditions: [fieldFilter('item_type', 'EQ', itemType)]
})

/**
 * The picker searches just what was loaded, so the page must be large enough for all mailboxes;
 * one beyond it could not be found.
 */
const MAILBOXES: OptionSource = {
  list: EmailsService.listEmailAccountsApiV2EmailsAccountsListPost,
  searchFields: ['display_name'],
  isLoadedWhole: true,
  conditions: [fieldFilter('archived_at', 'BLANK'), fieldFilter('status', 'IN', ['READY', 'WARMING_UP'])],
  cursor: { page_index: 1, page_size: 10_000 },
  labelKind: 'mailbox'
}

const SOURCES: Record<string, OptionSource> = {
  account: { list: AccountService.listAccountsV2ApiV1AccountsListPost, searchFields: ['display_name', 'official_website'] },
  contact: { list: ContactService.listContactsV2ApiV1ContactsListPost, searchFields: ['display_name', 'primary_email'] },
  user: {
    list: UserService.listUsersV2ApiV1UsersListPost,
    searchFields: ['first_name', 'last_name', 'email'],
    conditions: [isFilled('first_name'), isFilled('last_name'), fieldFilter('organization_association_status', 'EQ', 'ACTIVE')],
    labelKind: 'user'
  },
  pipeline: { list: PipelineService.listPipelinesApiV1PipelinesListPost, searchFields: ['display_name'] },
  sequence: {
    list: SequenceService.listSequencesApiV1SequencesListPost,
    searchFields: ['name'],
    conditions: [fieldFilter('status', 'NE', 'TERMINATED')]
  },
  team: { list: TeamService.listTeamsApiV1TeamsListPost, searchFields: ['name'] },
  event_schedule: {
    list: ScheduleService.listEventSchedulesV2ApiV1EventScheduleListV2Post,
    searchFields: ['scheduler_title'],
    labelKind: 'event'
  },
  contact_list: listOf('CONTACT'),
  account_list: listOf('ACCOUNT'),
  email_account: MAILBOXES,
  mailbox: MAILBOXES,
  permission_set_group: {
    // The request is not passed on, so neither a search nor ids narrow this reply.
    list: () => PermissionService.listPermissionSetGroupsApiV1PermissionPermissionSetGroupListGet({ throwOnError: true }),
    isLoadedWhole: true
  }
}

/**
 * A standard name that SOURCES lacks gives undefined. A custom object always gets a source, with
 * its id in the request path and no fixed conditions.
 */
function sourceOf(object: ObjectIdentifier): OptionSource | undefined {
  if (object.object_kind === 'STANDARD') return SOURCES[object.object_name]
  const path = { custom_object_id: object.object_id }
  return {
    list: (request) => CustomObjectService.listCustomObjectRecordsApiV1CustomObjectDataCustomObjectIdListRecordsPost({ ...request, path }),
    searchFields: ['display_name']
  }
}

export function supportsServerSearch(object: ObjectIdentifier): boolean {
  const source = sourceOf(object)
  return source !== undefined && !source.isLoadedWhole
}

/** Asks for the records that may be offered and match a search, or have one of the ids. */
export function objectFilterSpec(object: ObjectIdentifier, search = '', ids: string[] = []): FilterSpec | undefined {
  const { searchFields, conditions = [], listedAs } = sourceOf(object) ?? {}
  if (!searchFields) return undefined
  // This has to be a copy: conditions belongs to the shared entry in SOURCES, and the pushes below
  // would pile up there from call to call.
  const filters = [...conditions]
  // A match in one field is enough: 'Ann ' for a contact asks for 'ann' in display_name or in
  // primary_email.
  if (search) filters.push(anyOf(...searchFields.map((name) => fieldFilter(name, 'CONTAINS', search.toLowerCase().trim()))))
  if (ids.length > 0) filters.push(fieldFilter('id', 'IN', ids))
  // A single filter goes unwrapped. With none, filters[0] is undefined and so is the result, which
  // asks for the plain first page.
  const filter = filters.length > 1 ? allOf(...filters) : filters[0]
  return filter && { primary_object_identifier: listedAs ? standardObject(listedAs) : object, filter }
}

export async function loadObjectOptions(object: ObjectIdentifier, search = '', ids: string[] = []): Promise<FieldOption[]> {
  const source = sourceOf(object)
  if (!source) return []
  // Just one page is loaded, of 250 records unless the source has its own cursor. Records beyond
  // it are reached by a search or by their ids.
  const body = { cursor: source.cursor ?? { page_size: 250 }, filter_spec: objectFilterSpec(object, search, ids) }
  return recordsToOptions(await source.list({ body, throwOnError: true }), source.labelKind)
}

/** The options of several lists in their order, each value once. */
export function joinOptions(lists: FieldOption[][]): FieldOption[] {
  // A Map keeps the order of first insertion: the values [[z], [a, z]] become z, a, and z keeps
  // the label from the first list.
  const options = new Map<string, FieldOption>()
  for (const option of lists.flat()) if (!options.has(option.value)) options.set(option.value, option)
  return [...options.values()]
}
