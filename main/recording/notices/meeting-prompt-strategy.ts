import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { hostPlatform } from '#native/host/host-platform.ts'
import { homeApplicationsFolder, SYSTEM_APPLICATIONS_DIR } from '../../core/install-location/applications-folder.ts'

const DEFAULT_DELAY_MS = 100
const MAX_CONFIGURED_DELAY_MS = 5000
const PROCESS_CHECK_LIMIT_MS = 250

export interface MeetingPromptStrategy {
  delayMs: number
  /** The names of the other apps on this Mac that offer to take notes. */
  detectedCompetitors: string[]
}

interface Competitor {
  displayName: string
  applicationNames: string[]
  /** How long its own prompt takes to appear in the corner where ours comes too; ours comes after it, and so on top. */
  delayMs: number
  /** The processes of which one has to run for that; without any the app is always reckoned with. */
  processNames?: string[]
}

const MEETING_PROMPT_COMPETITORS: readonly Competitor[] = [
  { displayName: 'Granola', applicationNames: ['Granola.app'], delayMs: 2500 },
  {
    displayName: 'Zoom',
    applicationNames: ['zoom.us.app', 'Zoom Workplace.app'],
    delayMs: 650,
    processNames: ['zoom.us', 'Zoom Workplace']
  },
  // Its prompt appears elsewhere.
  { displayName: 'Notion', applicationNames: ['Notion.app'], delayMs: 0 }
]

/** How long a meeting prompt waits, so that it doesn't vanish under that of another app. */
export function resolveMeetingPromptStrategy(): MeetingPromptStrategy {
  if (hostPlatform() !== 'darwin') return { delayMs: 0, detectedCompetitors: [] }
  const installed = MEETING_PROMPT_COMPETITORS.filter(({ applicationNames }) => applicationNames.some(isInstalled))
  const delays = installed.filter(({ processNames }) => !processNames || processNames.some(isRunning)).map(({ delayMs }) => delayMs)
  return {
    delayMs: configuredDelay() ?? Math.max(DEFAULT_DELAY_MS, ...delays),
    detectedCompetitors: installed.map(({ displayName }) => displayName)
  }
}

function configuredDelay(): number | undefined {
  const text = process.env.KIROA_MEETING_PROMPT_DELAY_MS
  const delay = Math.round(Number(text))
  return text && Number.isFinite(delay) ? Math.min(Math.max(delay, 0), MAX_CONFIGURED_DELAY_MS) : undefined
}

function isInstalled(applicationName: string): boolean {
  return [SYSTEM_APPLICATIONS_DIR, homeApplicationsFolder()].some((folder) => existsSync(join(folder, applicationName)))
}

function isRunning(processName: string): boolean {
  return spawnSync('/usr/bin/pgrep', ['-x', processName], { stdio: 'ignore', timeout: PROCESS_CHECK_LIMIT_MS }).status === 0
}
