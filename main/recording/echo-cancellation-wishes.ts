import { logger } from '../core/log/logger.ts'
import { settings } from '../core/storage.ts'
import type { EchoCancellationWishes } from '../transcription/gateway-recording.ts'

const log = logger.child({ service: 'Recording' })

const KEY = 'recording.echoCancellation'
const LABELS: Record<keyof EchoCancellationWishes, string> = {
  echoCancellation: 'Echo cancellation flag',
  echoCancellationSameDeviceBypass: 'Echo cancellation same-device bypass',
  echoCancellationStockConfig: 'Echo cancellation stock settings'
}

/**
 * What the page wishes for the next recording. It tells that some seconds after the start of the app, when the user may be recording
 * already: until then its wishes of last time hold.
 */
export function getEchoCancellationWishes(): EchoCancellationWishes {
  const stored = Object(settings().get(KEY)) as Partial<Record<keyof EchoCancellationWishes, unknown>>
  return {
    echoCancellation: stored.echoCancellation === true,
    echoCancellationSameDeviceBypass: stored.echoCancellationSameDeviceBypass === true,
    echoCancellationStockConfig: stored.echoCancellationStockConfig === true
  }
}

export function setEchoCancellationWish(wish: keyof EchoCancellationWishes, isOn: boolean): void {
  const wishes = getEchoCancellationWishes()
  if (wishes[wish] === isOn) return
  settings().set(KEY, { ...wishes, [wish]: isOn })
  log.info(`${LABELS[wish]} set to: %s (applies from the next recording)`, isOn)
}

/** The next user has wishes of their own. */
export function resetEchoCancellationForSession(): void {
  if (!Object.values(getEchoCancellationWishes()).includes(true)) return
  log.info('Restoring default echo cancellation flags for a new session')
  settings().delete(KEY)
}
