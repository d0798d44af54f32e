import type { ReactNode } from 'react'
import { cn } from '../cn.ts'

/** One labelled group of examples. They stand in a row unless `className` says otherwise. */
export function Specimen({ title, className, children }: { title: string; className?: string; children: ReactNode }) {
  return (
    <section className="grid grid-cols-[10rem_minmax(0,1fr)] gap-6 border-b border-light py-6 last:border-none">
      <h3 className="text-table-cell text-secondary">{title}</h3>
      <div className={cn('flex flex-wrap items-center gap-4', className)}>{children}</div>
    </section>
  )
}
