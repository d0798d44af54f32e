import { beforeAll, vi } from 'vitest'
import type { SoundServerKind } from '../../../scripts/virtual-sound.mjs'
import { VirtualSound } from './virtual-sound.ts'

/** Gives the tests of this file, or of this `describe`, a sound server of their own. What they test uses it, too. */
export function provideSound(adopt?: (sound: VirtualSound) => void, server?: SoundServerKind): void {
  // Real sound takes its time, and a busy machine takes more.
  vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 })
  beforeAll(async () => {
    const sound = await VirtualSound.start(server)
    Object.assign(process.env, sound.environment)
    adopt?.(sound)
    return sound.stop
  })
}
