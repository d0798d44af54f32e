/*
 * Checks how the answers of the audio engine and of the registry become one list of capturing apps
 * and one count. onWindows puts a fake reg command first on the PATH, which prints text the test
 * has written. The audio engine is a function handed to detectActiveCapture: undefined means no
 * answer, an empty list that nobody records.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { detectActiveCapture } from './windows-capture.ts'

/** Lets this machine pass for one with Windows, whose registry has these entries for each capability; the others have no key. */
function onWindows(registry: { microphone?: string; webcam?: string }): void {
  const folder = mkdtempSync(join(tmpdir(), 'registry-'))
  for (const [capability, entries] of Object.entries(registry)) writeFileSync(join(folder, capability), entries)
  // The script cuts its second argument, the key, after the last backslash, so a key that ends in
  // microphone prints the file of that name. Without such a file cat fails.
  writeFileSync(join(folder, 'reg'), `#!/bin/sh\nexec cat "${folder}/\${2##*\\\\}"\n`, { mode: 0o755 })
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  onTestFinished(() => {
    vi.unstubAllEnvs()
    vi.restoreAllMocks()
  })
}

const STORE = 'HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\CapabilityAccessManager\\ConsentStore'
/**
 * A stop time of zero marks a use that goes on.
 */
const inUse = '    LastUsedTimeStart    REG_QWORD    0x1db1\r\n    LastUsedTimeStop    REG_QWORD    0x0\r\n'
const ended = '    LastUsedTimeStop    REG_QWORD    0x1db2\r\n'

it('reads the registry where the audio engine gives no answer', async () => {
  onWindows({
    microphone: [
      `\r\n${STORE}\\microphone\r\n    Value    REG_SZ    Allow\r\n`,
      `${STORE}\\microphone\\MSTeams_8wekyb3d8bbwe\r\n${inUse}`,
      `${STORE}\\microphone\\NonPackaged\\C:#Program Files#Zoom#Zoom.exe\r\n${inUse}`,
      `${STORE}\\microphone\\NonPackaged\\C:#Slack#slack.exe\r\n${ended}`,
      `${STORE}\\microphone\\NonPackaged\\C:#Dictation#dictate.exe\r\n${inUse}`
    ].join('\r\n'),
    webcam: `${STORE}\\webcam\\NonPackaged\\C:#Zoom#Zoom.exe\r\n${inUse}\r\n${STORE}\\webcam\\NonPackaged\\C:#Chime#Chime.exe\r\n${inUse}`
  })
  // The four are Teams, Zoom, dictate.exe and Chime. Zoom holds both devices under different
  // paths, but its identity is the same and was noted for the microphone first. dictate.exe
  // matches no known app and is only counted.
  expect(await detectActiveCapture(() => Promise.resolve(undefined))).toEqual({
    apps: [
      { provider: 'msteams', bundleId: 'com.microsoft.teams2', identity: 'MSTeams_8wekyb3d8bbwe', capability: 'microphone' },
      { provider: 'zoom', bundleId: 'us.zoom.xos', identity: 'zoom.exe', capability: 'microphone' },
      { provider: 'chime', bundleId: 'chime', identity: 'chime.exe', capability: 'webcam' }
    ],
    activeCaptureCount: 4
  })
})

it('believes the audio engine that nobody holds the microphone, and still looks at the camera', async () => {
  onWindows({
    microphone: `${STORE}\\microphone\\NonPackaged\\C:#Zoom.exe\r\n${inUse}`,
    webcam: `${STORE}\\webcam\\C:#msedge.exe\r\n${inUse}`
  })
  // An empty list is not undefined, so the registry's Zoom entry is not asked for.
  const { apps } = await detectActiveCapture(() => Promise.resolve([]))
  expect(apps).toEqual([{ provider: 'browser', bundleId: 'com.microsoft.edgemac', identity: 'msedge.exe', capability: 'webcam' }])
})

it('fails when nobody knows who holds the microphone, though not for the camera alone', async () => {
  onWindows({})
  // A missing webcam key counts as an empty list.
  expect(await detectActiveCapture(() => Promise.resolve(['firefox.exe']))).toMatchObject({ activeCaptureCount: 1 })
  await expect(detectActiveCapture(() => Promise.resolve(undefined))).rejects.toThrow('who holds the microphone')
})
