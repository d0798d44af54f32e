/*
 * Sums up the state of the text sync in one settings row and lets the user end the connection. The
 * title and the description are derived separately from the same state: the title knows three
 * cases, the description tells the rest apart. Disconnecting goes through a confirmation and
 * doesn't depend on the state passed in.
 */
import { MessageCircle } from 'lucide-react'
import { useState } from 'react'
import { Button, ConfirmationDialog } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useRelativeTime } from '../../../base/time/use-relative-time.ts'
import { SYNC_OFF_MESSAGE, type ImessageSetupState } from '../../texts/connection/setup-state.ts'
import { useImessageConnectionActions } from '../../texts/connection/use-imessage-connection-actions.ts'
import { WarningMark } from '../../texts/notices.tsx'
import { connectionCheckedText } from '../../texts/time-texts.ts'
import { RowIcon } from '../row-of.tsx'
import { SettingsRow } from '../settings-layout.tsx'
import { PreviewTitle } from './preview-title.tsx'

/** How this Mac's connection stands, and the way to end it. */
export function ConnectionSummaryRow({ state }: { state: ImessageSetupState }) {
  // Every kind besides the first two reads "Not connected", so a sync that is off and one that
  // needs attention differ only in the description.
  const title = state.kind === 'connected' ? 'Connected on this Mac' : state.kind === 'connecting' ? 'Connecting…' : 'Not connected'
  return (
    <SettingsRow
      title={<PreviewTitle>{title}</PreviewTitle>}
      description={<ConnectionSummaryDescription state={state} />}
      leading={<RowIcon icon={MessageCircle} />}
      action={<DisconnectImessageButton />}
    />
  )
}

function ConnectionSummaryDescription({ state }: { state: ImessageSetupState }) {
  // Only the connected case needs the time, but a hook has to run on every render, so it can't
  // move into the switch.
  const now = useRelativeTime()
  switch (state.kind) {
    case 'connected':
      // Without a time of the last sync there is nothing to relate to now, so the text only states
      // the connection.
      return state.lastSyncedAt ? `Connection ${connectionCheckedText(state.lastSyncedAt, now)}.` : 'This Mac is connected.'
    case 'sync-off':
      return SYNC_OFF_MESSAGE
    case 'connecting':
      return 'Setting up this Mac. Sync settings appear here once it’s connected.'
    case 'needs-attention':
      return (
        <>
          <WarningMark />
          {state.message}
        </>
      )
    // Until the state has loaded, the row reads the same as for a Mac that was never set up.
    case 'loading':
    case 'not-set-up':
      return 'Not connected.'
  }
}

function DisconnectImessageButton() {
  const { isBusy, disconnect } = useImessageConnectionActions()
  const [isConfirming, setIsConfirming] = useState(false)
  // The dialog stays open and shows that it is running until the promise settles, then closes
  // whether disconnecting worked or not. A failure passes through finally unchanged and reaches
  // detach.
  const confirm = () =>
    detach(
      disconnect().finally(() => setIsConfirming(false)),
      'disconnect the text sync'
    )
  return (
    <>
      <Button variant="outline" isLoading={isBusy} onClick={() => setIsConfirming(true)}>
        Disconnect
      </Button>
      <ConfirmationDialog
        open={isConfirming}
        title="Disconnect iMessage?"
        description="New texts from this Mac stop syncing to Kiroa until you connect again. Messages already imported stay in Kiroa. An import of selected conversations ends, and doesn’t go on when you connect again."
        cancelLabel="Cancel"
        confirmLabel="Disconnect"
        variant="destructive"
        isRunning={isBusy}
        onConfirm={confirm}
        onCancel={() => setIsConfirming(false)}
      />
    </>
  )
}
