/*
 * Turns the client's operations table into one router. The service factories are gathered into a
 * map of handlers by service and operation name, and the loop over the table pairs each entry with
 * its handler, if there is one, and registers a route. So the table decides which addresses exist,
 * and the map decides how they answer. A request then runs through the closure in addRoute, which
 * joins user, path, query and body into one object for the handler. The user is read from the
 * context, so it must have been set before these routes run.
 */
import { Hono } from 'hono'
import type * as z from 'zod'
import { operations, type Operation, type ServiceName } from '#packages/openapi-client/operations/index.ts'
import type { BackendParts } from '../backend-parts.ts'
import { calendarService } from '../calendar/calendar-service.ts'
import { chatScheduleService, chatService, userFeedbackService } from '../chat/chat-service.ts'
import { agentSessionService, meetingQuestionService } from '../chat/meeting-questions.ts'
import { filesystemService } from '../chat/output-files.ts'
import { associationsService } from '../crm/associations-service.ts'
import { crmListServices } from '../crm/crm-list-services.ts'
import { suggestionService } from '../crm/suggestions.ts'
import { Problem } from '../http/problem.ts'
import { readBody } from '../http/read-body.ts'
import { conversationService } from '../meetings/conversation-service.ts'
import { localMeetingSessionService, transcriptService } from '../meetings/local-session-service.ts'
import { meetingService } from '../meetings/meeting-service.ts'
import { metadataServices } from '../metadata/metadata-services.ts'
import { citationService, noteService } from '../notes/note-service.ts'
import { organizationService, quotaService, trackerService } from '../people/organization-services.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import type { Handlers } from './handlers.ts'

/**
 * The loop calls handlers of many different operations through this loose shape; their exact types
 * are checked where `services` is declared as Handlers.
 */
type AnyHandler = { body?: z.ZodType; answer: (request: object) => unknown }

/** Answers the operations of the client's table. */
export function operationRoutes(parts: BackendParts): Hono<SignedInEnvironment> {
  // Later keys win over the spread ones, and in MeetingService an operation found in both objects
  // would come from meetingQuestionService.
  const services: Handlers = {
    ...crmListServices(parts),
    ...metadataServices,
    AgentSessionService: agentSessionService(parts),
    CalendarService: calendarService(parts),
    ChatScheduleService: chatScheduleService,
    ChatService: chatService(parts),
    CitationService: citationService(parts),
    ConversationService: conversationService(parts),
    DomainCrmAssociationsService: associationsService(parts),
    FilesystemService: filesystemService(parts),
    LocalMeetingSessionService: localMeetingSessionService(parts),
    MeetingService: { ...meetingService(parts), ...meetingQuestionService(parts) },
    NoteService: noteService(parts),
    ObjectMetadataService: suggestionService(parts),
    OrganizationService: organizationService(parts),
    QuotaService: quotaService(),
    TrackerService: trackerService(parts),
    TranscriptService: transcriptService(parts),
    UserFeedbackService: userFeedbackService(parts)
  }

  const routes = new Hono<SignedInEnvironment>()
  for (const [name, ofService] of Object.entries(operations)) {
    for (const [operationName, operation] of Object.entries<Operation>(ofService)) {
      // A missing service or operation gives undefined here and still gets a route, which answers
      // 501 when it is called.
      const handlers = services[name as ServiceName] as Record<string, AnyHandler> | undefined
      addRoute(routes, operation, handlers?.[operationName])
    }
  }
  return routes
}

function addRoute(routes: Hono<SignedInEnvironment>, { verb, path }: Operation, handler: AnyHandler | undefined): void {
  // Rewrites the table's placeholders for Hono: `/x/{meeting_id}` becomes `/x/:meeting_id`.
  routes.on(verb, path.replaceAll(/\{(\w+)\}/g, ':$1'), async (context) => {
    if (!handler) throw new Problem(501, `The development backend does not answer ${verb} ${path} yet`)
    // Without a schema the request's body stays unread and the handler gets undefined.
    const body = handler.body && (await readBody(context, handler.body))
    const request = { user: context.get('user'), path: context.req.param(), query: context.req.query(), body }
    const answer = await handler.answer(request)
    // JSON has no undefined, so a handler that returns nothing sends an empty object; null is sent
    // as null.
    return context.json(answer === undefined ? {} : answer)
  })
}
