import { createRequire } from 'node:module'
import type { MeetingAxModule } from './meeting-ax-module.ts'
import { StandInMeetingAx } from './stand-in-meeting-ax.ts'

/** Loads the accessibility module of macOS, or what plays it elsewhere. Fails when it is not there. */
export function loadMeetingAx(modulePath: string): MeetingAxModule {
  if (process.platform !== 'darwin') return new StandInMeetingAx(process.env.KIROA_AX_TREES)
  return createRequire(import.meta.url)(modulePath) as MeetingAxModule
}
