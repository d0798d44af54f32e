/*
 * Checks which packages are picked for a system that lacks some programs, and what the person then
 * reads. The table of cases touches neither the PATH nor apt: lookup and package source are both
 * passed in, made from plain lists. The later tests start real processes, two of them with small
 * shell scripts that take the place of sudo and apt-get.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { apt, choosePackages, describeChoice, install } from './apt.mjs'
import { isThere, missingPrograms } from './system-programs.mjs'

// Without this, the changed PATH and LANGUAGE would leak into the tests that follow.
afterEach(() => vi.unstubAllEnvs())

type Purposes = Parameters<typeof missingPrograms>[0]

/** A system that has these programs. Its apt lacks some packages, and would remove others for some. */
function choose(purposes: Purposes, { installed = [], lacks = [], removes = {} }: Partial<System> = {}) {
  // Paths are compared as text like names, so no file has to exist.
  const missing = missingPrograms(purposes, (program) => installed.includes(program))
  return choosePackages(missing, {
    available: (names) => names.filter((name) => !lacks.includes(name)),
    // The first reason found among the packages, or undefined if none of them would remove
    // anything.
    obstacle: (packages) => packages.map(({ name }) => removes[name]).find(Boolean)
  })
}

interface System {
  installed: string[]
  lacks: string[]
  removes: Record<string, string>
}

/**
 * Leaves out browsers, the sandbox and sound servers, which the cases add themselves. ffmpeg has
 * to stay first, since one case drops it with slice(1).
 */
const others = [
  ...['ffmpeg', 'parec', 'zenity', 'xdg-open', 'pocketsphinx_batch', '/usr/share/pocketsphinx/model/en-us'],
  ...['Xvfb', 'openbox', '/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf', 'dbus-daemon'],
  ...['wmctrl', 'xwininfo', 'xrandr', 'xdotool', 'bwrap', 'ps', 'mutter', 'Xwayland', '/usr/libexec/xdg-desktop-portal', 'flite', 'sox']
]
const debian = ['chromium', '/usr/lib/chromium/chrome-sandbox', ...others]

// Each row holds the title, the packages expected in order, the purposes, the system and the names
// left over. In the Ubuntu row both chromium and chromium-sandbox fall back to chromium-browser,
// which is expected just once.
it.each<[string, string[], Purposes, Partial<System>, string[]?]>([
  ['a browser with its sandbox', ['chromium', 'chromium-sandbox'], ['app'], { installed: others }],
  ['the sandbox that the browser came without', ['chromium-sandbox'], ['app'], { installed: ['chromium', ...others] }],
  ['nothing beside another browser', [], ['app'], { installed: ['google-chrome', ...others] }],
  [
    'packages by the names that Ubuntu has for them',
    ['chromium-browser', 'dbus'],
    ['app', 'virtual display'],
    {
      installed: ['pulseaudio', ...others.filter((name) => name !== 'dbus-daemon')],
      lacks: ['chromium', 'chromium-sandbox', 'dbus-daemon']
    }
  ],
  ['nothing beside a browser that is a snap', [], ['app'], { installed: ['chromium', '/snap/bin/chromium', ...others] }],
  ['what there is', ['chromium', 'chromium-sandbox'], ['app'], { installed: others.slice(1), lacks: ['ffmpeg'] }, ['ffmpeg']],
  ['a sound server where there is none', ['pulseaudio'], ['virtual display'], { installed: debian }],
  ['both for the tests', ['pulseaudio', 'pipewire-pulse', 'wireplumber'], ['virtual display', 'tests'], { installed: debian }],
  ['none in the place of PipeWire', [], ['virtual display', 'tests'], { installed: [...debian, 'pipewire-pulse', 'wireplumber'] }],
  ['none in the place of PulseAudio', [], ['virtual display', 'tests'], { installed: [...debian, 'pulseaudio'] }],
  [
    'only what takes nothing away',
    ['xvfb', 'openbox'],
    ['virtual display'],
    { installed: debian.filter((name) => !['Xvfb', 'openbox'].includes(name)), removes: { pulseaudio: 'would remove your-sound' } },
    ['pulseaudio']
  ]
])('installs %s', (_what, packages, purposes, system, left = []) => {
  const choice = choose(purposes, system)
  expect([choice.packages, [...choice.unknown, ...choice.unfit]].map((list) => list.map(({ name }) => name))).toEqual([packages, left])
})

it('names what is left to the person, and why', () => {
  // The debian list has no sound server, so pulseaudio is the one program missing for this
  // purpose.
  const choice = choose(['virtual display'], { installed: debian, removes: { pulseaudio: 'would remove your-sound' } })
  expect(describeChoice(choice, '')).toContain('  pulseaudio  is a sound card where there is none, but would remove your-sound\n')
})

it.runIf(isThere('apt-cache'))('finds packages whatever language the user reads', () => {
  vi.stubEnv('LANGUAGE', 'de')
  expect(apt.available(['bash', 'no-such-package'])).toEqual(['bash'])
})

it('waits while the system installs something else', () => {
  const folder = mkdtempSync(join(tmpdir(), 'busy-apt-'))
  // The first call creates the folder and reports a lock. In the second mkdir fails, so the script
  // prints its arguments: the test passes only if install tries again.
  writePrograms(folder, { sudo: '"$@"', 'apt-get': `mkdir ${folder}/asked && echo 'E: Could not get lock' || echo "Did $*"` })
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
  expect(install([{ name: 'sox', use: '' }])).toMatch(/^Did install .*--no-remove.* sox$/m)
})

it.runIf(process.getuid?.() !== 0 && isThere('script')).each([
  ['installs what is missing after the right password', 'right', /\nInstalling .*ffmpeg.* …\n/],
  ['names the command after a wrong one', 'wrong', /\nInstall them with:\n {2}sudo apt-get install .*ffmpeg/],
  ['asks for none where there is no sudo', '', /\nInstall them with:\n {2}su -c 'apt-get install .*ffmpeg.*'/]
])('%s', (_what, password, end) => {
  const folder = mkdtempSync(join(tmpdir(), 'password-'))
  // This sudo refuses -n, as if a password were needed, and --validate accepts just the word
  // "right". An empty password spreads nothing, so no sudo exists. The empty apt-get succeeds
  // without installing, so ffmpeg stays missing.
  writePrograms(folder, {
    id: 'echo ada sudo',
    ...(password && { sudo: 'case $1 in -n) exit 1;; --validate) read word; [ $word = right ];; *) "$@";; esac' }),
    'apt-cache': 'shift; for name; do printf "$name:\\n  Installed: (none)\\n  Candidate: 1\\n"; done',
    'apt-get': ''
  })
  const start = `import('${import.meta.dirname}/system-programs.mjs').then((it) => console.log(it.installSystemPrograms(['app'])))`
  // script provides the terminal on which the password is asked. PATH holds the folder alone,
  // which hides the machine's real programs; so node needs its full path and the scripts use only
  // what the shell has built in.
  const terminal = ['--quiet', '--return', '--command', `PATH=${folder} '${process.execPath}' --eval "${start}"`, '/dev/null']
  const text = execFileSync('script', terminal, { input: `${password}\n`, encoding: 'utf8' }).replaceAll('\r', '')
  // The question has to appear for a wrong password too, but not where sudo is absent.
  const question = /ffmpeg +captures windows[^]*\nYour password lets apt-get install them\. Ctrl\+D leaves them out\.\n/
  expect(question.test(text)).toBe(password !== '')
  expect(text).toMatch(end)
})

/** @param scripts what each of the programs does, by name */
function writePrograms(folder: string, scripts: Record<string, string>) {
  // The mode matters, since isThere counts a name on the PATH only if it is executable.
  for (const [name, script] of Object.entries(scripts)) writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
}
