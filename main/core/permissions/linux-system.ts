import { readSoundSystem } from '#native/audio/sound-system.ts'
import { isAudioHelperInstalled, testLoopbackCapture } from '../sound/audio-helper.ts'
import type { WindowsSystem } from './windows-permissions.ts'

/** Linux in the place of Windows: what is there may be used, and nobody has to be asked. */
export const linuxSystem: WindowsSystem = {
  loopbackNeedsConsent: false,
  microphoneAccess: async () => ((await readSoundSystem())?.hasMicrophone ? 'granted' : 'unavailable'),
  hasLoopback: async () => isAudioHelperInstalled() && (await readSoundSystem())?.hasOutput === true,
  testLoopback: testLoopbackCapture,
  // The privacy pages are Windows' own; a browser would open in their place.
  openSettings: () => Promise.resolve()
}
