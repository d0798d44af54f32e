/*
 * Shows a dismissible card on a setup that has not begun or needs attention. The stored markers
 * decide at mount whether it was turned away before, and the live setup state decides the rest.
 * Its wording and button depend on whether the setup was already started.
 */
import { Link } from '@tanstack/react-router'
import { MessageCircle, X } from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '#packages/ui/index.ts'
import { useImessageSetupState } from '../connection/use-imessage-setup-state.ts'
import {
  dismissImessageSetupPrompt,
  getPhotonReadinessSetupIntent,
  hasSkippedImessageOnboarding,
  isImessageSetupPromptDismissed,
  wasImessageSyncDisconnected
} from '../setup-markers.ts'

/** The home page's invitation to set up the text sync. */
export function ImessageSetupPrompt() {
  // The function form reads the markers on the first render only. Having skipped the onboarding
  // counts as a dismissal too.
  const [isDismissed, setIsDismissed] = useState(() => isImessageSetupPromptDismissed() || hasSkippedImessageOnboarding())
  const { kind } = useImessageSetupState()
  if (isDismissed || (kind !== 'not-set-up' && kind !== 'needs-attention')) return null
  // Whoever has disconnected this Mac has nothing to finish.
  const started = kind === 'needs-attention' || (getPhotonReadinessSetupIntent() && !wasImessageSyncDisconnected())

  // The marker keeps the card away on later mounts, and the state hides it now, since writing the
  // marker does not render anything.
  function dismiss(): void {
    dismissImessageSetupPrompt()
    setIsDismissed(true)
  }

  return (
    <section aria-label="Set up iMessage" className="flex items-center gap-3 rounded-container border py-2 pr-2 pl-4">
      <MessageCircle aria-hidden className="size-4 shrink-0 text-secondary" />
      <p className="flex-1 text-table-cell">
        {started ? 'Finish setting up iMessage sync.' : 'Sync your iMessage texts with your CRM contacts.'}
      </p>
      <Button asChild variant="outline" size="sm">
        <Link to="/settings/imessage">{started ? 'Finish setup' : 'Set up'}</Link>
      </Button>
      <IconButton icon={X} variant="ghost" size="sm" tooltip="Dismiss" onClick={dismiss} />
    </section>
  )
}
