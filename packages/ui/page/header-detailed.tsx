/*
 * Draws the head of a page in up to two rows: the breadcrumb trail with a menu of further actions,
 * and below it the title with its description and buttons. The first row appears only if it has
 * something to hold. The component keeps no state; what it shows follows from its props alone.
 */
import { translate } from '#packages/i18n/index.ts'
import { Ellipsis } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '../button/button.tsx'
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../dropdown-menu/dropdown-menu.tsx'
import { Separator } from '../separator/separator.tsx'
import { Skeleton } from '../skeleton/skeleton.tsx'
import { HeaderDetailedBreadcrumb, shownBreadcrumbs, type HeaderBreadcrumbItem } from './header-detailed-breadcrumb.tsx'

export interface HeaderMenuItem {
  /**
   * Also serves as the React key, so two entries of one menu must not share a label.
   */
  label: string
  icon?: ReactNode
  /**
   * Runs when the entry is selected, by mouse or by keyboard.
   */
  onClick: () => void
  className?: string
  disabled?: boolean
  /** Says why the entry is disabled. */
  tooltipMessage?: string
}

export interface HeaderDetailedProps {
  title?: ReactNode
  /** Stands before the title, such as an icon. */
  beforeTitle?: ReactNode
  /**
   * Puts a placeholder where the title and what stands before it would be. The description and the
   * actions are shown all the same.
   */
  isLoading?: boolean
  actions?: ReactNode
  breadcrumbs: HeaderBreadcrumbItem[]
  /**
   * Hides the trail but not the menu. A last item that is loading still turns the title into a
   * placeholder.
   */
  showBreadcrumb?: boolean
  /** The entries of the "More actions" menu. */
  ellipsisMenuItems?: HeaderMenuItem[]
  description?: ReactNode
}

/** The head of a page, which stays at the top while the page scrolls. */
export function HeaderDetailed({
  title,
  beforeTitle,
  isLoading = false,
  actions,
  breadcrumbs,
  showBreadcrumb = true,
  ellipsisMenuItems = [],
  description
}: HeaderDetailedProps) {
  // Filtered here already, since the row depends on what is left: a single item with neither label
  // nor `isLoading` gives an empty trail, and without a menu there is then no row and no
  // separator.
  const trail = shownBreadcrumbs(breadcrumbs)
  const hasMenu = ellipsisMenuItems.length > 0
  return (
    <header className="sticky top-0 z-3 flex w-full flex-col gap-4 bg-primary p-4">
      {((showBreadcrumb && trail.length > 0) || hasMenu) && (
        <>
          <div className="flex items-center justify-between gap-4">
            {showBreadcrumb && <HeaderDetailedBreadcrumb items={trail} />}
            {hasMenu && <MoreActions items={ellipsisMenuItems} />}
          </div>
          <Separator />
        </>
      )}
      <div className="flex items-start justify-between gap-4">
        <div className="min-w-0">
          <div className="flex items-center gap-3">
            {isLoading || trail.at(-1)?.isLoading ? (
              <Skeleton className="h-6 w-40" />
            ) : (
              <>
                {beforeTitle}
                <h1 className="max-w-2xl min-w-0 text-x-large font-medium wrap-break-word">{title}</h1>
              </>
            )}
          </div>
          {description && <div className="mt-4 max-w-2xl text-small leading-relaxed wrap-break-word text-secondary">{description}</div>}
        </div>
        {actions && <div className="flex shrink-0 items-center gap-2">{actions}</div>}
      </div>
    </header>
  )
}

/**
 * The button's `ml-auto` keeps it at the right edge even when no trail stands beside it. An
 * entry's `tooltipMessage` is passed on only while the entry is disabled.
 */
function MoreActions({ items }: { items: HeaderMenuItem[] }) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="icon" aria-label={translate('pkg-ui:headerDetailed.moreActions', 'More actions')} className="ml-auto">
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        {items.map(({ label, icon, onClick, className, disabled, tooltipMessage }) => (
          <DropdownMenuItem
            key={label}
            onSelect={onClick}
            disabled={disabled}
            tooltipContent={disabled ? tooltipMessage : undefined}
            className={className}
          >
            {icon && <span className="flex size-4 items-center justify-center">{icon}</span>}
            {label}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
