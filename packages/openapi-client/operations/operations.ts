/*
 * Describes each request as data: verb, path, the types of body and answer, and how the result is
 * judged and cached. `json<T>()` returns an empty object at run time, so the types guide the
 * compiler but check no reply. An entry with `read` or `write` gets a hook; one with neither is
 * only called directly. Resource names tie writes to reads: `createNote` names 'note', so the
 * answers of `listNotes` become stale after it. A write with an empty `write` makes nothing stale,
 * and a misspelt resource would go unnoticed, since any string is accepted.
 */
import type { ListAnswer, ListCursor, ListRequest, ObjectIdentifier, RecordEntry } from '#packages/list-filter/index.ts'
import { json, type Operation } from './operation.ts'
import type { AiRecFilter, AiRecommendation } from './records/ai-recommendation.ts'
import type { CalendarEventEntry } from './records/calendar-event.ts'
import type { Chat, ChatSearchResult, CreateChatBody, FeedbackBody, StoredFile, StoredMessage, UpdateChatBody } from './records/chat.ts'
import type {
  Account,
  CrmAssociationBody,
  CustomObjectRecord,
  DomainObjectList,
  EventSchedule,
  PermissionSetGroup,
  Pipeline,
  Sequence,
  Team
} from './records/crm.ts'
import type { EmailAccount, EmailTemplate } from './records/email.ts'
import type { ActiveLocalSession, AttachTextBody, StartedLocalSession, Transcript } from './records/local-session.ts'
import type {
  AttachBotBody,
  ConversationGroup,
  CreateAdhocMeetingBody,
  CreateMeetingShareBody,
  MeetingEntry,
  MeetingShare,
  PatchMeetingBody,
  PreMeetingPrep
} from './records/meeting.ts'
import type { Citation, CreateNoteBody, ListCitationsBody, NoteEntry, NoteView } from './records/note.ts'
import type { ObjectViewSchema } from './records/object-view-schema.ts'
import type { Organization, PatchOrganizationBody, Tracker, UsageDetails, UsageDetailsBody } from './records/organization.ts'
import type { Contact, User } from './records/person.ts'
import type { SelectList, StageList, StageListSummary } from './records/select-lists.ts'

/** Every backend operation that the page calls, by service. Calls, hooks and the development backend all follow this table. */
export const operations = {
  MeetingService: {
    listMeetingsV2: {
      verb: 'POST',
      path: '/api/v1/meetings/_list',
      body: json<ListRequest>(),
      answer: json<ListAnswer<MeetingEntry>>(),
      read: { resource: 'meeting', v2: true }
    },
    createAdhocMeeting: {
      verb: 'POST',
      path: '/api/v1/meetings/_create_adhoc',
      body: json<CreateAdhocMeetingBody>(),
      answer: json<{ meeting_id: string }>(),
      write: {},
      // So long the recorder keeps what is said for the meeting.
      timeoutMs: 15 * 60_000
    },
    patchMeeting: {
      verb: 'PATCH',
      path: '/api/v1/meetings/{meeting_id}',
      body: json<PatchMeetingBody>(),
      answer: json<{ id: string; title?: string | null; updated_at?: string | null } | null>(),
      write: { resources: ['meeting'] }
    },
    processMeetingCompletion: {
      verb: 'POST',
      path: '/api/v1/meetings/_process_meeting_completion',
      body: json<{ meeting_id: string }>(),
      expected: { success: true },
      timeoutMs: 60_000,
      write: {}
    },
    deleteMeeting: {
      verb: 'POST',
      path: '/api/v1/meetings/{meeting_id}/_delete',
      expected: { success: true },
      write: {}
    },
    associateAdhocMeetingWithCalendarEvent: {
      verb: 'POST',
      path: '/api/v1/meetings/_associate_calendar_event',
      body: json<{ adhoc_meeting_id: string; user_calendar_event_id: string }>(),
      write: {}
    },
    removeCalendarEventAssociation: {
      verb: 'POST',
      path: '/api/v1/meetings/_remove_calendar_event_association',
      body: json<{ meeting_id: string; user_calendar_event_id: string }>(),
      write: {}
    },
    attachBot: {
      verb: 'POST',
      path: '/api/v1/meetings/bots',
      body: json<AttachBotBody>(),
      write: {}
    },
    getTranscripts: {
      verb: 'GET',
      path: '/api/v1/meetings/{meeting_id}/transcripts',
      answer: json<Transcript>(),
      timeoutMs: 60_000,
      read: {}
    },
    getMeetingTranscriptionHintWords: {
      verb: 'GET',
      path: '/api/v1/meetings/{meeting_id}/transcription_hint_words',
      answer: json<{ words: string[] }>()
    },
    getActiveLocalMeetingSession: {
      verb: 'GET',
      path: '/api/v1/meetings/{meeting_id}/active_local_session',
      answer: json<ActiveLocalSession | null>(),
      read: {}
    },
    getActiveMeetingsFromLocalSessions: {
      verb: 'GET',
      path: '/api/v1/meetings/active_meetings_from_local_sessions',
      answer: json<ListAnswer<MeetingEntry>>(),
      read: {}
    },
    getPreMeetingPrep: {
      verb: 'GET',
      path: '/api/v1/meetings/{meeting_id}/pre_meeting_prep',
      answer: json<PreMeetingPrep>(),
      read: {}
    },
    generatePreMeetingPrep: {
      verb: 'POST',
      path: '/api/v1/meetings/{meeting_id}/_generate_pre_meeting_prep',
      write: {}
    },
    createMeetingShare: {
      verb: 'POST',
      path: '/api/v1/meetings/shares',
      body: json<CreateMeetingShareBody>(),
      answer: json<MeetingShare>(),
      write: { resources: ['meeting_share'] }
    },
    listMeetingShares: {
      verb: 'POST',
      path: '/api/v1/meetings/shares/_list',
      body: json<{ meeting_id: string }>(),
      answer: json<ListAnswer<MeetingShare>>(),
      read: { resource: 'meeting_share', op: 'list' }
    },
    askMeetingQa: {
      verb: 'POST',
      path: '/api/v1/meetings/{meeting_id}/qa',
      body: json<{ question: string; session_id: string }>(),
      expected: { success: true },
      timeoutMs: 120_000
    },
    getMeetingQaSession: {
      verb: 'GET',
      path: '/api/v1/meetings/{meeting_id}/qa/session',
      answer: json<{ session_id: string | null }>()
    }
  },

  LocalMeetingSessionService: {
    startLocalMeetingSession: {
      verb: 'POST',
      path: '/api/v1/local_meeting_sessions/start',
      body: json<{ meeting_id: string }>(),
      answer: json<StartedLocalSession>(),
      expected: { status: 'RECORDING' },
      write: {}
    },
    endLocalMeetingSession: {
      verb: 'POST',
      path: '/api/v1/local_meeting_sessions/end',
      body: json<{ session_id: string }>(),
      expected: { session_status: 'COMPLETED' },
      write: {}
    }
  },

  TranscriptService: {
    attachTextToTranscript: {
      verb: 'POST',
      path: '/api/v1/transcripts/_attach_text',
      body: json<AttachTextBody>(),
      // Nobody reads it, but a proxy's page must not pass for the backend's yes: the app deletes its copy after that.
      answer: json<unknown>(),
      write: {}
    }
  },

  CalendarService: {
    listCalendarEventsV2: {
      verb: 'POST',
      path: '/api/v1/activities/calendars/_list_events_v2',
      body: json<ListRequest>(),
      answer: json<ListAnswer<CalendarEventEntry>>(),
      rejects: true,
      read: { resource: 'calendar_event', op: 'list' }
    },
    createMeetingFromCalendarEvent: {
      verb: 'POST',
      path: '/api/v1/activities/calendars/events/{calendar_event_id}/_create_meeting_from_event',
      answer: json<{ meeting_id: string }>(),
      write: {}
    },
    deleteCalendarEvent: {
      verb: 'DELETE',
      path: '/api/v1/activities/calendars/events/{calendar_event_id}',
      write: { resources: ['calendar_event'] }
    },
    createAndAssociateContactToMeeting: {
      verb: 'POST',
      path: '/api/v1/activities/calendars/meetings/{meeting_id}/_create_and_associate_contact',
      body: json<{ email: string }>(),
      answer: json<{ contact_was_created: boolean }>(),
      write: {}
    }
  },

  ConversationService: {
    listConversationsGrouped: {
      verb: 'POST',
      path: '/api/v1/conversations/_list_grouped',
      body: json<ListRequest>(),
      answer: json<ListAnswer<ConversationGroup>>()
    }
  },

  NoteService: {
    listNoteViews: {
      verb: 'POST',
      path: '/api/v1/notes/{note_id}/views/_list',
      body: json<{ render_content: boolean }>(),
      answer: json<NoteView[]>(),
      read: { resource: 'note_view', v2: true }
    },
    listNotes: {
      verb: 'POST',
      path: '/api/v1/notes/_list',
      body: json<ListRequest>(),
      answer: json<ListAnswer<NoteEntry>>(),
      read: { resource: 'note', op: 'list' }
    },
    createNote: {
      verb: 'POST',
      path: '/api/v1/notes',
      body: json<CreateNoteBody>(),
      answer: json<{ id: string }>(),
      write: { resources: ['note'] }
    }
  },

  CitationService: {
    listCitationsByForObject: {
      verb: 'POST',
      path: '/api/v1/citations/_list_by_for_object',
      body: json<ListCitationsBody>(),
      answer: json<ListAnswer<Citation>>(),
      read: { resource: 'citation', v2: true }
    }
  },

  TrackerService: {
    listTrackers: {
      verb: 'POST',
      path: '/api/v1/trackers/_list',
      body: json<object>(),
      answer: json<ListAnswer<Tracker>>()
    }
  },

  OrganizationService: {
    getOrganization: {
      verb: 'GET',
      path: '/api/v1/organization/{organization_id}',
      answer: json<Organization>(),
      read: { resource: 'organization', op: 'detail' }
    },
    patchOrganization: {
      verb: 'PATCH',
      path: '/api/v1/organization/{organization_id}',
      body: json<PatchOrganizationBody>(),
      answer: json<Organization | null>()
    }
  },

  QuotaService: {
    getUsageDetailsV2: {
      verb: 'POST',
      path: '/api/v1/quotas/usages_v2/details',
      body: json<UsageDetailsBody>(),
      answer: json<UsageDetails>(),
      read: { resource: 'usage_details', op: 'list' }
    }
  },

  ChatService: {
    createChat: {
      verb: 'POST',
      path: '/api/v1/chat',
      body: json<CreateChatBody | undefined>(),
      answer: json<{ chat_id: string }>()
    },
    listChats: {
      verb: 'POST',
      path: '/api/v1/chat/_list',
      body: json<ListRequest>(),
      answer: json<ListAnswer<RecordEntry<Chat>>>()
    },
    searchChats: {
      verb: 'GET',
      path: '/api/v1/chat/_search',
      query: json<{ query: string }>(),
      answer: json<ChatSearchResult[]>()
    },
    updateChat: {
      verb: 'PATCH',
      path: '/api/v1/chat/{chat_id}',
      body: json<UpdateChatBody>()
    },
    deleteChat: {
      verb: 'DELETE',
      path: '/api/v1/chat/{chat_id}'
    },
    listChatMessages: {
      verb: 'POST',
      path: '/api/v1/chat/{chat_id}/messages/_list',
      body: json<object>(),
      answer: json<ListAnswer<RecordEntry<StoredMessage>>>()
    },
    handoffToChat: {
      verb: 'POST',
      path: '/api/v1/chat/handoff',
      body: json<{ source_agent_session_id: string }>(),
      answer: json<{ chat_id?: string | null }>()
    }
  },

  ChatScheduleService: {
    createChatScheduleTestRun: {
      verb: 'POST',
      path: '/api/v1/chat_schedules/{schedule_id}/test_run',
      answer: json<{ chat_id: string }>()
    }
  },

  AgentSessionService: {
    listAgentSessionMessages: {
      verb: 'POST',
      path: '/api/v1/agent_session/{session_id}/messages/_list',
      body: json<{ cursor: ListCursor }>(),
      answer: json<ListAnswer<RecordEntry<StoredMessage>>>()
    }
  },

  FilesystemService: {
    listDirectory: {
      verb: 'POST',
      path: '/api/v2/fs/{namespace}/{scope}/_list',
      body: json<{ path: string }>(),
      answer: json<{ entries: StoredFile[] }>()
    }
  },

  UserFeedbackService: {
    upsertFeedback: {
      verb: 'POST',
      path: '/api/v1/user_feedback',
      body: json<FeedbackBody>(),
      rejects: true
    }
  },

  EmailsService: {
    listTemplates: {
      verb: 'POST',
      path: '/api/v1/emails/templates/_list',
      body: json<ListRequest>(),
      answer: json<ListAnswer<RecordEntry<EmailTemplate>>>(),
      read: { resource: 'email_template', v2: true }
    },
    listEmailAccounts: {
      verb: 'POST',
      path: '/api/v2/emails/accounts/_list',
      body: json<ListRequest>(),
      answer: json<ListAnswer<RecordEntry<EmailAccount>>>()
    }
  },

  MetadataService: {
    getNormalizedOrganizationObjectViewSchema: {
      verb: 'POST',
      path: '/api/v1/metadata/v2/object_view_schema',
      body: json<ObjectIdentifier>(),
      answer: json<ObjectViewSchema>(),
      read: { resource: 'object_view_schema', op: 'detail' }
    }
  },

  ObjectMetadataService: {
    listAiRecsByRecords: {
      verb: 'POST',
      path: '/api/v1/object_metadata/ai_recs/_list_by_records',
      body: json<{ filter: AiRecFilter }>(),
      answer: json<{ records: { recommendations: AiRecommendation[] }[] }>(),
      read: {}
    }
  },

  AccountService: {
    listAccountsV2: {
      verb: 'POST',
      path: '/api/v1/accounts/_list',
      body: json<ListRequest>(),
      answer: json<ListAnswer<RecordEntry<Account>>>(),
      read: { resource: 'account', v2: true }
    }
  },

  ContactService: {
    listContactsV2: {
      verb: 'POST',
      path: '/api/v1/contacts/_list',
      body: json<ListRequest>(),
      answer: json<ListAnswer<RecordEntry<Contact>>>(),
      read: { resource: 'contact', v2: true }
    }
  },

  CustomObjectService: {
    listCustomObjectRecords: {
      verb: 'POST',
      path: '/api/v1/custom_object/data/{custom_object_id}/_list_records/',
      body: json<ListRequest>(),
      answer: json<ListAnswer<RecordEntry<CustomObjectRecord>>>()
    }
  },

  TeamService: {
    listTeams: {
      verb: 'POST',
      path: '/api/v1/teams/_list',
      body: json<ListRequest>(),
      answer: json<ListAnswer<RecordEntry<Team>>>()
    }
  },

  PermissionService: {
    listPermissionSetGroups: {
      verb: 'GET',
      path: '/api/v1/permission/permission_set_group/_list',
      answer: json<PermissionSetGroup[]>()
    }
  },

  DomainObjectListService: {
    listDomainObjectLists: {
      verb: 'POST',
      path: '/api/v1/domain_object_lists/_list',
      body: json<ListRequest>(),
      answer: json<ListAnswer<RecordEntry<DomainObjectList>>>()
    }
  },

  DomainCrmAssociationsService: {
    createDomainCrmAssociation: {
      verb: 'POST',
      path: '/api/v1/domain_crm_associations/{from_object_type}/{from_object_id}/{to_object_type}/{to_object_id}/{rel_type}',
      body: json<CrmAssociationBody>(),
      write: {}
    },
    deleteDomainCrmAssociation: {
      verb: 'DELETE',
      path: '/api/v1/domain_crm_associations/{from_object_type}/{from_object_id}/{to_object_type}/{to_object_id}/{rel_type}',
      write: {}
    }
  },

  PipelineService: {
    listPipelines: {
      verb: 'POST',
      path: '/api/v1/pipelines/_list',
      body: json<ListRequest>(),
      answer: json<ListAnswer<RecordEntry<Pipeline>>>(),
      read: { resource: 'pipeline', v2: true }
    }
  },

  PipelineStageService: {
    listPipelineStageSelectListSummaries: {
      verb: 'POST',
      path: '/api/v1/pipeline_stage_select_lists/_list_summary',
      answer: json<ListAnswer<StageListSummary>>()
    },
    getPipelineStageSelectListById: {
      verb: 'GET',
      path: '/api/v1/pipeline_stage_select_lists/{pipeline_stage_select_list_id}',
      answer: json<StageList>()
    }
  },

  SelectListsService: {
    getSelectList: {
      verb: 'GET',
      path: '/api/v1/select_lists/{select_list_id}',
      answer: json<SelectList>()
    }
  },

  SequenceService: {
    listSequences: {
      verb: 'POST',
      path: '/api/v1/sequences/_list',
      body: json<ListRequest>(),
      answer: json<ListAnswer<RecordEntry<Sequence>>>()
    }
  },

  UserService: {
    listUsersV2: {
      verb: 'POST',
      path: '/api/v1/users/_list',
      body: json<ListRequest>(),
      answer: json<ListAnswer<RecordEntry<User>>>()
    }
  },

  ScheduleService: {
    listEventSchedulesV2: {
      verb: 'POST',
      path: '/api/v1/event_schedule/_list_v2',
      body: json<ListRequest>(),
      answer: json<ListAnswer<RecordEntry<EventSchedule>>>()
    }
  }
} as const satisfies Record<string, Record<string, Operation>>

/**
 * Other types are computed from this one, which works only because the table keeps its literal
 * types. `as const` preserves a path such as '/api/v1/chat/{chat_id}' as that exact text, from
 * which `PathValues` takes the name `chat_id`; as a plain string it would yield no names.
 * `satisfies` checks the entries against `Operation` without widening them. A type annotation in
 * its place would forget the names of services and operations, and also which entries have `read`
 * or `write`, on which the choice of hook rests.
 */
export type Services = typeof operations

/**
 * The union of the table's top-level keys. `ApiClient` has one property for each, so a service
 * added to the table appears there without further code. Renaming one changes what callers write
 * and also the `service` tag under which failed writes are logged.
 */
export type ServiceName = keyof Services
