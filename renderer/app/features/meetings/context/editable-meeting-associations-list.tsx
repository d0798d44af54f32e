/*
 * Shows a meeting's time and people on a button, and opens a popover in which its records and
 * calendar event can be viewed and changed. One component owns the state: whether the popover is
 * open, which view it shows, and which removal is in question. The meeting, its relations and its
 * event are merged into lists of people and records, which go to the current view. The views
 * answer through callbacks that change the place or start a mutation. A removal leaves the popover
 * first and is confirmed in a separate dialog.
 */
import { ArrowLeft, Calendar, ChevronDown } from 'lucide-react'
import { useState } from 'react'
import type { MeetingEntry, MeetingRelations } from '#packages/openapi-client/operations/index.ts'
import {
  AvatarList,
  Button,
  ConfirmationDialog,
  IconButton,
  Popover,
  PopoverContent,
  PopoverTrigger,
  type ButtonProps
} from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { CRMEntitySearchSelect } from '../../../base/records/crm-entity-search-select.tsx'
import type { CrmEntityType } from '../../../base/records/use-crm-search.ts'
import { startOfMeeting } from '../../meeting-records/start-of-meeting.ts'
import { buildAssociationLists, getEntityLabel } from './associations/association-lists.ts'
import { useMeetingAcceptedAssociationIds } from './associations/association-suggestions.ts'
import { buildMeetingContextPeople, type MeetingContextPerson } from './associations/meeting-context-people.ts'
import { useMeetingAssociationMutations } from './associations/use-meeting-association-mutations.ts'
import { MeetingContextCalendarPicker } from './calendar/meeting-context-calendar-picker.tsx'
import { calendarGroupKeyOf, useCalendarEventByGroupKey, type CalendarEventLookup } from './calendar/use-calendar-event-by-group-key.ts'
import { getPickerEntityType, getViewHeader, OVERVIEW } from './context-views.ts'
import { MeetingContactActionPicker } from './meeting-contact-action-picker.tsx'
import { MeetingContextOverview } from './meeting-context-overview.tsx'
import { formatMeetingHeaderSchedule, formatMeetingTriggerSchedule } from './meeting-schedule.ts'

interface EditableMeetingAssociationsListProps {
  meeting: MeetingEntry
  relatedRecords: MeetingRelations | undefined
  /** Gives an untitled meeting the title of the event that it is linked to. */
  onTitleSave: (title: string) => Promise<unknown>
  /** From a page that looks the event up anyway. */
  calendarEvent?: CalendarEventLookup
}

/**
 * Holds the name as well as the ids, so the question can still be worded once the record has left
 * the lists.
 */
interface Removal {
  entityType: CrmEntityType
  entityId: string
  displayName: string
}

/** A meeting's date and people, which open into all that it is linked to. Another meeting starts with a closed, fresh popover. */
export function EditableMeetingAssociationsList(props: EditableMeetingAssociationsListProps) {
  // The key does the resetting: a new meeting id makes React discard the old instance with its
  // open state, place and pending removal.
  return <MeetingContext key={props.meeting.data.id} {...props} />
}

function MeetingContext({ meeting: { data: meeting }, relatedRecords, onTitleSave, calendarEvent }: EditableMeetingAssociationsListProps) {
  const [isOpen, setIsOpen] = useState(false)
  const [place, setPlace] = useState(OVERVIEW)
  // Kept when the dialog closes, which shows its text until it has faded.
  const [pendingRemoval, setPendingRemoval] = useState<Removal>()
  // Undefined means that no question is open. Confirming moves it from asked to running, and
  // cancelling or the end of the removal clears it.
  const [removalStep, setRemovalStep] = useState<'asked' | 'running'>()

  // A hook can't be called conditionally, so the lookup is always set up but disabled when the
  // page supplies its own.
  const ownLookup = useCalendarEventByGroupKey(calendarGroupKeyOf(meeting), { enabled: !calendarEvent })
  // A supplied lookup wins even while its data is still undefined, so the same event isn't fetched
  // twice.
  const { data: event, isLoading: isCalendarLoading } = calendarEvent ?? ownLookup
  const mutations = useMeetingAssociationMutations({ meetingId: meeting.id })
  // Records that are being removed leave the lists at once, before the server answers. After a
  // failure their ids are no longer held back and the rows return.
  const lists = buildAssociationLists(relatedRecords, mutations.optimisticallyRemovedIds)
  // Uses the contacts from the filtered lists, so it has to come after them. The event's
  // participants are undefined until the event has loaded, and the people are then built from the
  // other two sources.
  const people = buildMeetingContextPeople({
    calendarParticipants: event?.participants,
    meetingParticipants: meeting.meeting_participants,
    contacts: lists.contact
  })
  const suggestionLinkedIds = useMeetingAcceptedAssociationIds({
    meetingId: meeting.id,
    enabled: lists.account.length + lists.contact.length > 0
  })
  // The event's start takes precedence over the meeting's own. The end and the all-day flag come
  // from the event alone, so a meeting without one has only a start.
  const schedule = {
    startsAt: event?.starts_at ?? startOfMeeting(meeting),
    endsAt: event?.ends_at,
    isAllDay: event?.is_all_day_event
  }

  const { view, contactActionPerson } = place
  // The header depends on the whole place and not just the view. Adding a contact for a chosen
  // attendee leads back to that person's options, while adding one from the overview leads back
  // there.
  const header = getViewHeader(place)
  // Undefined for views that are not a search, which keeps the record search below from rendering.
  const pickerEntityType = getPickerEntityType(view)
  // Replaces the whole place, so the chosen attendee and the contact just added are forgotten
  // along with the view.
  const showOverview = () => setPlace(OVERVIEW)

  async function createContact({ email }: MeetingContextPerson): Promise<void> {
    // Without an email nothing is sent. If creating the contact yields nothing, the options stay
    // open for another choice.
    if (email && (await mutations.createContactFromAttendee(email))) showOverview()
  }

  async function remove({ entityType, entityId }: Removal): Promise<void> {
    // From here the dialog shows that it is running. The popover was closed when the question was
    // asked.
    setRemovalStep('running')
    // Only a contact needs the relationship it is linked through, which becomes part of the
    // request, as dca__meeting__to__attendee_contact does in the test. It is read before the wait,
    // while the lists are still those of this render.
    await mutations.removeAssociation(entityType, entityId, entityType === 'contact' ? lists.contactRelationships.get(entityId) : undefined)
    setRemovalStep(undefined)
  }

  return (
    <>
      <Popover
        modal
        open={isOpen}
        onOpenChange={(opens) => {
          setIsOpen(opens)
          // Resetting on opening and not on closing keeps the old view from switching to the
          // overview while the popover disappears.
          if (opens) showOverview()
        }}
      >
        <PopoverTrigger asChild>
          <ContextTrigger text={formatMeetingTriggerSchedule(schedule)} people={people} />
        </PopoverTrigger>
        <PopoverContent
          aria-label="Meeting details"
          align="start"
          sideOffset={8}
          className="flex max-h-(--radix-popover-content-available-height) w-105 max-w-[calc(100vw-2rem)] flex-col overflow-hidden p-0"
        >
          {header && (
            <div className="flex shrink-0 items-center gap-1.5 border-b p-2">
              <IconButton icon={ArrowLeft} variant="ghost" size="sm" aria-label={header.backLabel} onClick={() => setPlace(header.back)} />
              <h3 className="text-table-cell font-medium">{header.title}</h3>
            </div>
          )}
          {view === 'overview' && (
            <MeetingContextOverview
              people={people}
              accountRecords={lists.account}
              pipelineRecords={lists.pipeline}
              isMutating={mutations.isMutating}
              isCalendarLoading={isCalendarLoading}
              calendarEvent={event}
              meetingSchedule={formatMeetingHeaderSchedule(schedule)}
              meetingUrl={meeting.meeting_url}
              meetingPlatform={meeting.meeting_platform}
              canLinkCalendar={Boolean(meeting.origin_platform)}
              suggestionLinkedIds={suggestionLinkedIds}
              addedContactId={place.addedContactId}
              onChooseContactAction={(person) => setPlace({ view: 'contact-action', contactActionPerson: person })}
              onAddPerson={() => setPlace({ view: 'add-contact' })}
              onAddAccount={() => setPlace({ view: 'add-account' })}
              onAddOpportunity={() => setPlace({ view: 'add-pipeline' })}
              onLinkCalendar={() => setPlace({ view: 'link-calendar' })}
              onRequestRemove={(entityType, entityId, displayName) => {
                // React applies these three updates together, so the question appears in the same
                // render in which the popover closes. The popover is modal and has to make way for
                // the dialog. Setting the state directly doesn't run onOpenChange, and the next
                // opening resets the view.
                setPendingRemoval({ entityType, entityId, displayName })
                setRemovalStep('asked')
                setIsOpen(false)
              }}
            />
          )}
          {view === 'link-calendar' && (
            <MeetingContextCalendarPicker
              meeting={meeting}
              linkedEvent={event}
              onLinked={showOverview}
              onUnlinked={showOverview}
              onTitleSave={onTitleSave}
            />
          )}
          {view === 'contact-action' && contactActionPerson && (
            <MeetingContactActionPicker
              person={contactActionPerson}
              isCreating={mutations.isMutating}
              onLinkExisting={() => setPlace({ view: 'add-contact', contactActionPerson })}
              onCreateNew={() => detach(createContact(contactActionPerson), 'create the contact')}
            />
          )}
          {pickerEntityType && (
            <CRMEntitySearchSelect
              inline
              entityType={pickerEntityType}
              excludeIds={lists[pickerEntityType].map(({ id }) => id)}
              initialSearch={contactActionPerson?.email}
              onSelect={(id) => {
                // The link request is not awaited, so the overview returns at once. The id travels
                // with the place so that the overview can bring the new contact into view when its
                // row appears.
                detach(mutations.addAssociation(pickerEntityType, id), 'link the record')
                setPlace({ ...OVERVIEW, addedContactId: id })
              }}
            />
          )}
        </PopoverContent>
      </Popover>
      {pendingRemoval && (
        <ConfirmationDialog
          open={removalStep !== undefined}
          variant="destructive"
          title={`Remove ${getEntityLabel(pendingRemoval.entityType)}?`}
          description={`Remove “${pendingRemoval.displayName}” from this meeting? The CRM record will remain in Kiroa.`}
          cancelLabel="Keep linked"
          confirmLabel="Remove"
          runningLabel="Removing"
          isRunning={removalStep === 'running'}
          onConfirm={() => detach(remove(pendingRemoval), 'unlink the record')}
          onCancel={() => setRemovalStep(undefined)}
        />
      )}
    </>
  )
}

/**
 * The remaining props must reach the Button. With asChild, PopoverTrigger passes its click
 * handler, ref and expanded state through them, and without these the popover would neither open
 * from here nor be positioned. Empty schedule text falls back to a plain label.
 */
function ContextTrigger({ text, people, ...props }: ButtonProps & { text: string; people: MeetingContextPerson[] }) {
  return (
    <Button variant="outline" size="sm" aria-label="Open meeting details" className="font-normal" {...props}>
      <Calendar aria-hidden className="size-3.5! text-secondary" />
      {text || 'Meeting details'}
      {people.length > 0 && (
        <>
          <span aria-hidden className="mx-0.5 h-3.5 border-l" />
          {/* The gap takes back most of the overlap, which would cut initials of this size in half. */}
          <span className="isolate *:gap-1.5">
            <AvatarList type="person" size="xs" persons={people.map(({ displayName, email }) => ({ display_name: displayName, email }))} />
          </span>
        </>
      )}
      <ChevronDown aria-hidden className="size-3.5! text-secondary" />
    </Button>
  )
}
