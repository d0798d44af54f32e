import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/**
 * @typedef {'app' | 'virtual display' | 'tests' | 'speech benchmark'} Purpose what a program is needed for
 *
 * @typedef {object} SystemProgram
 * @property {Purpose} neededBy
 * @property {string} use what it does here, for the person who is asked to install it
 * @property {string} debianPackage
 * @property {string[]} anyOf names or paths, one of which has to be there
 */

const otherBrowsers = [
  ...(process.env.KIROA_BROWSER ? [process.env.KIROA_BROWSER] : []),
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable'
]

/** @type {SystemProgram[]} */
const programs = [
  { neededBy: 'app', use: 'shows the windows', debianPackage: 'chromium', anyOf: ['chromium', ...otherBrowsers] },
  {
    neededBy: 'app',
    use: 'lets it start where users have no namespaces of their own',
    debianPackage: 'chromium-sandbox',
    anyOf: ['/usr/lib/chromium/chrome-sandbox', '/snap/bin/chromium', ...otherBrowsers]
  },
  { neededBy: 'app', use: 'captures windows and writes the videos', debianPackage: 'ffmpeg', anyOf: ['ffmpeg'] },
  { neededBy: 'app', use: "records the microphone and the computer's own sound", debianPackage: 'pulseaudio-utils', anyOf: ['parec'] },
  { neededBy: 'app', use: 'lets the user choose a folder, and says why no window opens', debianPackage: 'zenity', anyOf: ['zenity'] },
  { neededBy: 'app', use: 'opens links', debianPackage: 'xdg-utils', anyOf: ['xdg-open'] },
  { neededBy: 'app', use: 'writes down speech for the development backend', debianPackage: 'pocketsphinx', anyOf: ['pocketsphinx_batch'] },
  {
    neededBy: 'app',
    use: 'teaches it English',
    debianPackage: 'pocketsphinx-en-us',
    anyOf: ['/usr/share/pocketsphinx/model/en-us']
  },
  { neededBy: 'virtual display', use: 'is a display without a screen', debianPackage: 'xvfb', anyOf: ['Xvfb'] },
  { neededBy: 'virtual display', use: 'manages the windows on it', debianPackage: 'openbox', anyOf: ['openbox'] },
  {
    neededBy: 'virtual display',
    use: 'draws emoji where no desktop has brought them',
    debianPackage: 'fonts-noto-color-emoji',
    anyOf: ['truetype/noto', 'noto', 'google-noto-color-emoji-fonts'].map((folder) => `/usr/share/fonts/${folder}/NotoColorEmoji.ttf`)
  },
  { neededBy: 'tests', use: 'finds and closes windows', debianPackage: 'wmctrl', anyOf: ['wmctrl'] },
  { neededBy: 'tests', use: 'says where a window is', debianPackage: 'x11-utils', anyOf: ['xwininfo'] },
  { neededBy: 'tests', use: 'adds and removes monitors', debianPackage: 'x11-xserver-utils', anyOf: ['xrandr'] },
  { neededBy: 'tests', use: 'is the bus on which a tray icon is offered', debianPackage: 'dbus-daemon', anyOf: ['dbus-daemon'] },
  { neededBy: 'tests', use: 'presses keys', debianPackage: 'xdotool', anyOf: ['xdotool'] },
  { neededBy: 'tests', use: 'confines a browser', debianPackage: 'bubblewrap', anyOf: ['bwrap'] },
  { neededBy: 'tests', use: 'lists processes', debianPackage: 'procps', anyOf: ['ps'] },
  { neededBy: 'virtual display', use: 'is a sound card where there is none', debianPackage: 'pulseaudio', anyOf: ['pulseaudio'] },
  { neededBy: 'tests', use: 'is the other sound server of Linux', debianPackage: 'pipewire', anyOf: ['pipewire'] },
  { neededBy: 'tests', use: 'lets it play and record as PulseAudio does', debianPackage: 'pipewire-pulse', anyOf: ['pipewire-pulse'] },
  { neededBy: 'tests', use: 'connects its programs and devices', debianPackage: 'wireplumber', anyOf: ['wireplumber'] },
  { neededBy: 'tests', use: 'speaks in a played call', debianPackage: 'flite', anyOf: ['flite'] },
  { neededBy: 'tests', use: 'makes tones', debianPackage: 'sox', anyOf: ['sox'] },
  ...Object.entries({
    'pocketsphinx-testdata': '/usr/share/pocketsphinx/test/data/librivox',
    'asterisk-core-sounds-en': '/usr/share/doc/asterisk-core-sounds-en/core-sounds-en.txt.gz',
    'asterisk-core-sounds-en-g722': '/usr/share/asterisk/sounds/en_US_f_Allison/added.g722'
  }).map(([debianPackage, path]) => ({
    neededBy: /** @type {const} */ ('speech benchmark'),
    use: 'holds human speech, or its text',
    debianPackage,
    anyOf: [path]
  }))
]

/**
 * Installs the missing system programs where that needs no question, and names the ones that are still missing after it.
 * Only Linux is looked after: elsewhere programs don't stand on the PATH, and the app itself says what it misses.
 * @param {Purpose[]} purposes
 * @returns {string | undefined} what to tell the person, or nothing if all is there
 */
export function installSystemPrograms(purposes) {
  if (process.platform !== 'linux') return
  let missing = missingPrograms(purposes, isThere)
  if (missing.length === 0) return

  const isDebianLike = isThere('apt-get')
  const isRoot = process.getuid?.() === 0
  if (isDebianLike && (isRoot || spawnSync('sudo', ['-n', 'true'], { stdio: 'ignore' }).status === 0)) {
    console.log(`Installing ${missing.map((program) => program.debianPackage).join(', ')} …`)
    // An update that fails is no reason to stop: the package lists may be fresh enough.
    runQuietly(aptGet('update', { isRoot }))
    const failure = runQuietly(installCommand(missing, { isRoot }))
    if (failure) console.error(failure)
    missing = missingPrograms(purposes, isThere)
    if (missing.length === 0) return
  }
  return describeMissing(missing, isDebianLike ? installCommand(missing, { isRoot }) : undefined)
}

/**
 * @param {Purpose[]} purposes
 * @param {(program: string) => boolean} isThere
 */
export function missingPrograms(purposes, isThere) {
  return programs.filter(({ neededBy, anyOf }) => purposes.includes(neededBy) && !anyOf.some(isThere))
}

/**
 * @param {SystemProgram[]} missing
 * @param {{ isRoot: boolean }} user
 */
export function installCommand(missing, user) {
  return aptGet(`install --yes --no-install-recommends ${missing.map((program) => program.debianPackage).join(' ')}`, user)
}

/**
 * @param {SystemProgram[]} missing
 * @param {string | undefined} command installs them, where this system's package manager is known
 */
export function describeMissing(missing, command) {
  const width = Math.max(...missing.map((program) => program.debianPackage.length))
  const list = missing.map((program) => `  ${program.debianPackage.padEnd(width)}  ${program.use}`)
  const advice = command
    ? `Install them with:\n  ${command}`
    : "Install them with your system's package manager; these are their names in Debian."
  return ['These programs are missing:', ...list, advice].join('\n')
}

/**
 * @param {string} task
 * @param {{ isRoot: boolean }} user
 */
function aptGet(task, { isRoot }) {
  return `${isRoot ? '' : 'sudo '}apt-get ${task}`
}

/**
 * Runs a command without a word, and answers with all it said if it fails.
 * @param {string} command
 */
function runQuietly(command) {
  const { status, stdout, stderr } = spawnSync(command, {
    shell: true,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'pipe'],
    maxBuffer: Infinity,
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  })
  return status === 0 ? undefined : `${stdout}${stderr}`
}

/** @param {string} program a name to be found on the PATH, or a whole path */
export function isThere(program) {
  if (program.startsWith('/')) return existsSync(program)
  return (process.env.PATH ?? '').split(delimiter).some((folder) => isExecutable(join(folder, program)))
}

/** @param {string} path */
function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
