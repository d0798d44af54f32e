import { Check, type LucideIcon } from 'lucide-react'
import { Button } from '#packages/ui/index.ts'
import type { PermissionStatus } from '#shared/permissions/permissions-status.ts'
import { TitleWithInfo, type TitleWithInfoProps } from './title-with-info.tsx'

export interface PermissionControlProps {
  icon: LucideIcon
  actionLabel: string
  status: PermissionStatus
  onEnable: () => void
  isLoading?: boolean
  disabled?: boolean
  /** There is nothing to give here, only to know. */
  informational?: boolean
  informationalLabel?: string
}

/** One permission: what it is for, and the button that asks for it until it is given. */
export function PermissionSetupRow({ title, info, ...control }: PermissionControlProps & TitleWithInfoProps) {
  return (
    <li className="flex min-h-14 flex-wrap items-center justify-between gap-x-4 gap-y-2 px-4 py-2">
      <TitleWithInfo title={title} info={info} />
      <PermissionControl {...control} />
    </li>
  )
}

/** How a permission stands, or the button that asks for it. */
function PermissionControl({
  icon: Icon,
  actionLabel,
  status,
  onEnable,
  isLoading = false,
  disabled = false,
  informational = false,
  informationalLabel = 'Not available on this device'
}: PermissionControlProps) {
  if (status === 'granted') return <EnabledMark />
  if (informational) return <span className="text-table-cell text-secondary">{informationalLabel}</span>
  return (
    <Button variant="outline" isLoading={isLoading} disabled={disabled} onClick={onEnable}>
      {isLoading ? (
        'Enabling…'
      ) : (
        <>
          <Icon aria-hidden />
          {actionLabel}
        </>
      )}
    </Button>
  )
}

/** Something that is on. */
export function EnabledMark() {
  return (
    <span className="flex items-center gap-1.5 animate-pop text-table-cell text-secondary">
      <Check aria-hidden className="size-4 text-success" />
      Enabled
    </span>
  )
}
