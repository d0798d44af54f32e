import { statfsSync } from 'node:fs'
import { isWayland } from './capture/desktop-portal.ts'

const ENOUGH_SHARED_MEMORY = 1 << 30

/** An address that the browser refuses to ask, for those of its maker's services that have no switch to turn them off. */
const NOWHERE = 'http://localhost:1/'

const FEATURES_OFF = [
  'Translate',
  'MediaRouter',
  'AutofillServerCommunication',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  // It would keep an idle process of some 80 MB ready for pages that never come.
  'SpareRendererForSitePerProcess'
]

/** What makes of a browser the engine of an app. */
export const APP_SWITCHES = [
  // No address under a hovered link, and no command of the browser but those for editing, zoom and history.
  '--force-app-mode',
  '--disable-default-apps',
  '--disable-extensions',
  '--hide-crash-restore-bubble',
  // An older browser than the last one finds files that it can't read, and says so. What the pages keep is not among them.
  '--noerrdialogs',
  // No arrow that flies over the page when a download begins. What pages animate goes on as ever.
  '--animation-duration-scale=0',
  // The browser speaks to nobody by itself.
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-domain-reliability',
  '--disable-sync',
  '--no-pings',
  `--disable-features=${FEATURES_OFF.join(',')}`,
  `--component-updater=url-source=${NOWHERE}`,
  `--gaia-url=${NOWHERE}`,
  // What the main process tells a page arrives as a script, and the browser would keep each for a while. And it would let the page
  // grow to many times its size before it collects what closed meetings have left.
  '--js-flags=--no-compilation-cache --heap-growing-percent=50',
  // A hidden window goes on working: its page saves what is said in a meeting.
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  // The desktop asks its user what a page may see of it. The browser would ask the same before, and show a bar of its own afterwards.
  ...(isWayland() ? ['--use-fake-ui-for-media-stream'] : [])
]

/** What any start of the browser on this profile needs to show a window on this machine, without a question. */
export function startSwitches(profile: string): string[] {
  // Root cannot have the sandbox; without the second switch every window would carry a banner about that.
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []
  const onLinux = process.platform === 'linux' ? ['--ozone-platform=x11', ...sharedMemorySwitches()] : []
  return [
    `--user-data-dir=${profile}`,
    '--no-first-run',
    '--no-default-browser-check',
    // Without it, the desktop may ask for the password of its keyring. The app keeps no secrets in the browser.
    '--password-store=basic',
    ...asRoot,
    ...onLinux
  ]
}

/** The browser crashes when its shared memory is full, and a container often has next to none. */
function sharedMemorySwitches(): string[] {
  try {
    const { bavail, bsize } = statfsSync('/dev/shm')
    return bavail * bsize < ENOUGH_SHARED_MEMORY ? ['--disable-dev-shm-usage'] : []
  } catch {
    return ['--disable-dev-shm-usage']
  }
}
