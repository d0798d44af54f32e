import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { AudioModule } from './audio-module.ts'
import { bundledProgramsFolder } from './bundled-programs.ts'
import { StandInAudioModule } from './stand-in/stand-in-audio-module.ts'

/** Loads the native audio module of macOS, or what plays it elsewhere. Fails when it is not there. */
export function loadAudioModule(): AudioModule {
  if (process.platform !== 'darwin') return new StandInAudioModule()
  return createRequire(import.meta.url)(join(bundledProgramsFolder(), 'audio-tap')) as AudioModule
}
