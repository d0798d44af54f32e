import { createClient } from './client/client.ts'
import { createServiceCalls } from './client/operation-call.ts'
import { createDesktopFetch } from './transport/desktop-fetch.ts'
import { API_BASE_URL } from './transport/desktop-host.ts'

/** The backend's services, for calls that leave the cache alone. Their errors are what the backend answered, as it came. */
export const {
  AccountService,
  AgentSessionService,
  CalendarService,
  ChatScheduleService,
  ChatService,
  CitationService,
  ContactService,
  ConversationService,
  CustomObjectService,
  DomainCrmAssociationsService,
  DomainObjectListService,
  EmailsService,
  FilesystemService,
  LocalMeetingSessionService,
  MeetingService,
  MetadataService,
  NoteService,
  ObjectMetadataService,
  OrganizationService,
  PermissionService,
  PipelineService,
  PipelineStageService,
  QuotaService,
  ScheduleService,
  SelectListsService,
  SequenceService,
  TeamService,
  TrackerService,
  TranscriptService,
  UserFeedbackService,
  UserService
} = createServiceCalls(createClient({ baseUrl: API_BASE_URL, fetch: createDesktopFetch() }))
