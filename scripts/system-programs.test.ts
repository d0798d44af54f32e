import { describe, expect, it } from 'vitest'
import { describeMissing, installCommand, missingPrograms } from './system-programs.mjs'

const packagesMissing = (purposes: Parameters<typeof missingPrograms>[0], installed: string[]) =>
  missingPrograms(purposes, (program) => installed.includes(program)).map((program) => program.debianPackage)

describe('the system programs', () => {
  it('are asked for only where they are needed, and any browser will do', () => {
    const forTheApp = ['google-chrome', 'ffmpeg', 'parec', 'zenity', 'pocketsphinx_batch', '/usr/share/pocketsphinx/model/en-us']
    expect(packagesMissing(['app'], forTheApp)).toEqual(['xdg-utils'])
    expect(packagesMissing(['app', 'virtual display'], [...forTheApp, 'xdg-open'])).toEqual([
      'xvfb',
      'openbox',
      'fonts-noto-color-emoji',
      'pulseaudio'
    ])
  })

  it("include the sandbox of Debian's Chromium, which comes apart from it", () => {
    expect(packagesMissing(['app'], ['chromium'])).toContain('chromium-sandbox')
  })

  it('are named with their use and the command that installs them', () => {
    const missing = missingPrograms(['virtual display'], (program) => program.endsWith('.ttf'))
    expect(describeMissing(missing, installCommand(missing, { isRoot: false }))).toBe(
      [
        'These programs are missing:',
        '  xvfb        is a display without a screen',
        '  openbox     manages the windows on it',
        '  pulseaudio  is a sound card where there is none',
        'Install them with:',
        '  sudo apt-get install --yes --no-install-recommends xvfb openbox pulseaudio'
      ].join('\n')
    )
  })
})
