import type { ReactNode } from 'react'
import { cn } from '../cn.ts'
import { HeaderDetailed, type HeaderDetailedProps } from './header-detailed.tsx'
import { PageLoadingSkeleton } from './page-loading-skeleton.tsx'

export interface PageContainerProps extends Partial<HeaderDetailedProps> {
  /** Shows a placeholder in place of the whole page. */
  isLoading?: boolean
  showHeader?: boolean
  contentClassName?: string
  /** The name under which the router remembers how far the page was scrolled. */
  scrollRestorationId?: string
  children?: ReactNode
}

/** The frame of a page: its head, and under it a body that scrolls on its own. */
export function PageContainer({
  isLoading = false,
  showHeader = true,
  contentClassName,
  scrollRestorationId,
  breadcrumbs = [],
  children,
  ...header
}: PageContainerProps) {
  if (isLoading) return <PageLoadingSkeleton />
  return (
    <div className="flex h-full flex-col overflow-hidden">
      {showHeader && <HeaderDetailed {...header} breadcrumbs={breadcrumbs} />}
      <div data-scroll-restoration-id={scrollRestorationId} className={cn('min-h-0 flex-1 overflow-y-auto px-4', contentClassName)}>
        {children}
      </div>
    </div>
  )
}
