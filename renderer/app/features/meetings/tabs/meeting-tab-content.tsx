import type { ComponentProps } from 'react'

const MEETING_TAB_CONTENT_CLASS_NAME = 'pt-2 pb-16 data-[state=inactive]:hidden'

/** What a tab shows, or its skeleton. It is hidden, not removed, while another tab is chosen. */
export function MeetingTabContent({ isActive = true, ...props }: ComponentProps<'div'> & { isActive?: boolean }) {
  return <div data-state={isActive ? 'active' : 'inactive'} className={MEETING_TAB_CONTENT_CLASS_NAME} {...props} />
}
