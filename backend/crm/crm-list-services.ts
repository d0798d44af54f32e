import type { ListRequest } from '#packages/list-filter/index.ts'
import type { BackendParts } from '../backend-parts.ts'
import { listObjects } from '../lists/list-objects.ts'
import { ListRequestSchema } from '../lists/list-request-schema.ts'
import type { Handlers } from '../operations/handlers.ts'
import type { ObjectName, UserRecord } from '../storage/object-records.ts'

/** The operations that do nothing but list one kind of record. */
export function crmListServices(parts: BackendParts): Handlers {
  const list = <Name extends ObjectName>(name: Name) => ({
    body: ListRequestSchema,
    answer: ({ user, body }: { user: UserRecord; body: ListRequest }) => listObjects(parts, user, name, body)
  })
  return {
    AccountService: { listAccountsV2: list('account') },
    ContactService: { listContactsV2: list('contact') },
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
