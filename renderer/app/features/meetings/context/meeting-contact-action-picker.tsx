/*
 * Shows an attendee with two ways to go on: link a contact that exists, or create one. It keeps no
 * state of its own; each press goes to a callback, and the caller reports a running creation back
 * through a flag.
 */
import { Search, UserPlus } from 'lucide-react'
import { Button, PersonAvatar } from '#packages/ui/index.ts'
import type { MeetingContextPerson } from './associations/meeting-context-people.ts'

interface MeetingContactActionPickerProps {
  person: MeetingContextPerson
  /**
   * While true, linking is disabled too, so that no link is started beside a creation that is
   * still running.
   */
  isCreating: boolean
  onLinkExisting: () => void
  onCreateNew: () => void
}

/** The two ways to make an attendee a contact. */
export function MeetingContactActionPicker({ person, isCreating, onLinkExisting, onCreateNew }: MeetingContactActionPickerProps) {
  // Only creating depends on the email. Without one, linking stays open, and a null email is
  // replaced by a line that says what is missing.
  const { displayName, email } = person
  return (
    <div className="flex flex-col p-2">
      <div className="flex items-center gap-2.5 p-2">
        <PersonAvatar person={{ display_name: displayName, email }} size="md" />
        <div className="min-w-0">
          <p className="truncate text-small font-medium">{displayName}</p>
          <p className="truncate text-caption text-secondary">{email ?? 'A new contact needs an email address'}</p>
        </div>
      </div>
      <Button variant="ghost" className="justify-start gap-2.5 font-normal" disabled={isCreating} onClick={onLinkExisting}>
        <Search aria-hidden />
        Link existing contact
      </Button>
      <Button variant="ghost" className="justify-start gap-2.5 font-normal" disabled={!email} isLoading={isCreating} onClick={onCreateNew}>
        {!isCreating && <UserPlus aria-hidden />}
        {isCreating ? 'Creating contact…' : 'Create new contact'}
      </Button>
    </div>
  )
}
