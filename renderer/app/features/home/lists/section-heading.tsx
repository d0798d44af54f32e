import type { ReactNode } from 'react'

/** The first line of a section of the home page: its title, and its controls at the right. */
export function SectionHeading({ id, title, children }: { id: string; title: string; children: ReactNode }) {
  return (
    <div className="flex h-8 items-center gap-1">
      <SectionTitle id={id} title={title} />
      {children}
    </div>
  )
}

export function SectionTitle({ id, title }: { id: string; title: string }) {
  return (
    <h2 id={id} className="mr-auto text-x-large font-semibold">
      {title}
    </h2>
  )
}
