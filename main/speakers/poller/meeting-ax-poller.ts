/*
 * Runs one look at the meeting app per call, posts its result, and logs a line when the state
 * differs from the last one. `createPass` picks the reader once, when the poller is created, and
 * supplies it with a clock, a log and a throttled dump. A look that throws is posted as a blind
 * reading, so the next call can simply try again.
 */
import type { MeetingAxModule } from '#native/meeting-ax/meeting-ax-module.ts'
import { resolveMeetAxConfig, type MeetAxConfig } from '#shared/speakers/meet-ax-config.ts'
import type { MeetingAxWorkerMessage } from '#shared/speakers/meeting-ax-messages.ts'
import type { MeetingApp } from '#shared/speakers/speaker-identification.ts'
import { errorName } from '../../core/errors/error-name.ts'
import { createAppPass } from './app-pass.ts'
import { createMeetPass } from './meet-pass.ts'
import type { Pass, PassTools } from './pass.ts'

const DUMP_INTERVAL_MS = 1000

export interface PollerDependencies extends Pick<PassTools, 'post' | 'log'> {
  native: MeetingAxModule | undefined
  app: MeetingApp | undefined
  /** Appends a line to the developer's dump. */
  dump?: (line: string) => void
  meetConfig?: MeetAxConfig
  now?: () => number
}

/** Answers with the function that looks at the meeting app once and posts what it saw. That function never throws. */
export function createMeetingAxPoller(dependencies: PollerDependencies): () => void {
  const { app, post, log } = dependencies
  const pass = createPass(dependencies)
  let loggedState: string | undefined

  const look = (): MeetingAxWorkerMessage => {
    try {
      return pass()
    } catch (error) {
      log(`[meeting-ax] poll failed: ${errorName(error)}`)
      return { type: 'blind', reason: 'error' }
    }
  }

  return () => {
    const message = look()
    // The reason is part of the state, so going from 'blind not-running' to 'blind error' is
    // logged, while a run of rosters is logged once.
    const state = message.type === 'blind' ? `blind ${message.reason}` : message.type
    if (state !== loggedState) log(`[meeting-ax] ${app ?? 'unknown'} ${state}`)
    loggedState = state
    post(message)
  }
}

function createPass({ native, app, post, log, dump: append, meetConfig, now = Date.now }: PollerDependencies): Pass {
  if (!native || !app) return () => ({ type: 'unavailable' })
  // Lets the first record through whatever the clock says.
  let dumpedAtMs = -Infinity
  const dump: PassTools['dump'] = (at, record) => {
    if (!append || at - dumpedAtMs < DUMP_INTERVAL_MS) return
    // Noted before the write, so a dump that fails also waits out the interval instead of being
    // tried at every look.
    dumpedAtMs = at
    try {
      append(`${JSON.stringify({ at, app, ...record })}\n`)
    } catch {
      // The reading matters more than its dump.
    }
  }
  const tools = { post, log, dump, now }
  return app === 'meet' ? createMeetPass(native, meetConfig ?? resolveMeetAxConfig(null), tools) : createAppPass(native, app, tools)
}
