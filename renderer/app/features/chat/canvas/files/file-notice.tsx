/*
 * Centres a file icon, a title and a line of explanation in the canvas where there is no content
 * to draw.
 */
import { File } from 'lucide-react'

export function FileNotice({ title, children }: { title: string; children: string }) {
  return (
    <div className="m-auto flex max-w-80 flex-col items-center gap-1 p-6 text-center text-table-cell">
      <File aria-hidden className="mb-1 size-6 text-secondary" />
      <p className="font-medium">{title}</p>
      <p className="text-secondary">{children}</p>
    </div>
  )
}
