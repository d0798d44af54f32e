/*
 * Shows the switch for automatic sync and, when it matters, the section of exclusions below it.
 * The connection id leads to the policy, and the policy feeds both the rows and the editor that
 * the switch and the exclusions share, so a change begun in one place also counts as running in
 * the other. Without a usable policy the switch gives way to a loading text or a retry button.
 */
import { History, TriangleAlert } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { Badge, Button } from '#packages/ui/index.ts'
import { useConnectionId } from '../../texts/connection/use-connection-status.ts'
import { ChangeFailed } from '../../texts/notices.tsx'
import { AutoSyncSwitch } from '../../texts/policy/auto-sync-switch.tsx'
import { exclusionsInForce } from '../../texts/policy/exclusions.ts'
import { useSyncPolicy } from '../../texts/policy/sync-policy-query.ts'
import { rowOf } from '../row-of.tsx'
import { SettingsRow, SettingsSection } from '../settings-layout.tsx'
import { ExclusionsSection } from './exclusions-section.tsx'
import { usePolicyEditor } from './use-policy-editor.ts'

/** Whether every contact syncs, and who is then left out. */
export function SyncPolicySections({ connectionRow }: { connectionRow?: ReactNode }) {
  const connectionId = useConnectionId()
  const { data, isLoading, isError, refetch } = useSyncPolicy(connectionId)
  // What can't be read again may no longer be true.
  const policy = isError ? undefined : data
  // After a failed read the editor gets undefined as well, and then refuses changes instead of
  // sending one based on an old revision.
  const editor = usePolicyEditor(connectionId, policy)
  const isAutoSyncOn = policy?.owner_policy.auto_sync_enabled ?? false
  const exclusions = exclusionsInForce(policy)
  // Exclusions keep single chats out, too. Once here their section stays, since it offers to undo the last change.
  const [hadExclusions, setHadExclusions] = useState(false)
  // Setting state while rendering makes React render again at once with the new value. The check
  // of hadExclusions keeps this from looping, and nothing sets it back to false while the
  // component is mounted.
  if (exclusions.length > 0 && !hadExclusions) setHadExclusions(true)
  // With automatic sync off and one exclusion, the section shows. When that exclusion is removed
  // the list is empty, but hadExclusions is still true and the section stays.
  const showsExclusions = policy !== undefined && (isAutoSyncOn || hadExclusions)
  const autoSyncRow = rowOf('imessageAutoSync', History)
  // This return has to stay below the hooks, which must run in the same order on every render. A
  // connectionRow alone is enough to show the section, even without a connection.
  if (!connectionId && !connectionRow) return null

  return (
    <>
      <SettingsSection title="Sync">
        {connectionRow}
        {connectionId && !policy && (
          <SettingsRow
            {...autoSyncRow}
            description={isLoading ? 'Loading sync settings…' : 'Sync settings aren’t available on this connection yet.'}
            action={!isLoading && <Unavailable onRetry={() => void refetch()} />}
          />
        )}
        {policy && (
          <SettingsRow
            {...autoSyncRow}
            action={<AutoSyncSwitch isOn={isAutoSyncOn} disabled={editor.isChanging} onChange={(isOn) => void editor.setAutoSync(isOn)} />}
          >
            {editor.hasFailed && !showsExclusions && <ChangeFailed />}
          </SettingsRow>
        )}
      </SettingsSection>
      {showsExclusions && <ExclusionsSection exclusions={exclusions} isAutoSyncOn={isAutoSyncOn} editor={editor} />}
    </>
  )
}

function Unavailable({ onRetry }: { onRetry: () => void }) {
  return (
    <div className="flex items-center gap-2">
      <Badge variant="secondary" size="default">
        <TriangleAlert aria-hidden className="size-3.5" />
        Unavailable
      </Badge>
      <Button variant="outline" onClick={onRetry}>
        Try again
      </Button>
    </div>
  )
}
