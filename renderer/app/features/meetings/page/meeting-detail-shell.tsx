import type { ReactNode } from 'react'
import { cn } from '#packages/ui/index.ts'
import { TopBarRight } from '../../../base/top-bar/top-bar-slots.tsx'

/** The look of a meeting's title, whether it can be edited or not. */
export const MEETING_TITLE_CLASS_NAME = 'text-2xl leading-8 font-medium tracking-tight own-direction'

const COLUMN = 'mx-auto w-full max-w-3xl px-8'

interface MeetingDetailShellProps {
  topBarActions?: ReactNode
  /** Stand in the top bar as one joined group, after the actions. */
  groupedControls?: ReactNode
  title: ReactNode
  titleAdornment?: ReactNode
  controls?: ReactNode
  /** Widens the content; the header keeps its width. */
  wide?: boolean
  /** The content takes the rest of the height and scrolls by itself. */
  fillContent?: boolean
  children: ReactNode
}

/** The frame of a meeting's page. */
export function MeetingDetailShell(props: MeetingDetailShellProps) {
  const { topBarActions, groupedControls, title, titleAdornment, controls, wide = false, fillContent = false, children } = props
  return (
    <div className={cn('h-full [scrollbar-gutter:stable_both-edges]', fillContent ? 'flex flex-col overflow-hidden' : 'overflow-y-auto')}>
      {(topBarActions || groupedControls) && (
        <TopBarRight>
          <div className="flex items-center gap-2">
            {topBarActions}
            {groupedControls && (
              <div className="flex items-center divide-x divide-(--border-default) overflow-hidden rounded-control border bg-primary shadow-xs empty:hidden">
                {groupedControls}
              </div>
            )}
          </div>
        </TopBarRight>
      )}
      {/* Below it is room for a line that a note has to say. */}
      <header className={cn(COLUMN, 'pt-4 pb-9')}>
        <div className="min-w-0">{title}</div>
        {titleAdornment && <div className="mt-2">{titleAdornment}</div>}
        {controls && <div className="mt-3 flex min-h-8 flex-wrap items-center gap-2">{controls}</div>}
      </header>
      <div
        data-width={wide ? 'wide' : 'default'}
        className={cn(
          COLUMN,
          wide && 'max-w-6xl',
          fillContent
            ? 'flex min-h-0 flex-1 flex-col pb-[calc(var(--desktop-dock-inset,0px)+1rem)]'
            : // A press on the page closes what covers it, and is meant for the line that is still under the pointer.
              'pb-[calc(4rem+var(--covered-below,0px))] transition-[padding] delay-200 duration-0'
        )}
      >
        {children}
      </div>
    </div>
  )
}
