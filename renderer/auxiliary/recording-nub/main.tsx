/*
 * Starts the nub's page inside one tooltip provider, so its buttons share the same delay and focus
 * behaviour.
 */
import { TooltipProvider } from '#packages/ui/index.ts'
import { startPage } from '../page/start-page.ts'
import './recording-nub.css'
import { RecordingNubRoot } from './recording-nub-root.tsx'

const TOOLTIP_DELAY_MS = 150

startPage(
  'recording-nub-root',
  <TooltipProvider disableFocusOpen disableHoverableContent delayDuration={TOOLTIP_DELAY_MS}>
    <RecordingNubRoot />
  </TooltipProvider>
)
