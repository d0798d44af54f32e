/*
 * Supplies the parts of a breadcrumb trail, which the caller nests: the nav holds a list, and the
 * list holds items with separators between them. The row has a fixed height and does not wrap, so
 * long names have to be cut off. That works because the items may shrink below their content while
 * links, dropdowns and the page truncate their text.
 */
import { translate } from '#packages/i18n/index.ts'
import { ChevronDown, ChevronRight } from 'lucide-react'
import { Slot } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '../cn.ts'

const LINK =
  'truncate rounded-sm text-secondary outline-none transition-colors hover:text-primary focus-visible:ring-2 focus-visible:ring-(--border-focus)'

export interface BreadcrumbProps extends ComponentProps<'nav'> {
  /**
   * Only ends up as the `data-size` attribute; no class depends on it.
   */
  size?: 'md'
  /** Has no effect: separators are `BreadcrumbSeparator` parts. */
  separator?: ReactNode
}

/** The way to the current page. */
export function Breadcrumb({ size = 'md', separator: _separator, className, ...props }: BreadcrumbProps) {
  // The props come after the label, so a caller can name the trail differently, for instance when
  // a page has two.
  return (
    <nav
      aria-label={translate('pkg-ui:breadcrumb.breadcrumb', 'breadcrumb')}
      data-size={size}
      className={cn('w-fit max-w-full min-w-0', className)}
      {...props}
    />
  )
}

export function BreadcrumbList({ className, ...props }: ComponentProps<'ol'>) {
  return <ol className={cn('flex h-5 flex-nowrap items-center gap-2 text-x-small text-secondary', className)} {...props} />
}

/** A step of the way. Where there is little room the last one gives way first, since a page also shows its name itself. */
export function BreadcrumbItem({ className, ...props }: ComponentProps<'li'>) {
  return <li className={cn('inline-flex min-w-0 items-center gap-1 last:shrink-9999', className)} {...props} />
}

export function BreadcrumbLink({ asChild = false, className, ...props }: ComponentProps<'a'> & { asChild?: boolean }) {
  // With `asChild` the classes and props are merged into the one child, such as a router's link,
  // so that no anchor is nested in another.
  const Element = asChild ? Slot.Root : 'a'
  return <Element className={cn(LINK, className)} {...props} />
}

/** A step that opens a menu of its neighbours. */
export function BreadcrumbDropdown({ className, children, ...props }: ComponentProps<'button'>) {
  return (
    <button type="button" className={cn('inline-flex min-w-0 items-center gap-1', LINK, className)} {...props}>
      <span className="truncate">{children}</span>
      <ChevronDown aria-hidden className="size-4 shrink-0" />
    </button>
  )
}

export function BreadcrumbPage({ className, ...props }: ComponentProps<'span'>) {
  // Announced as a link that can't be followed, since it stands for the page the user is already
  // on.
  return <span role="link" aria-disabled="true" aria-current="page" className={cn('truncate text-primary', className)} {...props} />
}

export function BreadcrumbSeparator({ className, children = <ChevronRight />, ...props }: ComponentProps<'li'>) {
  // A list may hold only list items, so the separator is one too, but hidden from screen readers,
  // which would otherwise count it as a step.
  return (
    <li
      role="presentation"
      aria-hidden="true"
      className={cn('flex size-4 shrink-0 items-center justify-center text-secondary [&>svg]:size-3', className)}
      {...props}
    >
      {children}
    </li>
  )
}
