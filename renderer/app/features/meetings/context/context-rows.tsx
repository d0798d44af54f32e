/*
 * Draws the rows of the meeting details, one kind for people and one for accounts and
 * opportunities. Both kinds prepare their buttons and hand them to a shared layout, which reveals
 * them on hover or keyboard focus. The rows change no data themselves: removing or adding is
 * passed to the parent as a request, and viewing opens the record in the browser.
 */
import { BriefcaseBusiness, CircleDollarSign, ExternalLink, Sparkles, X } from 'lucide-react'
import type { ReactNode, Ref } from 'react'
import { Badge, Button, IconButton, PersonAvatar, Tooltip, TooltipContent, TooltipTrigger } from '#packages/ui/index.ts'
import type { CrmEntityType } from '../../../base/records/use-crm-search.ts'
import { openContactInBrowser, openRelatedRecordInBrowser } from '../web-app-pages.ts'
import type { LinkedRecord } from './associations/association-lists.ts'
import type { MeetingContextPerson } from './associations/meeting-context-people.ts'

/**
 * The word is what the user reads, so a pipeline appears as an opportunity. The keys also limit
 * which entity types RelatedRecordRow accepts.
 */
const RECORD_TYPES = {
  account: { word: 'Account', Icon: BriefcaseBusiness },
  pipeline: { word: 'Opportunity', Icon: CircleDollarSign }
}

/**
 * Asks for a removal and doesn't carry it out. The display name goes along so that the parent can
 * name the record in its question.
 */
export type RequestRemove = (entityType: CrmEntityType, entityId: string, displayName: string) => void

interface RowProps {
  isSuggestionLinked: boolean
  /**
   * Disables removing and adding while a change is running. Viewing a record stays possible.
   */
  isMutating: boolean
  onRequestRemove: RequestRemove
}

/** An attendee, or a contact that the meeting is linked to. */
export function PersonRow({
  person,
  isAdded,
  isSuggestionLinked,
  isMutating,
  onChooseContactAction,
  onRequestRemove
}: RowProps & { person: MeetingContextPerson; isAdded: boolean; onChooseContactAction: (person: MeetingContextPerson) => void }) {
  const { displayName, email, contactId } = person
  // Without a contact id there is no record to open or unlink, so the row offers to make the
  // person a contact instead.
  const actions = contactId ? (
    <RecordActions
      name={displayName}
      word="contact"
      isMutating={isMutating}
      onView={() => openContactInBrowser(contactId)}
      onRemove={() => onRequestRemove('contact', contactId, displayName)}
    />
  ) : (
    <Button variant="text" size="xs" className="px-1 text-control" disabled={isMutating} onClick={() => onChooseContactAction(person)}>
      Add to contacts
    </Button>
  )
  // Only the person who was just added gets the scrolling ref; on every row it would pull the list
  // about.
  return (
    <Row ref={isAdded ? showRow : undefined} actions={actions}>
      <PersonAvatar person={{ display_name: displayName, email }} size="md" className="size-7" />
      <div className="min-w-0">
        <div className="flex items-center gap-1.5">
          <span className="truncate">{displayName}</span>
          {contactId && (
            <Badge variant="secondary" size="xs">
              Contact
            </Badge>
          )}
          {isSuggestionLinked && <SuggestionMarker label="Contact linked from an accepted suggestion" />}
        </div>
        <p className="truncate text-caption text-secondary">{email || 'Meeting attendee'}</p>
      </div>
    </Row>
  )
}

/** An account or an opportunity that the meeting is linked to. */
export function RelatedRecordRow({
  record,
  entityType,
  isSuggestionLinked,
  isMutating,
  onRequestRemove
}: RowProps & { record: LinkedRecord; entityType: keyof typeof RECORD_TYPES }) {
  const { word, Icon } = RECORD_TYPES[entityType]
  // The word is lowercased for use inside a label, as in “Remove opportunity from meeting”. The
  // suggestion marker begins with it and keeps the capital.
  const actions = (
    <RecordActions
      name={record.display_name}
      word={word.toLowerCase()}
      isMutating={isMutating}
      onView={() => openRelatedRecordInBrowser(entityType, record.id)}
      onRemove={() => onRequestRemove(entityType, record.id, record.display_name)}
    />
  )
  return (
    <Row actions={actions}>
      <span className="flex size-7 shrink-0 items-center justify-center rounded-md bg-tertiary text-secondary">
        <Icon aria-hidden className="size-3.5" />
      </span>
      <div className="flex min-w-0 items-center gap-1.5">
        <span className="truncate">{record.display_name}</span>
        {isSuggestionLinked && <SuggestionMarker label={`${word} linked from an accepted suggestion`} />}
      </div>
    </Row>
  )
}

/**
 * Defined outside the components so that its identity is stable. React calls a ref function again
 * whenever it changes, so an inline one would scroll on each render. React may pass null on
 * detaching, hence the optional call, and “nearest” leaves a row that is already in view where it
 * is.
 */
const showRow = (row: HTMLLIElement | null) => row?.scrollIntoView({ block: 'nearest' })

/**
 * The buttons are hidden by opacity and stay in the page. They keep their space and can still be
 * reached with the Tab key, which then reveals them through focus-within.
 */
function Row({ ref, actions, children }: { ref?: Ref<HTMLLIElement>; actions: ReactNode; children: ReactNode }) {
  return (
    <li
      ref={ref}
      className="group/row flex items-center gap-2.5 rounded-control px-2 py-1 text-table-cell focus-within:bg-toggle-hover hover:bg-toggle-hover"
    >
      {children}
      <div className="ml-auto flex shrink-0 items-center opacity-0 group-focus-within/row:opacity-100 group-hover/row:opacity-100">
        {actions}
      </div>
    </li>
  )
}

/**
 * The name is that of the record and the word is its kind. “Dana” and “contact” give the label
 * “Remove Dana contact from meeting”, which tells the buttons of different rows apart for screen
 * readers.
 */
interface RecordActionsProps {
  name: string
  word: string
  isMutating: boolean
  onView: () => void
  onRemove: () => void
}

function RecordActions({ name, word, isMutating, onView, onRemove }: RecordActionsProps) {
  return (
    <>
      <IconButton
        icon={ExternalLink}
        variant="ghost"
        size="sm"
        tooltip={`View ${word}`}
        aria-label={`View ${name} ${word}`}
        onClick={onView}
      />
      <IconButton
        icon={X}
        variant="ghost"
        size="sm"
        tooltip={`Remove ${word} from meeting`}
        aria-label={`Remove ${name} ${word} from meeting`}
        disabled={isMutating}
        onClick={onRemove}
      />
    </>
  )
}

/**
 * The icon itself is hidden from screen readers, so the span acts as an image and carries the
 * label. The tooltip shows the same text to those who point at it.
 */
function SuggestionMarker({ label }: { label: string }) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <span role="img" aria-label={label} className="shrink-0 text-ai">
          <Sparkles aria-hidden className="size-3" />
        </span>
      </TooltipTrigger>
      <TooltipContent>{label}</TooltipContent>
    </Tooltip>
  )
}
