/*
 * Decides what the text sync page shows: a redirect, the setup checklist, or the controls for
 * policy and import. The outer component settles whether the page may be seen and takes up a
 * resumed setup. The inner one chooses between checklist and controls by the connection state and
 * two flags it remembers while mounted.
 */
import { Navigate } from '@tanstack/react-router'
import { useState } from 'react'
import { attentionReason, SYNC_OFF_MESSAGE } from '../../texts/connection/setup-state.ts'
import { useImessageSetupState } from '../../texts/connection/use-imessage-setup-state.ts'
import { useConsumeImessageSetupResume } from '../../texts/imessage-setup-resume.ts'
import { SyncChatPromptCards } from '../../texts/text-sync-slots.tsx'
import { ImessageSetupChecklist } from '../../texts/setup/imessage-setup-checklist.tsx'
import { useImessageSettingsVisibility } from '../../texts/use-imessage-settings-visibility.ts'
import { SettingsPageShell, SettingsSection } from '../settings-layout.tsx'
import { settingsPageLabel } from '../settings-pages.ts'
import { SETTINGS } from '../settings-registry.ts'
import { ConnectionSummaryRow } from '../texts/connection-summary-row.tsx'
import { HistoryImportRow } from '../texts/history-import-row.tsx'
import { SyncPolicySections } from '../texts/sync-policy-sections.tsx'

/** The setup of the text sync and, once this Mac is connected, the choice of what syncs. */
export function SettingsImessagePage() {
  const { isVisible, isResolved } = useImessageSettingsVisibility()
  const isResumed = useConsumeImessageSetupResume()
  // Waits for a resolved answer, because flags that are merely loading anew must not send the user
  // away.
  if (isResolved && !isVisible) return <Navigate to="/settings/general" replace />
  return <TextSyncSettings isLoading={!isResolved} isResumed={isResumed} />
}

function TextSyncSettings({ isLoading, isResumed }: { isLoading: boolean; isResumed: boolean }) {
  const state = useImessageSetupState()
  // Reported by the import row. While true it keeps the controls up in any connection state, so
  // that the row is not unmounted during an import.
  const [isImporting, setIsImporting] = useState(false)
  const [wasConnected, setWasConnected] = useState(false)
  // Setting state during render makes React render again at once; the check of wasConnected ends
  // that after one round. The flag then stays true until the page unmounts.
  if (state.kind === 'connected' && !wasConnected) setWasConnected(true)
  const isBlip = state.kind === 'connecting' || attentionReason(state) === 'offline'
  // Going offline after a connection keeps the controls, while a page that opens offline shows the
  // checklist. A disconnect is no blip, so it leads back to the checklist.
  const showsControls = state.kind === 'connected' || isImporting || (wasConnected && isBlip)
  const description = showsControls
    ? 'Choose which texts sync to Kiroa and bring in past conversations with your CRM contacts.'
    : state.kind === 'sync-off'
      ? SYNC_OFF_MESSAGE
      : 'Sync texts between this Mac and your CRM contacts. Setup takes about a minute.'

  return (
    <SettingsPageShell title={settingsPageLabel('/settings/imessage')} description={description} isLoading={isLoading}>
      <SyncChatPromptCards only="early" />
      {showsControls ? (
        <>
          <SyncPolicySections connectionRow={<ConnectionSummaryRow state={state} />} />
          <SettingsSection title={SETTINGS.imessageHistoryImport.title}>
            <HistoryImportRow id="imessageHistoryImport" onActiveChange={setIsImporting} />
          </SettingsSection>
        </>
      ) : (
        <SettingsSection title="Set up">
          {/* The checklist that comes back after a disconnect must not undo it. */}
          <ImessageSetupChecklist variant="page" autoConnect={isResumed && !wasConnected} />
        </SettingsSection>
      )}
      <SyncChatPromptCards only="late" />
    </SettingsPageShell>
  )
}
