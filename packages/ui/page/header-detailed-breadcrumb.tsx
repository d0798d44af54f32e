import { Link } from '@tanstack/react-router'
import { Fragment, type ReactNode } from 'react'
import {
  Breadcrumb,
  BreadcrumbItem,
  BreadcrumbLink,
  BreadcrumbList,
  BreadcrumbPage,
  BreadcrumbSeparator
} from '../breadcrumb/breadcrumb.tsx'
import { Skeleton } from '../skeleton/skeleton.tsx'

export interface HeaderBreadcrumbItem {
  key: string
  /** An item with neither a label nor `isLoading` is left out. */
  label?: ReactNode
  /** The route that the item leads to. The last item is the page itself and never leads anywhere. */
  url?: string
  isLoading?: boolean
}

/** The items that have something to show. */
export function shownBreadcrumbs(items: HeaderBreadcrumbItem[]): HeaderBreadcrumbItem[] {
  return items.filter(({ label, isLoading }) => Boolean(label || isLoading))
}

/** The way to a page, as links to the pages above it. */
export function HeaderDetailedBreadcrumb({ items, className }: { items: HeaderBreadcrumbItem[]; className?: string }) {
  const shown = shownBreadcrumbs(items)
  return (
    <Breadcrumb className={className}>
      <BreadcrumbList>
        {shown.map(({ key, ...item }, index) => {
          const isLast = index === shown.length - 1
          return (
            <Fragment key={key}>
              <BreadcrumbItem>
                <BreadcrumbStep {...item} isLast={isLast} />
              </BreadcrumbItem>
              {!isLast && <BreadcrumbSeparator />}
            </Fragment>
          )
        })}
      </BreadcrumbList>
    </Breadcrumb>
  )
}

function BreadcrumbStep({ label, url, isLoading, isLast }: Omit<HeaderBreadcrumbItem, 'key'> & { isLast: boolean }) {
  if (isLoading) {
    return (
      <BreadcrumbPage>
        <Skeleton className="h-4 w-20" />
      </BreadcrumbPage>
    )
  }
  if (!url || isLast) return <BreadcrumbPage>{label}</BreadcrumbPage>
  return (
    <BreadcrumbLink asChild>
      <Link to={url}>{label}</Link>
    </BreadcrumbLink>
  )
}
