import { accessSync, constants, existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { apt, askToInstall, choosePackages, describeChoice, install, installCommand, mayInstall, updateLists } from './apt.mjs'

/**
 * @typedef {'app' | 'virtual display' | 'tests' | 'speech benchmark'} Purpose what a program is needed for
 *
 * @typedef {object} SystemProgram
 * @property {Purpose} neededBy
 * @property {string} use what it does here, for the person who is asked to install it
 * @property {string} debianPackage
 * @property {string} [ubuntuPackage] what brings it where there is no such package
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
  {
    neededBy: 'app',
    use: 'shows the windows, as Chrome and Edge can',
    debianPackage: 'chromium',
    ubuntuPackage: 'chromium-browser',
    anyOf: ['chromium', ...otherBrowsers]
  },
  {
    neededBy: 'app',
    use: 'lets it start where users have no namespaces of their own',
    debianPackage: 'chromium-sandbox',
    ubuntuPackage: 'chromium-browser',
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
  {
    neededBy: 'virtual display',
    use: 'is the bus on which sound servers and tray icons are found',
    debianPackage: 'dbus-daemon',
    ubuntuPackage: 'dbus',
    anyOf: ['dbus-daemon']
  },
  // Whoever has a sound server keeps it, since another one would take its place. Only where there is none, the tests bring both.
  {
    neededBy: 'virtual display',
    use: 'is a sound card where there is none',
    debianPackage: 'pulseaudio',
    anyOf: ['pulseaudio', 'pipewire-pulse']
  },
  {
    neededBy: 'tests',
    use: 'is the other sound server of Linux',
    debianPackage: 'pipewire-pulse',
    anyOf: ['pulseaudio', 'pipewire-pulse']
  },
  { neededBy: 'tests', use: 'connects its programs and devices', debianPackage: 'wireplumber', anyOf: ['pulseaudio', 'wireplumber'] },
  { neededBy: 'tests', use: 'finds and closes windows', debianPackage: 'wmctrl', anyOf: ['wmctrl'] },
  { neededBy: 'tests', use: 'says where a window is', debianPackage: 'x11-utils', anyOf: ['xwininfo'] },
  { neededBy: 'tests', use: 'adds and removes monitors', debianPackage: 'x11-xserver-utils', anyOf: ['xrandr'] },
  { neededBy: 'tests', use: 'presses keys', debianPackage: 'xdotool', anyOf: ['xdotool'] },
  { neededBy: 'tests', use: 'confines a browser', debianPackage: 'bubblewrap', anyOf: ['bwrap'] },
  { neededBy: 'tests', use: 'lists processes', debianPackage: 'procps', anyOf: ['ps'] },
  { neededBy: 'tests', use: 'is a Wayland desktop without a screen', debianPackage: 'mutter', anyOf: ['mutter'] },
  { neededBy: 'tests', use: 'shows programs for X11 there', debianPackage: 'xwayland', anyOf: ['Xwayland'] },
  { neededBy: 'tests', use: 'lets programs film it', debianPackage: 'xdg-desktop-portal', anyOf: ['/usr/libexec/xdg-desktop-portal'] },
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
 * Installs the missing system programs where the person may do that and it takes nothing away, and names the ones that are still missing after
 * it. Only Linux is looked after: elsewhere programs don't stand on the PATH, and the app itself says what it misses.
 * @param {Purpose[]} purposes
 * @returns {string | undefined} what to tell the person, or nothing if all is there
 */
export function installSystemPrograms(purposes) {
  if (process.platform !== 'linux') return
  let missing = missingPrograms(purposes, isThere)
  if (missing.length === 0) return
  if (!isThere('apt-get')) {
    const packages = missing.map(({ debianPackage: name, use }) => ({ name, use }))
    return describeChoice({ packages }, "Install them with your system's package manager; these are their names in Debian.")
  }

  const isAllowed = mayInstall() || askToInstall(() => choosePackages(missing, apt).packages)
  if (isAllowed) {
    console.log('Looking for the system programs that are missing …')
    updateLists()
  }
  let choice = choosePackages(missing, apt)
  let advice = `Install them with:\n  ${installCommand(choice.packages)}`
  if (isAllowed && choice.packages.length > 0) {
    console.log(`Installing ${choice.packages.map(({ name }) => name).join(', ')} …`)
    advice = `apt-get could not install them:\n${install(choice.packages)}`
    missing = missingPrograms(purposes, isThere)
    if (missing.length === 0) return
    choice = choosePackages(missing, apt)
  }
  return describeChoice(choice, advice)
}

/**
 * @param {Purpose[]} purposes
 * @param {(program: string) => boolean} isThere
 */
export function missingPrograms(purposes, isThere) {
  return programs.filter(({ neededBy, anyOf }) => purposes.includes(neededBy) && !anyOf.some(isThere))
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
