/*
 * Draws an on/off setting from its registry id: rowOf supplies the row's content, whose title also
 * names the switch for screen readers, while the caller holds the state and applies changes.
 */
import type { LucideIcon } from 'lucide-react'
import { Switch } from '#packages/ui/index.ts'
import { rowOf } from './row-of.tsx'
import { SettingsRow } from './settings-layout.tsx'
import type { SettingId } from './settings-registry.ts'

interface SwitchRowProps {
  id: SettingId
  icon: LucideIcon
  checked: boolean
  onCheckedChange: (checked: boolean) => void
}

/** A setting that is on or off. */
export function SwitchRow({ id, icon, ...control }: SwitchRowProps) {
  const row = rowOf(id, icon)
  return <SettingsRow {...row} action={<Switch aria-label={row.title} {...control} />} />
}
