import { queryCapability, type CaptureCapability } from './consent-store.ts'
import { micAppsFromAudioEngine } from './microphone-apps.ts'
import { matchCaptureApp } from '../apps/windows-meeting-apps.ts'

/** A meeting app or browser that captures sound or pictures now. */
export interface CapturingApp {
  provider: string
  bundleId: string
  /** The name of its program, or the family name of a packaged app. */
  identity: string
  /** What it was first found to use. */
  capability: CaptureCapability
}

export interface CaptureDetection {
  apps: CapturingApp[]
  /** How many programs capture anything, known ones or not. */
  activeCaptureCount: number
}

/** Finds out on Windows, and on Linux in the same way, which apps capture now. Fails when nobody knows who holds the microphone. */
export async function detectActiveCapture(askAudioEngine = micAppsFromAudioEngine): Promise<CaptureDetection> {
  const microphone = (await askAudioEngine()) ?? (await queryCapability('microphone'))
  if (!microphone) throw new Error('Neither the audio engine nor the registry tells who holds the microphone')
  const webcam = (await queryCapability('webcam')) ?? []

  const apps = new Map<string, CapturingApp>()
  const note = (capability: CaptureCapability, identity: string): void => {
    const app = matchCaptureApp(identity)
    if (app && !apps.has(app.bundleId)) apps.set(app.bundleId, { ...app, identity, capability })
  }
  for (const identity of microphone) note('microphone', identity)
  for (const identity of webcam) note('webcam', identity)
  return { apps: [...apps.values()], activeCaptureCount: new Set([...microphone, ...webcam]).size }
}
