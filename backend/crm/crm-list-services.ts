/*
 * Connects the list operations of several services to `listObjects`. Nearly all entries come from
 * the `list` helper, which ties a record name to the shared request schema. Two differ: custom
 * object records are rewritten into a request for products, and permission set groups are returned
 * whole, without filter or pages.
 */
import { objectIdentifiersEqual, standardObject, type ListRequest, type ObjectIdentifier } from '#packages/list-filter/index.ts'
import type { BackendParts } from '../backend-parts.ts'
import { invalid, notFound } from '../http/problem.ts'
import { listObjects } from '../lists/list-objects.ts'
import { ListRequestSchema } from '../lists/list-request-schema.ts'
import { PRODUCT_OBJECT } from '../metadata/custom-objects.ts'
import type { Handlers } from '../operations/handlers.ts'
import type { ObjectName, UserRecord } from '../storage/object-records.ts'

/** The operations that do nothing but list one kind of record. */
export function crmListServices(parts: BackendParts): Handlers {
  // Being generic keeps the literal name, so `listObjects` is called with 'account' and not with
  // just any `ObjectName`.
  const list = <Name extends ObjectName>(name: Name) => ({
    body: ListRequestSchema,
    answer: ({ user, body }: { user: UserRecord; body: ListRequest }) => listObjects(parts, user, name, body)
  })
  return {
    AccountService: { listAccountsV2: list('account') },
    ContactService: { listContactsV2: list('contact') },
    CustomObjectService: {
      listCustomObjectRecords: {
        body: ListRequestSchema,
        answer: ({ user, path, body }) => {
          // Products are the one custom object served here, so any other id is not found.
          if (path.custom_object_id !== PRODUCT_OBJECT.object_id) throw notFound('No custom object found')
          // Filter and sorting each name their primary object, so both have to be rewritten to
          // match the 'product' records.
          const request = { ...body, filter_spec: ofProducts(body.filter_spec), sorting_spec: ofProducts(body.sorting_spec) }
          return listObjects(parts, user, 'product', request)
        }
      }
    },
    PipelineService: { listPipelines: list('pipeline') },
    UserService: { listUsersV2: list('user') },
    TeamService: { listTeams: list('team') },
    SequenceService: { listSequences: list('sequence') },
    ScheduleService: { listEventSchedulesV2: list('event_schedule') },
    DomainObjectListService: { listDomainObjectLists: list('domain_object_list') },
    PermissionService: { listPermissionSetGroups: { answer: () => parts.records.of('permission_set_group').all() } },
    EmailsService: { listTemplates: list('email_template'), listEmailAccounts: list('email_account') }
  }
}

/** Here the products are kept like any other records. */
function ofProducts<Spec extends { primary_object_identifier: ObjectIdentifier }>(spec: Spec | undefined): Spec | undefined {
  // A missing spec passes, but one for another object is refused rather than quietly turned to
  // products.
  if (spec && !objectIdentifiersEqual(spec.primary_object_identifier, PRODUCT_OBJECT))
    throw invalid('This operation lists the custom object')
  // Returns a copy with the new identifier and leaves the request's own spec as it was; undefined
  // stays undefined.
  return spec && { ...spec, primary_object_identifier: standardObject('product') }
}
