/*
 * Shows the state of the iMessage connection as one settings row: a description, a badge and a
 * link to the iMessage settings page. The row reads the state once through useImessageSetupState
 * and hands that value to its helpers, so text, badge and link label can't contradict each other.
 * Each helper branches on the state's kind, and reads further fields such as the message or the
 * reason only where the kind has them.
 */
import { Link } from '@tanstack/react-router'
import { Check, MessageCircle } from 'lucide-react'
import { Badge, Button } from '#packages/ui/index.ts'
import { useRelativeTime } from '../../../base/time/use-relative-time.ts'
import { SYNC_OFF_MESSAGE, type ImessageSetupState } from '../../texts/connection/setup-state.ts'
import { useImessageSetupState } from '../../texts/connection/use-imessage-setup-state.ts'
import { WarningMark } from '../../texts/notices.tsx'
import { connectionCheckedText } from '../../texts/time-texts.ts'
import { RowIcon } from '../row-of.tsx'
import { SettingsRow } from '../settings-layout.tsx'
import { PreviewTitle } from './preview-title.tsx'

const NOT_SET_UP_DESCRIPTION = 'Sync texts with your CRM contacts from this Mac.'

/**
 * Typed as a Record over the kinds, so a new kind doesn't compile until someone decides whether it
 * gets the link. While loading or connecting there is no link.
 */
const SHOWS_PAGE_LINK: Record<ImessageSetupState['kind'], boolean> = {
  loading: false,
  'not-set-up': true,
  connecting: false,
  'sync-off': true,
  'needs-attention': true,
  connected: true
}

/** How the text sync stands, among the permissions, and the way to its page. */
export function ImessageSetupRow({ id }: { id: string }) {
  const state = useImessageSetupState()
  return (
    <SettingsRow
      id={id}
      title={<PreviewTitle>iMessage</PreviewTitle>}
      description={<SetupDescription state={state} />}
      leading={<RowIcon icon={MessageCircle} />}
      action={
        <div className="flex items-center gap-2">
          <StatusBadge state={state} />
          {SHOWS_PAGE_LINK[state.kind] && (
            <Button asChild variant={state.kind === 'connected' ? 'outline' : 'default'}>
              <Link to="/settings/imessage">{linkLabel(state)}</Link>
            </Button>
          )}
        </div>
      }
    />
  )
}

/**
 * 'loading' shares its text with 'not-set-up', but the row shows no link for it, so nobody is
 * invited to set up before the state is known.
 */
function SetupDescription({ state }: { state: ImessageSetupState }) {
  // Called before the switch, although only 'connected' uses it, because a hook has to run on
  // every render whatever the kind is.
  const now = useRelativeTime()
  switch (state.kind) {
    case 'needs-attention':
      return (
        <>
          <WarningMark />
          {state.message}
        </>
      )
    case 'connected':
      return state.lastSyncedAt ? `Connected on this Mac · ${connectionCheckedText(state.lastSyncedAt, now)}` : 'Connected on this Mac.'
    case 'connecting':
      return 'Setting up this Mac. This takes a few seconds.'
    case 'sync-off':
      return SYNC_OFF_MESSAGE
    case 'loading':
    case 'not-set-up':
      return NOT_SET_UP_DESCRIPTION
  }
}

function StatusBadge({ state: { kind } }: { state: ImessageSetupState }) {
  if (kind === 'connecting')
    return (
      <Badge variant="secondary" size="lg">
        Connecting…
      </Badge>
    )
  if (kind !== 'connected') return null
  return (
    <Badge variant="success" size="lg">
      <Check aria-hidden className="size-3.5" />
      Connected
    </Badge>
  )
}

/**
 * The order matters: after the third check only 'needs-attention' is left, which is what lets
 * reason and action be read. With another reason than 'full-disk-access' and no action, for
 * example, the label is 'View'.
 */
function linkLabel(state: ImessageSetupState): string {
  if (state.kind === 'connected') return 'Manage'
  if (state.kind === 'sync-off') return 'Finish setup'
  if (state.kind !== 'needs-attention') return 'Set up'
  if (state.reason === 'full-disk-access') return 'Continue setup'
  return state.action ? 'Fix' : 'View'
}
