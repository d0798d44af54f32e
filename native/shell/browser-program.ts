import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
  'chrome',
  'msedge'
]

/**
 * The programs behind the commands of the same names. Those are scripts that take a tenth of the app's start for
 * themselves and load the extensions of the user's own browser.
 */
const LINUX_PROGRAMS = ['/usr/lib/chromium/chromium', '/opt/google/chrome/chrome', '/opt/microsoft/msedge/msedge']

const MAC_PROGRAMS = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  '/Applications/Chromium.app/Contents/MacOS/Chromium'
]

const WINDOWS_PROGRAMS = ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe']

export class BrowserMissingError extends Error {
  constructor() {
    super('No Chromium, Chrome or Edge was found. Install one of them, or name its program in KIROA_BROWSER.')
  }
}

/** The browser whose engine shows the app's windows: the one named in `KIROA_BROWSER`, else the first that is installed. */
export function findBrowserProgram(environment: NodeJS.ProcessEnv = process.env): string {
  const named = environment.KIROA_BROWSER
  if (named) {
    if (isProgram(named)) return named
    throw new Error(`KIROA_BROWSER names ${named}, which is no program that can be started.`)
  }
  const found = candidates(environment).find(isProgram)
  if (!found) throw new BrowserMissingError()
  return found
}

function candidates(environment: NodeJS.ProcessEnv): string[] {
  const folders = (environment.PATH ?? '').split(delimiter).filter(Boolean)
  const onPath = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)))
  if (process.platform === 'darwin') return [...MAC_PROGRAMS, ...onPath]
  if (process.platform !== 'win32') return [...LINUX_PROGRAMS, ...onPath]
  const installFolders = [environment.PROGRAMFILES, environment['PROGRAMFILES(X86)'], environment.LOCALAPPDATA].filter(
    (folder) => folder !== undefined
  )
  return WINDOWS_PROGRAMS.flatMap((program) => installFolders.map((folder) => join(folder, program)))
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
