import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { app } from './app.ts'

const NEVER = 2

/** What the browser would offer or fetch by itself, and has a preference for but no switch. */
const PREFERENCES = {
  autofill: { profile_enabled: false, credit_card_enabled: false },
  credentials_enable_service: false,
  // The browser's dictionaries come from its maker. And it would remember the place of every window that there ever was.
  browser: { enable_spellchecking: false, app_window_placement: {} },
  spellcheck: { dictionaries: [], dictionary: '' },
  net: { network_prediction_options: NEVER },
  safebrowsing: { enabled: false },
  signin: { allowed: false, allowed_on_next_startup: false },
  alternate_error_pages: { enabled: false },
  search: { suggest_enabled: false },
  // Its own word of a download would cover the corner of the page, which says so itself.
  download_bubble: { partial_view_enabled: false }
}

/** The app's own profile, or the one for links that no other browser opens. */
type ProfileName = 'browser' | 'browser-for-links'

/** What the pages keep lies with the app's other data or, once it was moved into sight, there for every browser. */
export function profileFolder(name: ProfileName = 'browser'): string {
  return isInSight(name) ? folderInSight(name) : join(app.getPath('userData'), name)
}

export function isInSight(name: ProfileName = 'browser'): boolean {
  return existsSync(folderInSight(name))
}

/** Ubuntu's browser, for one, may write nothing that is hidden in the home folder. One step moves all, so that a crash leaves nothing behind. */
export function moveIntoSight(name: ProfileName = 'browser'): void {
  if (isInSight(name)) return
  const from = profileFolder(name)
  const to = folderInSight(name)
  for (const folder of [from, dirname(to)]) mkdirSync(folder, { recursive: true, mode: 0o700 })
  renameSync(from, to)
}

/** Lets a later start on a profile find the browser that runs there. Where the profile had to come into sight, each may have a /tmp of its own. */
export function profileEnvironment(): NodeJS.ProcessEnv {
  return isInSight() ? { ...process.env, TMPDIR: dirname(profileFolder()) } : process.env
}

function folderInSight(name: ProfileName): string {
  return join(app.getPath('home'), basename(app.getPath('userData')), name)
}

/** Makes the profile on which the app's browser is about to start, or sets its preferences again. What else it has kept stays. */
export function prepareProfile(profile: string): void {
  const file = join(profile, 'Default', 'Preferences')
  const preferences = readPreferences(file)
  for (const [name, value] of Object.entries(PREFERENCES)) {
    preferences[name] = typeof value === 'object' ? { ...(preferences[name] as object), ...value } : value
  }
  mkdirSync(join(profile, 'Default'), { recursive: true })
  writeFileSync(file, JSON.stringify(preferences))
}

function readPreferences(file: string): Record<string, unknown> {
  try {
    return { ...(JSON.parse(readFileSync(file, 'utf8')) as object) }
  } catch {
    return {}
  }
}
