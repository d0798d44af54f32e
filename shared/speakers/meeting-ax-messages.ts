import type { MeetAxConfig } from './meet-ax-config.ts'
import type { MeetingAxRoster } from './meeting-ax-roster.ts'

export const MEETING_AX_BLIND_REASONS = [
  'not-running',
  'not-trusted',
  'no-meeting-window',
  'error',
  'no-meet-window',
  'no-meet-root',
  'window-not-visible'
] as const

/** The attributes by which a browser is asked to show its pages to assistive programs. */
export type AxArmAttribute = 'AXEnhancedUserInterface' | 'AXManualAccessibility'

export interface ArmedHost {
  bundleId: string
  attribute: AxArmAttribute
}

export type MeetPage = 'call' | 'picture-in-picture'

export interface MeetPassDetails {
  host: string | null
  selectors: MeetAxConfig['source']
  /** How many windows the native module could not identify. */
  windowIdUnavailable: number
  page: MeetPage | null
}

/** What the accessibility worker tells the main process. */
export type MeetingAxWorkerMessage =
  | { type: 'unavailable' }
  | ({ type: 'armed' } & ArmedHost)
  | { type: 'blind'; reason: string; meet?: MeetPassDetails }
  | { type: 'roster'; roster: MeetingAxRoster; meet?: MeetPassDetails }

/** All that the main process ever tells the worker. */
export interface MeetingAxStopMessage {
  type: 'stop'
  restore: ArmedHost[]
}

export function armedHostKey({ bundleId, attribute }: ArmedHost): string {
  return `${bundleId} ${attribute}`
}

/** Looks no deeper than the kind of message: whoever reads the rest has to expect anything. */
export function isMeetingAxWorkerMessage(value: unknown): value is MeetingAxWorkerMessage {
  const { type, roster } = Object(value) as Record<string, unknown>
  if (type === 'armed') return isArmedHost(value)
  if (type === 'roster') return typeof roster === 'object' && roster !== null
  return type === 'unavailable' || type === 'blind'
}

export function isMeetingAxStopMessage(value: unknown): value is MeetingAxStopMessage {
  const { type, restore } = Object(value) as Record<string, unknown>
  return type === 'stop' && Array.isArray(restore) && restore.every(isArmedHost)
}

function isArmedHost(value: unknown): boolean {
  const { bundleId, attribute } = Object(value) as Record<string, unknown>
  return typeof bundleId === 'string' && isAxArmAttribute(attribute)
}

function isAxArmAttribute(value: unknown): value is AxArmAttribute {
  return value === 'AXEnhancedUserInterface' || value === 'AXManualAccessibility'
}
