import { translate } from '#packages/i18n/index.ts'
import { SegmentedControl } from '#packages/ui/index.ts'
import { MEETING_CONTENT_SEGMENTS } from './meeting-tabs.ts'

interface MeetingContentSwitcherProps<Key extends string> {
  value: Key
  onChange: (key: Key) => void
  tabs?: readonly { key: string; label: string }[]
}

/** The row of a meeting's tabs. */
export function MeetingContentSwitcher<Key extends string>({
  value,
  onChange,
  tabs = MEETING_CONTENT_SEGMENTS
}: MeetingContentSwitcherProps<Key>) {
  return (
    <SegmentedControl
      role="group"
      aria-label={translate('desktop:meeting.content', 'Meeting content')}
      size="sm"
      variant="outlined"
      segments={tabs.map(({ key, label }) => ({ value: key, label }))}
      value={value}
      onChange={(key) => onChange(key as Key)}
    />
  )
}
