/*
 * Draws the setup as an ordered list of five steps and holds the one mutation that connects. The
 * setup hook supplies state, readiness and actions, deriveImessageSetupSteps turns them into a
 * status for each step, and the steps draw themselves from that. The access and connect steps
 * share the same connect function and failure line, so a click in either takes the same path.
 * After a restart an effect takes that path once without a click. A loading state and an
 * unsupported Mac return before the list is built.
 */
import { useMutation, useQueryClient } from '@tanstack/react-query'
import { ExternalLink } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState, type ReactNode } from 'react'
import { Button, Skeleton } from '#packages/ui/index.ts'
import { CONNECT_FAILED_MESSAGE } from '../connection/setup-state.ts'
import { FailureLine } from '../notices.tsx'
import { CONNECTION_STATUS_QUERY_KEY, markStale } from '../query-keys.ts'
import {
  clearImessageSetupResume,
  markImessageSetupResume,
  setPhotonReadinessSetupIntent,
  wasImessageSyncDisconnected
} from '../setup-markers.ts'
import { ChooseChatsToSync } from './choose-chats-to-sync.tsx'
import { SetupStep } from './setup-step.tsx'
import { deriveImessageSetupSteps, type ImessageSetupSteps } from './setup-steps.ts'
import { useImessageSetup, type ImessageSetup, type SetupListeners } from './use-imessage-setup.ts'

interface ImessageSetupChecklistProps extends SetupListeners {
  /**
   * Picks the texts by where the list is shown. The keys of DESCRIPTIONS are the allowed values,
   * so a new place needs only a new entry there.
   */
  variant: keyof typeof DESCRIPTIONS
  /** The setup goes on after a restart, and connects without being asked. */
  autoConnect?: boolean
  /**
   * Runs before the restart is marked and asked for. If it throws, the app does not restart.
   */
  onBeforeRestart?: () => void
}

const DESCRIPTIONS = {
  page: {
    restart: 'macOS turns on access after Kiroa restarts. Kiroa reopens on this page and keeps going.',
    configure: 'Kiroa syncs texts from this Mac.'
  },
  onboarding: {
    restart: 'macOS turns on access after Kiroa restarts. Kiroa reopens on the iMessage settings page and keeps going.',
    configure: 'Kiroa syncs texts from this Mac. Change what syncs anytime in Settings → iMessage.'
  }
}

/** The five steps from access to the Messages database to texts that sync. */
export function ImessageSetupChecklist({ variant, autoConnect = false, onBeforeRestart, ...listeners }: ImessageSetupChecklistProps) {
  const queryClient = useQueryClient()
  // Keeps the value of the first render. Should the prop change later, the texts and the restart
  // step still treat this as the same resumed or fresh setup.
  const [resumedAfterRestart] = useState(autoConnect)
  const setup = useImessageSetup(listeners)
  const { state, actions, hasOpenedAccessSettings } = setup
  // Set by a click as well as by the effect, so a connect that was started by hand is not followed
  // by an automatic one. As a ref it changes without a render.
  const hasStartedConnect = useRef(false)
  // The action is passed in as the variable, so connecting and retrying the verification share one
  // error flag. A new attempt resets the flag, which takes the old failure line away. After an
  // error the cached status is marked stale, since the failed call may have left it out of date.
  const { mutate: attempt, isError: hasAttemptFailed } = useMutation({
    mutationFn: (action: () => Promise<void>) => action(),
    onError: () => markStale(queryClient, CONNECTION_STATUS_QUERY_KEY)
  })

  function connect(): void {
    hasStartedConnect.current = true
    // Only a state that asks for 'retry-setup' verifies the device again. Every other state,
    // including other kinds of trouble, goes through the full connect.
    attempt(state.kind === 'needs-attention' && state.action === 'retry-setup' ? actions.retryVerification : actions.connect)
  }
  // Lets the effect call the connect of the latest render, with its current state, without running
  // again whenever the function changes.
  const connectByItself = useEffectEvent(connect)
  // The state usually starts as 'loading', so the effect waits for the kind to become
  // 'not-set-up'. If the kind comes back to that after a failed attempt, the ref keeps it from
  // connecting again.
  useEffect(() => {
    if (autoConnect && state.kind === 'not-set-up' && !hasStartedConnect.current) connectByItself()
  }, [autoConnect, state.kind])

  if (state.kind === 'loading')
    return (
      <div role="status" aria-label="Loading iMessage setup" className="flex flex-col gap-3 p-4">
        <Skeleton className="h-5 w-2/3" />
        <Skeleton className="h-5 w-1/2" />
        <Skeleton className="h-5 w-3/5" />
      </div>
    )
  // There is nothing to click on such a Mac, so the message stands alone.
  if (state.kind === 'needs-attention' && state.reason === 'unsupported')
    return <p className="px-4 py-3 text-table-cell text-secondary">{state.message}</p>

  // The query's answer comes first, and the state that the connection actions hold fills in while
  // there is none. If both are undefined, access counts as unchecked and step 1 offers to start
  // the setup.
  const readiness = setup.readiness ?? actions.localReadinessState
  const steps = deriveImessageSetupSteps({ state, readiness, hasOpenedAccessSettings, resumedAfterRestart })
  // The connect step already shows the state's own message as its description. When that is the
  // same sentence, the failure line would say it twice.
  const isFailureTold = state.kind === 'needs-attention' && state.message === CONNECT_FAILED_MESSAGE
  const failure = hasAttemptFailed && !isFailureTold && <FailureLine>{CONNECT_FAILED_MESSAGE}</FailureLine>
  // Both steps get the failure, but each draws it only while it is current. Access and connect are
  // not current together, so it appears at most once.
  const connecting = { setup, steps, connect, failure }
  return (
    <ol aria-label="iMessage setup steps" className="divide-y">
      <AccessStep {...connecting} accessChecked={readiness !== undefined} resumedAfterRestart={resumedAfterRestart} />
      <SetupStep
        number={2}
        status={steps.restart}
        title="Restart Kiroa"
        description={DESCRIPTIONS[variant].restart}
        action={<RestartButton onBeforeRestart={onBeforeRestart} />}
      />
      <ConnectStep {...connecting} />
      <SetupStep
        number={4}
        status={steps.choose}
        title="Choose chats to sync"
        description="Only chats you turn on sync to Kiroa. You can change this anytime in Settings."
      >
        {steps.choose === 'current' && <ChooseChatsToSync />}
      </SetupStep>
      <SetupStep number={5} status={steps.configure} title="Syncing" description={DESCRIPTIONS[variant].configure} />
    </ol>
  )
}

/** What the two steps take whose buttons connect. */
interface ConnectingStepProps {
  setup: ImessageSetup
  steps: ImessageSetupSteps
  connect: () => void
  /**
   * Either the failure line or false, which React draws as nothing.
   */
  failure: ReactNode
}

function AccessStep({
  setup,
  steps,
  connect,
  failure,
  accessChecked,
  resumedAfterRestart
}: ConnectingStepProps & { accessChecked: boolean; resumedAfterRestart: boolean }) {
  const { isBusy } = setup.actions
  // Two waits count as checking: the first load of the readiness query, and an automatic connect
  // after a restart that has not yet brought a readiness. A first setup that is merely busy keeps
  // its button, which shows the progress itself.
  const checkingAccess = (resumedAfterRestart && isBusy && !accessChecked) || setup.isCheckingReadiness
  const description =
    steps.access === 'done'
      ? 'Kiroa can read Messages on this Mac.'
      : checkingAccess
        ? 'Checking that Kiroa can read Messages…'
        : 'Kiroa reads Messages on this Mac to sync texts with your CRM contacts. macOS asks you to allow this once.'
  // Before access is checked the button starts the setup, and afterwards it leads to the system
  // settings. Once the restart step is current too, this button steps back to an outline so that
  // the restart button stands out.
  const button = accessChecked ? (
    <Button variant={steps.restart === 'current' ? 'outline' : 'default'} onClick={setup.openFullDiskAccess}>
      Open System Settings
      <ExternalLink aria-hidden />
    </Button>
  ) : (
    <Button isLoading={isBusy} onClick={connect}>
      Start setup
    </Button>
  )
  // While access is being checked the action is false and the step has no button. The help below
  // needs a checked access, since it tells the user what to turn on.
  return (
    <SetupStep number={1} status={steps.access} title="Allow Full Disk Access" description={description} action={!checkingAccess && button}>
      {steps.access === 'current' && accessChecked && (
        <div className="flex flex-col items-start gap-1">
          <p>
            {resumedAfterRestart
              ? 'Kiroa still can’t read Messages. Turn on Kiroa in the Full Disk Access list, then restart Kiroa again.'
              : 'Turn on Kiroa in the Full Disk Access list.'}
          </p>
          {setup.revealState === 'unavailable' ? (
            <p className="text-x-small text-secondary">Kiroa isn’t in the list? Add it with the + button.</p>
          ) : (
            <Button
              variant="text"
              className="h-auto text-x-small font-normal underline"
              disabled={setup.revealState === 'revealing'}
              onClick={setup.revealInFinder}
            >
              Kiroa isn’t in the list? Show Kiroa in Finder
            </Button>
          )}
        </div>
      )}
      {steps.access === 'current' && failure}
    </SetupStep>
  )
}

function RestartButton({ onBeforeRestart }: { onBeforeRestart: (() => void) | undefined }) {
  // The button keeps loading after success as well, because the app is about to go down and there
  // is nothing more to click.
  const {
    mutate: restart,
    isPending,
    isSuccess
  } = useMutation({
    // Both markers are written before the restart is asked for, since the page may be gone by the
    // time the call returns. They are what the next start can find. If the restart fails, the
    // resume marker is cleared again, while the setup intent stays.
    mutationFn() {
      onBeforeRestart?.()
      setPhotonReadinessSetupIntent()
      markImessageSetupResume()
      return window.desktopBridge.imessage.restartApp()
    },
    onError: clearImessageSetupResume
  })
  return (
    <Button isLoading={isPending || isSuccess} onClick={() => restart()}>
      Restart Kiroa
    </Button>
  )
}

function ConnectStep({ setup: { state, actions }, steps, connect, failure }: ConnectingStepProps) {
  // Missing disk access is left out because the access step deals with it. Any other trouble
  // replaces the description here and adds the warning mark.
  const trouble = state.kind === 'needs-attention' && state.reason !== 'full-disk-access' ? state : undefined
  const isConnecting = state.kind === 'connecting'
  // A Mac that has synced before is not asked again, and goes on at once.
  const outlook = wasImessageSyncDisconnected()
    ? 'Any texts you chose to sync before start syncing again once this Mac connects.'
    : 'Nothing syncs until you choose chats in the next step.'
  // The comparison with null is deliberate: without trouble the action is undefined, which is not
  // null, so the plain 'Connect' button shows. Only trouble whose action is null, one that a click
  // cannot solve, hides the button.
  return (
    <SetupStep
      number={3}
      status={steps.connect}
      title="Connect this Mac"
      description={steps.connect === 'done' ? 'This Mac is connected.' : (trouble?.message ?? outlook)}
      isWarning={trouble !== undefined}
      action={
        trouble?.action !== null && (
          <Button isLoading={actions.isBusy || isConnecting} onClick={connect}>
            {isConnecting ? 'Connecting…' : (trouble?.actionLabel ?? 'Connect')}
          </Button>
        )
      }
    >
      {steps.connect === 'current' && failure}
    </SetupStep>
  )
}
