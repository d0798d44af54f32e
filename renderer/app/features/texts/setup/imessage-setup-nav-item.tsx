/*
 * Shows a sidebar link to the iMessage settings while the setup state leaves something to do, and
 * nothing otherwise.
 */
import { Link } from '@tanstack/react-router'
import { MessageCircle } from 'lucide-react'
import { cn } from '#packages/ui/index.ts'
import { SIDEBAR_ROW } from '../../../base/navigation/sidebar-row.ts'
import { useImessageSetupState } from '../connection/use-imessage-setup-state.ts'

/** Leads from the sidebar to the setup of the text sync until that is done. */
export function ImessageSetupNavItem({ onNavigate }: { onNavigate?: (() => void) | undefined }) {
  const { kind } = useImessageSetupState()
  // Loading, connecting and connected all hide the row, so it does not flash up before the state
  // is known. Unlike the home page's prompt, it stays for 'sync-off'.
  if (kind !== 'not-set-up' && kind !== 'needs-attention' && kind !== 'sync-off') return null
  return (
    <Link to="/settings/imessage" onClick={onNavigate} data-active={false} className={cn(SIDEBAR_ROW, 'h-8 shrink-0 font-medium')}>
      <MessageCircle aria-hidden />
      <span className="truncate">{kind === 'not-set-up' ? 'Set up iMessage' : 'Finish iMessage setup'}</span>
    </Link>
  )
}
