import { flushSync } from 'react-dom'
import { translate } from '#packages/i18n/index.ts'
import { SegmentedControl } from '#packages/ui/index.ts'
import { DOCK_KEEP_OPEN_PROPS } from '../../dock-state/dock-keep-open.ts'
import { goOnIn, typeInto } from '../../notes/editing/type-ahead.ts'
import { MEETING_CONTENT_SEGMENTS } from './meeting-tabs.ts'

interface MeetingContentSwitcherProps<Key extends string> {
  /** The draft or the meeting whose notes they lead to. */
  noteOf: string
  value: Key
  onChange: (key: Key) => void
  tabs?: readonly { key: string; label: string }[]
}

/** The row of a meeting's tabs. */
export function MeetingContentSwitcher<Key extends string>({
  noteOf,
  value,
  onChange,
  tabs = MEETING_CONTENT_SEGMENTS
}: MeetingContentSwitcherProps<Key>) {
  return (
    <SegmentedControl
      // The transcript stays as the user left it, whatever else of the meeting is looked at.
      {...DOCK_KEEP_OPEN_PROPS}
      role="group"
      aria-label={translate('desktop:meeting.content', 'Meeting content')}
      size="sm"
      variant="outlined"
      segments={tabs.map(({ key, label }) => ({ value: key, label }))}
      value={value}
      onChange={(key, { detail, currentTarget }) => {
        flushSync(() => onChange(key as Key))
        // A press on "Notes" with the pointer leads on to writing there. The keyboard stays among the tabs.
        if (key !== 'notes' || detail === 0) return
        // A summary that is awaited can have kept its place.
        const areNotesShown = currentTarget.getAttribute('aria-pressed') === 'true'
        if (areNotesShown) typeInto(noteOf)
        else goOnIn(noteOf)
      }}
    />
  )
}
