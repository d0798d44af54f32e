/*
 * Renders the onboarding step that asks for video recording of meetings and leads the user out of
 * it. The main button starts requestCapture and, once video counts as on, finish; the other button
 * goes straight to finish with a no. Both go through run, which holds the busy flag and turns a
 * rejection into the error shown. They share isOver, so an answer that arrives after the step has
 * ended neither shows a notice nor completes the step again.
 */
import { AppWindow, Monitor } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Alert, AlertDescription, AlertTitle, Button } from '#packages/ui/index.ts'
import { usePermissionsGate } from '../../base/permissions/use-permissions-gate.ts'
import { useNotificationPreferences, useSetNotificationPreferences } from '../../base/preferences/use-notification-preferences.ts'
import { storeText } from '../../base/storage/page-storage.ts'
import { setMeetingMediaCaptureEnabled, useMeetingMediaCaptureEnabled } from '../media/preference/meeting-media-capture-enabled.ts'
import { CaptureSourceTile } from './capture-source-tile.tsx'
import { trackOnboardingStepActionClicked, trackOnboardingStepCompleted, trackOnboardingStepViewed } from './onboarding-events.ts'
import { SCREEN_VIDEO_CONSENT_ONBOARDING_SEEN_KEY } from './onboarding-flags.ts'
import { OnboardingModalShell } from './onboarding-modal-shell.tsx'
import { EnabledMark } from './permission-setup-row.tsx'

const step = 'screen_video_consent'

/** Asks whether meetings are to be recorded as video too. */
export function ScreenVideoConsentOnboardingModal({ onComplete }: { onComplete: () => void }) {
  const { status, isLoading, refetch } = usePermissionsGate()
  const { mutateAsync: savePreference } = useSetNotificationPreferences()
  const [isRequesting, setIsRequesting] = useState(false)
  const [isSaving, setIsSaving] = useState(false)
  const [isRequested, setIsRequested] = useState(false)
  const [needsRestart, setNeedsRestart] = useState(false)
  const [error, setError] = useState<string>()
  // A ref and not state: code that resumes after an await must see the present value, not the one
  // of the render it was started from.
  const isOver = useRef(false)
  const isGranted = status?.screenCapture === 'granted'
  const isCopyOn = useMeetingMediaCaptureEnabled()
  // Preferences that are not there yet give undefined, which is no refusal; only a stored false or
  // the page's own switch being off is.
  const isRefused = useNotificationPreferences().preferences?.meetingVideoRecording === false || !isCopyOn
  // A request made here outweighs a stored refusal, because finish has not saved the new choice
  // yet and the button must already read Continue.
  const isOn = isRequested || (isGranted && !isRefused)

  useEffect(() => {
    // React may run the cleanup and then this effect again on the same component, as Strict Mode
    // does in development; without the reset the step would stay over.
    isOver.current = false
    trackOnboardingStepViewed({ step })
    return () => void (isOver.current = true)
  }, [])

  /** Runs what a button starts; `failure` is what the user reads when it fails. */
  async function run(task: () => Promise<void>, setIsRunning: (isRunning: boolean) => void, failure: string): Promise<void> {
    setIsRunning(true)
    setError(undefined)
    try {
      await task()
    } catch {
      if (!isOver.current) setError(failure)
    }
    // Reached after a failure too, since the catch swallows it, so the button never stays busy.
    setIsRunning(false)
  }

  async function requestCapture(): Promise<void> {
    trackOnboardingStepActionClicked({ step, action: 'enable' })
    setMeetingMediaCaptureEnabled(true)
    if (window.desktopBridge.platform === 'darwin' && !isGranted) {
      try {
        await window.desktopBridge.settings.requestScreenCapturePermission()
        // The fresh answer is needed because isGranted still holds the value from the render in
        // which the button was clicked.
        const answered = isOver.current ? undefined : await refetch()
        if (isOver.current) return
        setNeedsRestart(answered?.screenCapture !== 'granted')
      } catch (failure) {
        // The switch was turned on before the question, so a failure takes that back. Once the
        // step is over, the switch is no longer this request's to change.
        if (!isOver.current) setMeetingMediaCaptureEnabled(false)
        throw failure
      }
    }
    // Also reached when the permission is still not granted: the user may go on, sees the restart
    // notice, and finish reports 'deferred'.
    setIsRequested(true)
  }

  /** The main process keeps the choice; the page's copy would otherwise be put back to what it was. */
  async function finish(withVideo: boolean): Promise<void> {
    // Going on is no yes: the user may have said no elsewhere, and word of that may still be on its way.
    if (isRequested || !withVideo) {
      // A save that fails throws here, so the page's switch stays as it was, the step is not
      // marked as seen, and run shows the error.
      await savePreference({ meetingVideoRecording: withVideo })
      setMeetingMediaCaptureEnabled(withVideo)
    }
    if (isOver.current) return
    // Set before onComplete, so that a second finish or a pending permission request stops at its
    // own check.
    isOver.current = true
    storeText(localStorage, SCREEN_VIDEO_CONSENT_ONBOARDING_SEEN_KEY, 'true')
    trackOnboardingStepActionClicked({ step, action: withVideo ? 'continue' : 'skip' })
    // Going on with the permission gives 'granted', going on without it 'deferred', and declining
    // 'skipped' even if the permission is there.
    trackOnboardingStepCompleted({ step, outcome: withVideo ? (isGranted ? 'granted' : 'deferred') : 'skipped' })
    onComplete()
  }

  const enable = () =>
    void run(
      requestCapture,
      setIsRequesting,
      'Screen recording permission could not be opened. You can try again or continue without video.'
    )
  const leave = (withVideo: boolean) =>
    void run(() => finish(withVideo), setIsSaving, 'Unable to save the video recording preference on this device.')

  return (
    <OnboardingModalShell
      titleId="screen-video-consent-title"
      title="Record meeting video"
      description={translate(
        'desktop:onboarding.screenVideoConsent.description',
        'Capture the selected window or display alongside meeting audio. You can change this later in Settings → Recording.'
      )}
      footer={
        <>
          <Button variant="ghost" disabled={isSaving} onClick={() => leave(false)}>
            Continue without video
          </Button>
          <Button isLoading={isRequesting || isSaving} disabled={isLoading} onClick={isOn ? () => leave(true) : enable}>
            {isOn ? 'Continue' : 'Enable screen recording'}
          </Button>
        </>
      }
    >
      <div className="overflow-hidden rounded-container border">
        <div aria-hidden className="flex items-center justify-center gap-6 border-b bg-navigation py-6">
          <CaptureSourceTile icon={AppWindow} label={translate('desktop:onboarding.screenVideoConsent.windowSource', 'A window')} />
          <span className="pb-6 text-x-small text-secondary">
            {translate('desktop:onboarding.screenVideoConsent.sourceSeparator', 'or')}
          </span>
          <CaptureSourceTile icon={Monitor} label={translate('desktop:onboarding.screenVideoConsent.displaySource', 'Your display')} />
        </div>
        <div className="flex min-h-14 items-center gap-3 px-4 py-3">
          <Monitor aria-hidden className="size-4 shrink-0 text-secondary" />
          <div className="flex-1">
            <p className="text-table-cell font-medium">Capture a window or display</p>
            <p className="text-x-small text-secondary">
              {translate('desktop:onboarding.screenVideoConsent.botless', 'No bot joins your call')}
            </p>
          </div>
          {isGranted && isOn && <EnabledMark />}
        </div>
      </div>
      {needsRestart && !isGranted && (
        <p ref={showInFull} className="mt-3 text-table-cell text-secondary">
          After allowing access, quit and reopen Kiroa to finish.
        </p>
      )}
      {error && (
        <Alert ref={showInFull} variant="destructive" className="mt-3">
          <AlertTitle>Screen recording unavailable</AlertTitle>
          <AlertDescription>{error}</AlertDescription>
        </Alert>
      )}
    </OnboardingModalShell>
  )
}

/** In a low window a notice appears below what can be seen. */
function showInFull(notice: HTMLElement | null): void {
  // React passes null when the notice goes away. With 'nearest' nothing scrolls if the notice is
  // already in view.
  notice?.scrollIntoView({ block: 'nearest' })
}
