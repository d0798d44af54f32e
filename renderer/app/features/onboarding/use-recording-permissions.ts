import { Mic, Volume2, type LucideIcon } from 'lucide-react'
import { useRef, useState } from 'react'
import { useToast, type ToastOptions } from '#packages/ui/index.ts'
import type { PermissionsStatus } from '#shared/permissions/permissions-status.ts'
import { isOutOfReach, type RecordingPermission } from '../../base/permissions/get-missing-permissions.ts'
import { trackOnboardingStepActionClicked } from './onboarding-events.ts'
import type { PermissionControlProps } from './permission-setup-row.tsx'

interface PermissionRequest {
  icon: LucideIcon
  label: string
  /** For a permission that was refused and can be given in the system's settings only. */
  labelWhenDenied?: string
  step: 'microphone' | 'screen_recording'
  ask: () => Promise<PermissionsStatus>
  /** Windows asks no question, so the user has to hear what to do. */
  windowsAdvice: ToastOptions
}

const REQUESTS: Record<RecordingPermission, PermissionRequest> = {
  microphone: {
    icon: Mic,
    label: 'Enable microphone',
    step: 'microphone',
    ask: () => window.desktopBridge.settings.requestMicrophonePermission(),
    windowsAdvice: {
      title: 'Enable microphone access',
      description: 'We opened Windows privacy settings. Turn on microphone access for Kiroa, then return here.',
      duration: 10_000
    }
  },
  screenRecording: {
    icon: Volume2,
    label: 'Enable system audio',
    labelWhenDenied: 'Open system settings',
    step: 'screen_recording',
    ask: () => window.desktopBridge.settings.requestScreenRecordingPermission(),
    windowsAdvice: {
      title: "Couldn't capture system audio",
      description:
        "We couldn't start system audio capture. Make sure an output device (speakers or headphones) is connected and set as your default, then try again. If this is a development build, the audio helper may not be built yet.",
      variant: 'destructive',
      duration: 10_000
    }
  }
}

interface RecordingPermissionsOptions {
  status: PermissionsStatus | undefined
  refetch: () => Promise<unknown>
  /** Reports nothing of what the user does. */
  isSilent: boolean
}

/**
 * The controls for the permissions that a recording needs. One is asked for at a time. A request that fails says nothing: the
 * status that follows shows how things stand.
 */
export function useRecordingPermissions({ status, refetch, isSilent }: RecordingPermissionsOptions) {
  const { toast } = useToast()
  const [inFlight, setInFlight] = useState<RecordingPermission>()
  const isBusy = useRef(false)

  async function request(permission: RecordingPermission): Promise<void> {
    if (isBusy.current) return
    isBusy.current = true
    setInFlight(permission)
    const { step, ask, windowsAdvice } = REQUESTS[permission]
    if (!isSilent) trackOnboardingStepActionClicked({ step, action: 'grant' })
    try {
      const answered = await ask()
      await refetch()
      if (window.desktopBridge.platform === 'win32' && answered[permission] !== 'granted') toast(windowsAdvice)
    } catch {
      // The next look at the permissions shows it.
    } finally {
      isBusy.current = false
      setInFlight(undefined)
    }
  }

  function controlOf(permission: RecordingPermission): PermissionControlProps {
    const { icon, label, labelWhenDenied = label } = REQUESTS[permission]
    const current = status?.[permission] ?? 'unknown'
    return {
      icon,
      actionLabel: current === 'denied' ? labelWhenDenied : label,
      status: current,
      isLoading: inFlight === permission,
      disabled: inFlight !== undefined,
      informational: isOutOfReach(permission, status),
      onEnable: () => void request(permission)
    }
  }

  return { isRequesting: inFlight !== undefined, microphone: controlOf('microphone'), systemAudio: controlOf('screenRecording') }
}
