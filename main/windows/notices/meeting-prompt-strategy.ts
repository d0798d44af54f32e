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
  processNames: string[]
  /** How long its own prompt takes to appear; ours comes after it, and so on top. */
  delayMs: number
  /** Its prompt is reckoned with also when none of its processes runs. */
  delayWhenInstalled: boolean
  /** Its prompt appears in the corner where ours comes too. */
  competesForTopRight: boolean
}

const MEETING_PROMPT_COMPETITORS: readonly Competitor[] = [
  {
    displayName: 'Granola',
    applicationNames: ['Granola.app'],
    processNames: ['Granola'],
    delayMs: 2500,
    delayWhenInstalled: true,
    competesForTopRight: true
  },
  {
    displayName: 'Zoom',
    applicationNames: ['zoom.us.app', 'Zoom Workplace.app'],
    processNames: ['zoom.us', 'Zoom Workplace'],
    delayMs: 650,
    delayWhenInstalled: false,
    competesForTopRight: true
  },
  {
    displayName: 'Notion',
    applicationNames: ['Notion.app'],
    processNames: ['Notion'],
    delayMs: 0,
    delayWhenInstalled: false,
    competesForTopRight: false
  }
]

/** How long a meeting prompt waits, so that it doesn't vanish under that of another app. */
export function resolveMeetingPromptStrategy(): MeetingPromptStrategy {
  if (hostPlatform() !== 'darwin') return { delayMs: 0, detectedCompetitors: [] }
  const installed = MEETING_PROMPT_COMPETITORS.filter(({ applicationNames }) => applicationNames.some(isInstalled))
  const delays = installed.filter(isInTheWay).map(({ delayMs }) => delayMs)
  return {
    delayMs: configuredDelay() ?? Math.max(DEFAULT_DELAY_MS, ...delays),
    detectedCompetitors: installed.map(({ displayName }) => displayName)
  }
}

function isInTheWay({ competesForTopRight, delayWhenInstalled, processNames }: Competitor): boolean {
  return competesForTopRight && (delayWhenInstalled || processNames.some(isRunning))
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
