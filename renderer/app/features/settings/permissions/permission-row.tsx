import { Check, ExternalLink, type LucideIcon } from 'lucide-react'
import { useState } from 'react'
import { Badge, Button } from '#packages/ui/index.ts'
import type { PermissionStatus } from '#shared/permissions/permissions-status.ts'
import { rowOf } from '../row-of.tsx'
import { SettingsRow } from '../settings-layout.tsx'
import type { SettingId } from '../settings-registry.ts'

type Action = () => Promise<unknown>

interface PermissionRowProps {
  id: SettingId
  icon: LucideIcon
  status: PermissionStatus
  /** Where in the system's settings it is given, if there is such a place. */
  settingsUrl?: string | undefined
  onRequest?: Action
  /** Takes the place of opening that address. */
  onOpenSettings?: Action
  /** The system heeds this permission only from the app's next start on. */
  showRestartHint?: boolean
}

/** How a permission stands, and the way to give it. */
export function PermissionRow({ id, icon, showRestartHint = false, ...permission }: PermissionRowProps) {
  return (
    <SettingsRow {...rowOf(id, icon)} action={<PermissionAction {...permission} />}>
      {showRestartHint && permission.status !== 'granted' && (
        <p className="pt-1 text-table-cell text-warning">After allowing access, quit and reopen Kiroa to finish.</p>
      )}
    </SettingsRow>
  )
}

function PermissionAction({ status, settingsUrl, onRequest, onOpenSettings }: Omit<PermissionRowProps, 'id' | 'icon'>) {
  const [isBusy, setIsBusy] = useState(false)
  function run(action: Action): void {
    setIsBusy(true)
    action()
      // The next look at the permissions shows how things stand.
      .catch((error: unknown) => console.warn('[Permissions] A request failed:', error))
      .finally(() => setIsBusy(false))
  }

  if (status === 'granted') {
    return (
      <Badge variant="success" size="default">
        <Check aria-hidden className="size-3.5" />
        Enabled
      </Badge>
    )
  }
  if (status === 'not-determined' && onRequest) {
    return (
      <Button isLoading={isBusy} onClick={() => run(onRequest)}>
        {isBusy ? 'Enabling…' : 'Enable'}
      </Button>
    )
  }
  if (!settingsUrl) return null
  return (
    <Button
      variant="outline"
      isLoading={isBusy}
      onClick={() => run(onOpenSettings ?? (() => window.desktopBridge.openExternal(settingsUrl)))}
    >
      {isBusy ? 'Opening settings…' : 'Open settings'}
      {!isBusy && <ExternalLink aria-hidden />}
    </Button>
  )
}
