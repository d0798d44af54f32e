/*
 * Puts the setup checklist for text messages into the onboarding card and records how the step
 * ended. The checklist reports its readiness and connection through callbacks into a ref, and
 * leave() turns the latest of these into an outcome when the user goes on. The button in the
 * footer does the same whether it reads "Skip" or "Continue"; only the outcome tells the two
 * apart.
 */
import { useEffect, useRef } from 'react'
import { Button } from '#packages/ui/index.ts'
import { storeText } from '../../base/storage/page-storage.ts'
import { useImessageSetupState } from '../texts/connection/use-imessage-setup-state.ts'
import { useConsumeImessageSetupResume } from '../texts/imessage-setup-resume.ts'
import { markImessageOnboardingSkipped } from '../texts/setup-markers.ts'
import { ImessageSetupChecklist } from '../texts/setup/imessage-setup-checklist.tsx'
import { trackOnboardingStepActionClicked, trackOnboardingStepCompleted, trackOnboardingStepViewed } from './onboarding-events.ts'
import { PHOTON_READINESS_ONBOARDING_SEEN_KEY } from './onboarding-flags.ts'
import { OnboardingModalShell } from './onboarding-modal-shell.tsx'
import { toOutcome, type SetupReport } from './to-outcome.ts'

const step = 'photon_readiness'

/**
 * Called from leave() and also handed to the checklist for the moment before a restart, when
 * leave() hasn't run and the mark would otherwise be missing.
 */
const markSeen = () => storeText(localStorage, PHOTON_READINESS_ONBOARDING_SEEN_KEY, 'true')

/** Offers the setup of the text sync. */
export function PhotonReadinessOnboardingModal({ onComplete }: { onComplete: () => void }) {
  const isResumed = useConsumeImessageSetupResume()
  const isFinished = useImessageSetupState().kind === 'connected'
  // A ref because nothing on the screen depends on it: the checklist may write often, and only
  // leave() reads it.
  const report = useRef<SetupReport>({})
  const isOver = useRef(false)
  useEffect(() => trackOnboardingStepViewed({ step }), [])

  function leave(): void {
    // A second press would send the events again and call onComplete twice.
    if (isOver.current) return
    isOver.current = true
    const outcome = toOutcome(report.current)
    trackOnboardingStepActionClicked({ step, action: 'skip' })
    trackOnboardingStepCompleted({ step, outcome })
    markSeen()
    // Only a setup that didn't reach the connection is marked as skipped; the mark for having seen
    // the step is written either way.
    if (outcome !== 'connected') markImessageOnboardingSkipped()
    onComplete()
  }

  return (
    <OnboardingModalShell
      titleId="photon-readiness-onboarding-title"
      title="Connect iMessage"
      description="Sync texts with your CRM contacts. It takes about a minute, and you can do it later in Settings → iMessage."
      width="wide"
      footer={
        // What is finished isn't skipped.
        <Button variant={isFinished ? 'default' : 'ghost'} onClick={leave}>
          {isFinished ? 'Continue' : 'Skip'}
        </Button>
      }
    >
      {/* Finished, the checklist has no button by which the keyboard could get to it and scroll it. */}
      <div tabIndex={0} className="rounded-container border -outline-offset-2">
        <ImessageSetupChecklist
          variant="onboarding"
          autoConnect={isResumed}
          onReadinessChange={(state) => (report.current.readinessState = state)}
          onSnapshotChange={({ status }) => (report.current.connectionStatus = status)}
          onConnectClicked={() => trackOnboardingStepActionClicked({ step, action: 'connect' })}
          onBeforeRestart={markSeen}
        />
      </div>
    </OnboardingModalShell>
  )
}
