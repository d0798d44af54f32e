import type { ReactNode } from 'react'
import { cn, PageContainer } from '#packages/ui/index.ts'

interface SettingsPageShellProps {
  title: ReactNode
  description?: ReactNode
  /** Shows a placeholder in place of the page. */
  isLoading?: boolean
  children: ReactNode
}

/** The frame of a settings page. */
export function SettingsPageShell({ title, description, isLoading = false, children }: SettingsPageShellProps) {
  return (
    <PageContainer showHeader={false} isLoading={isLoading} contentClassName="[scrollbar-gutter:stable_both-edges]">
      <div className="mx-auto flex w-full max-w-2xl flex-col gap-8 px-4 pt-2 pb-16">
        <header className="flex flex-col gap-1">
          <h1 className="text-x-large font-medium">{title}</h1>
          {description && <p className="text-table-cell text-secondary">{description}</p>}
        </header>
        {children}
      </div>
    </PageContainer>
  )
}

let servedVisit: unknown

/**
 * Brings the row or section that a link or the search has led to into view, and marks it for a moment.
 * The router looks for it too early where its page is still loading.
 */
function showIfSought(row: HTMLElement | null): void {
  if (!row?.id || !location.hash.endsWith(`#${row.id}`) || history.state === servedVisit) return
  // Only once: the row may come anew while the user reads another one.
  servedVisit = history.state
  row.dataset.sought = ''
  // The heading of a long section stays in sight.
  row.scrollIntoView({ block: row.offsetHeight < innerHeight / 2 ? 'center' : 'start' })
}

interface SettingsSectionProps {
  /** Lets links and scripts go straight to the section. */
  id?: string
  title?: ReactNode
  description?: ReactNode
  children: ReactNode
}

/** Settings that belong together, on one card. */
export function SettingsSection({ id, title, description, children }: SettingsSectionProps) {
  return (
    <section
      ref={showIfSought}
      id={id}
      tabIndex={id ? -1 : undefined}
      className="flex scroll-mt-4 flex-col gap-2 outline-none data-sought:animate-[pulse_0.7s_2]"
    >
      {title && <h2 className="text-small font-medium">{title}</h2>}
      {description && <p className="text-table-cell text-secondary">{description}</p>}
      <div className="divide-y rounded-container border">{children}</div>
    </section>
  )
}

interface SettingsRowProps {
  /** The setting's id in the registry, by which the search finds its row. */
  id?: string
  title: ReactNode
  description?: ReactNode
  /** At the left. */
  leading?: ReactNode
  /** The control, at the right, or under the text where there is no room. */
  action?: ReactNode
  /** Puts what stands beside the text at the top of the row. */
  alignTop?: boolean
  /** A line above the row, where the rows around it have none. */
  divider?: boolean
  children?: ReactNode
}

export function SettingsRow({ id, title, description, leading, action, alignTop = false, divider = false, children }: SettingsRowProps) {
  return (
    <div
      ref={showIfSought}
      id={id}
      className={cn(
        'relative flex scroll-mt-4 flex-wrap gap-x-4 gap-y-3 px-4 py-3 data-sought:animate-[pulse_0.7s_2]',
        alignTop ? 'items-start' : 'items-center'
      )}
    >
      {divider && <div aria-hidden className="absolute top-0 right-0 left-4 border-t" />}
      {leading}
      <div className="min-w-56 flex-1">
        <div className="text-table-cell font-medium">{title}</div>
        {description && <p className="text-table-cell text-secondary">{description}</p>}
        {children}
      </div>
      {action}
    </div>
  )
}
