import type { AudioModule } from './audio-module.ts'
export function loadNativeAudioModule(): AudioModule {
  throw new Error('not yet')
}
