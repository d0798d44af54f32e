/*
 * Lays out a meeting's calendar event, attendees, accounts and opportunities as sections of one
 * scrolling column. The data comes in as finished lists, and each press goes back out through a
 * callback, so the lists change only when the caller passes new ones. One flag for a running
 * change reaches the rows, the add buttons and the calendar section alike.
 */
import { cn, ScrollArea } from '#packages/ui/index.ts'
import type { LinkedRecord } from './associations/association-lists.ts'
import type { AcceptedSuggestionIds } from './associations/association-suggestions.ts'
import type { MeetingContextPerson } from './associations/meeting-context-people.ts'
import { CalendarSection, type CalendarSectionProps } from './calendar/calendar-section.tsx'
import { PersonRow, RelatedRecordRow, type RequestRemove } from './context-rows.tsx'
import { AddButton, ContextSection } from './context-section.tsx'

/**
 * Four people still fit at natural height. From the fifth on, the list gets a fixed height and a
 * scrollbar that stays visible.
 */
const MAX_PEOPLE_WITHOUT_SCROLLING = 4

/**
 * Whatever the calendar section needs is part of these props and is handed on to it whole.
 */
interface MeetingContextOverviewProps extends CalendarSectionProps {
  people: MeetingContextPerson[]
  accountRecords: LinkedRecord[]
  pipelineRecords: LinkedRecord[]
  /**
   * Looked up by kind, for contacts and accounts. Opportunity rows are told false without a
   * lookup.
   */
  suggestionLinkedIds: AcceptedSuggestionIds
  /** Comes into view in its list. */
  addedContactId: string | undefined
  onChooseContactAction: (person: MeetingContextPerson) => void
  onAddPerson: () => void
  onAddAccount: () => void
  onAddOpportunity: () => void
  onRequestRemove: RequestRemove
}

/** All that a meeting is linked to: its calendar event, people, accounts and opportunities. */
export function MeetingContextOverview({
  people,
  accountRecords,
  pipelineRecords,
  suggestionLinkedIds,
  addedContactId,
  onChooseContactAction,
  onAddPerson,
  onAddAccount,
  onAddOpportunity,
  onRequestRemove,
  ...calendar
}: MeetingContextOverviewProps) {
  // Read from the rest object and not named in the parameter list, because naming it there would
  // take it out of what is spread into the calendar section.
  const { isMutating } = calendar
  // The props that rows of all three kinds share.
  const row = { isMutating, onRequestRemove }
  const scrolls = people.length > MAX_PEOPLE_WITHOUT_SCROLLING
  // An attendee's contactId may be undefined, so addedContactId is first checked for undefined;
  // otherwise such attendees would count as just added whenever nothing was.
  return (
    <div className="min-h-0 divide-y overflow-y-auto">
      <CalendarSection {...calendar} />
      <ContextSection heading="Attendees">
        {people.length > 0 && (
          <ScrollArea type={scrolls ? 'always' : 'hover'} className={cn(scrolls && 'h-48 pr-2')}>
            <ul>
              {people.map((person) => (
                <PersonRow
                  key={person.key}
                  person={person}
                  isAdded={addedContactId !== undefined && person.contactId === addedContactId}
                  isSuggestionLinked={suggestionLinkedIds.contact.has(person.contactId ?? '')}
                  onChooseContactAction={onChooseContactAction}
                  {...row}
                />
              ))}
            </ul>
          </ScrollArea>
        )}
        <AddButton disabled={isMutating} onClick={onAddPerson}>
          Add contact
        </AddButton>
      </ContextSection>
      <ContextSection heading="Accounts">
        <ul>
          {accountRecords.map((record) => (
            <RelatedRecordRow
              key={record.id}
              record={record}
              entityType="account"
              isSuggestionLinked={suggestionLinkedIds.account.has(record.id)}
              {...row}
            />
          ))}
        </ul>
        <AddButton disabled={isMutating} onClick={onAddAccount}>
          Add account
        </AddButton>
      </ContextSection>
      <ContextSection heading="Opportunities">
        <ul>
          {pipelineRecords.map((record) => (
            <RelatedRecordRow key={record.id} record={record} entityType="pipeline" isSuggestionLinked={false} {...row} />
          ))}
        </ul>
        <AddButton disabled={isMutating} onClick={onAddOpportunity}>
          Add opportunity
        </AddButton>
      </ContextSection>
    </div>
  )
}
