import type { LucideIcon } from 'lucide-react'
import { SETTINGS, type SettingId } from './settings-registry.ts'

/** What the registry says of a setting, with its icon on a tile, as a row takes it. */
export function rowOf(id: SettingId, icon: LucideIcon) {
  const { title, description } = SETTINGS[id]
  return { id, title, description, leading: <RowIcon icon={icon} /> }
}

export function RowIcon({ icon: Icon }: { icon: LucideIcon }) {
  return (
    <span aria-hidden className="flex size-9 shrink-0 items-center justify-center rounded-control border bg-secondary text-secondary">
      <Icon className="size-4" />
    </span>
  )
}
