import { cn } from '#packages/ui/index.ts'

/** The look of a row in the window's navigation. One with `data-active="true"` stands for the page that is open. */
export const SIDEBAR_ROW = cn(
  'flex min-w-0 items-center gap-2 rounded-control border border-transparent px-2 text-table-cell outline-none transition-colors focus-visible:border-focus',
  '[&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:text-secondary',
  'data-[active=false]:hover:bg-(--text-primary)/5 data-[active=true]:bg-(--text-primary)/8'
)
