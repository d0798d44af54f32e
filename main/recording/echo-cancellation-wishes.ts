/*
 * Holds three on/off wishes in one module variable that starts with all of them off. The getter
 * hands out the current object itself, and a change puts a new one in its place.
 */
import type { EchoCancellationWishes } from '../transcription/hearing.ts'
import { log } from './recording-log.ts'

const LABELS: Record<keyof EchoCancellationWishes, string> = {
  echoCancellation: 'Echo cancellation flag',
  echoCancellationSameDeviceBypass: 'Echo cancellation same-device bypass',
  echoCancellationStockConfig: 'Echo cancellation stock settings'
}
const DEFAULTS: EchoCancellationWishes = {
  echoCancellation: false,
  echoCancellationSameDeviceBypass: false,
  echoCancellationStockConfig: false
}

let wishes = DEFAULTS

/** What the page wishes for the next recording. */
export function getEchoCancellationWishes(): EchoCancellationWishes {
  return wishes
}

export function setEchoCancellationWish(wish: keyof EchoCancellationWishes, isOn: boolean): void {
  if (wishes[wish] === isOn) return
  // A copy, since `wishes` may be DEFAULTS itself: writing into that would make the reset restore
  // the changed value.
  wishes = { ...wishes, [wish]: isOn }
  log.info(`${LABELS[wish]} set to: %s (applies from the next recording)`, isOn)
}

/** The next user has wishes of their own. */
export function resetEchoCancellationForSession(): void {
  // With every wish off there is nothing to restore, and no line is logged.
  if (!Object.values(wishes).includes(true)) return
  log.info('Restoring default echo cancellation flags for a new session')
  wishes = DEFAULTS
}
