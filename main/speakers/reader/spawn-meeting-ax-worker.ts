/*
 * Starts the worker that reads a meeting app's window, as a utility process. The program's path
 * and the app go in as arguments, and Meet's settings go in through the environment.
 */
import { join } from 'node:path'
import { bundledProgramsFolder } from '#native/audio/bundled-programs.ts'
import { app } from '#native/shell/app.ts'
import { forkUtilityProcess, type UtilityProcess } from '#native/utility-process/utility-process.ts'
import type { MeetAxPayload } from '#shared/speakers/meet-ax-config.ts'
import type { MeetingApp } from '#shared/speakers/speaker-identification.ts'
import { IS_SOURCE_MODE } from '../../core/identity/app-identity.ts'

export function spawnMeetingAxWorker(meetingApp: MeetingApp, meetAxPayload: MeetAxPayload | null): UtilityProcess {
  const workerPath = join(app.getPath('resources'), 'main', 'workers', 'meeting-ax-worker.js')
  // A dump holds all that a meeting's window shows, so a build for users never writes one.
  const dumpPath = IS_SOURCE_MODE ? process.env.KIROA_SPEAKER_ID_AX_DUMP : undefined
  // The dump path comes last and is left out when unset or empty, so the first two arguments keep
  // their places. For Meet, a null payload is passed on as the text "null".
  return forkUtilityProcess(workerPath, [join(bundledProgramsFolder(), 'meeting-ax'), meetingApp, ...(dumpPath ? [dumpPath] : [])], {
    serviceName: 'kiroa-meeting-ax',
    env: meetingApp === 'meet' ? { KIROA_MEET_AX_CONFIG: JSON.stringify(meetAxPayload) } : {}
  })
}
