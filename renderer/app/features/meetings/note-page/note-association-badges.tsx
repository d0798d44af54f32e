/*
 * Shows the records linked to a note as one row of badges. The exported list of types sets their
 * order and forms the relationship keys read from the note, so whoever fetches the note must
 * request the same keys.
 */
import { Briefcase, Building2, Calendar } from 'lucide-react'
import type { NoteEntry } from '#packages/openapi-client/operations/index.ts'
import { Badge, PersonAvatar } from '#packages/ui/index.ts'

/** In the order in which they are shown. */
export const NOTE_ASSOCIATION_TYPES = ['account', 'contact', 'pipeline', 'meeting'] as const

const ICONS = { account: Building2, pipeline: Briefcase, meeting: Calendar }

/** The records that a note is about. */
export function NoteAssociationBadges({ note }: { note: NoteEntry }) {
  const badges = NOTE_ASSOCIATION_TYPES.flatMap((type) =>
    (note.related_records?.[`note__to__${type}`] ?? []).map(({ data }) => {
      // Meetings carry a title, the other types a display name. An empty name falls back to the id
      // too.
      const name = (type === 'meeting' ? data.title : data.display_name) || data.id
      // A contact has no icon and gets an avatar instead.
      const Icon = type === 'contact' ? undefined : ICONS[type]
      return (
        <Badge key={`${type}-${data.id}`} variant="outline" className="gap-1.5">
          {Icon ? (
            <Icon aria-hidden className="size-3 text-secondary" />
          ) : (
            <PersonAvatar size="xxs" person={{ display_name: name, email: data.primary_email }} />
          )}
          <span className="max-w-32 truncate">{name}</span>
        </Badge>
      )
    })
  )
  // Without badges this is false, which React renders as nothing, so no empty row takes up space.
  return badges.length > 0 && <div className="flex flex-wrap gap-2">{badges}</div>
}
