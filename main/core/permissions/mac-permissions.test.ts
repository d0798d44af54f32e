/*
 * Drives MacPermissions through a fake macOS whose answers sit in one object, so a test changes a
 * field and the next query sees it. The questions and the settings panes are mocks, which lets a
 * test count them and decide how they end. The flags for a pending microphone question and for
 * enabled system audio live outside the instance, so a second instance can play the next run of
 * the app. The cases cover how separate answers are combined, how often the user is asked, and
 * what comes of a system that refuses, stalls or fails.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import { MAC_MICROPHONE_SETTINGS_URL, MAC_SCREEN_CAPTURE_SETTINGS_URL } from '#shared/permissions/system-settings-urls.ts'
import { MacPermissions, type MacSystem } from './mac-permissions.ts'
import { isMicrophoneRequestPending, isSystemAudioEnabled, setMicrophoneRequestPending, setSystemAudioEnabled } from './permission-flags.ts'

/** A Mac whose answers a test can change. */
const access = { microphone: 'granted', screen: 'not-determined', systemAudio: 'unknown', isTrusted: false, isAvailable: true }
const system = {
  mediaAccess: vi.fn<MacSystem['mediaAccess']>(),
  askForMicrophone: vi.fn<MacSystem['askForMicrophone']>(),
  probeScreens: vi.fn<MacSystem['probeScreens']>(),
  // Functions, so that the answer is read at the time of the call and not when this object is
  // built.
  isAccessibilityTrusted: () => access.isTrusted,
  isSystemAudioAvailable: () => access.isAvailable,
  systemAudioAccess: () => access.systemAudio,
  askForSystemAudio: vi.fn<MacSystem['askForSystemAudio']>(),
  openSettings: vi.fn<MacSystem['openSettings']>()
} satisfies MacSystem

/**
 * Copied before a test can change anything. The values are put back into the same object, because
 * the fake system keeps reading that one.
 */
const firstAccess = { ...access }
let permissions: MacPermissions
beforeEach(() => {
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'mac-permissions-')))
  Object.assign(access, firstAccess)
  // Has to be set again for each test, since the reset after each one takes the answers away.
  system.mediaAccess.mockImplementation((kind) => Promise.resolve(access[kind]))
  system.openSettings.mockResolvedValue()
  // A new instance has not asked for system audio yet and has no screen probe running.
  permissions = new MacPermissions(system)
})
afterEach(() => {
  vi.useRealTimers()
  vi.resetAllMocks()
})

describe('system audio', () => {
  // Each row changes some of the first answers, then names the expected screenRecording and
  // detail. Unavailable system audio outweighs a screen grant, while a screen grant outweighs a
  // dedicated denial. A word that the app does not know counts neither as a grant nor as a denial.
  it.each([
    [{ isAvailable: false, screen: 'granted' }, 'unknown', 'unavailable'],
    [{ systemAudio: 'granted', screen: 'granted' }, 'granted', 'dedicated-and-legacy-granted'],
    [{ systemAudio: 'granted' }, 'granted', 'dedicated-granted'],
    [{ systemAudio: 'denied', screen: 'granted' }, 'granted', 'legacy-granted'],
    [{ systemAudio: 'denied' }, 'denied', 'denied'],
    [{ screen: 'something new' }, 'not-determined', 'available-not-granted']
  ])('with %o is %s, %s', async (answers, screenRecording, systemAudioDetail) => {
    Object.assign(access, answers)
    expect(await permissions.checkNativePermissions()).toMatchObject({ screenRecording, systemAudioDetail })
    expect(await permissions.getCurrentSystemAudioPermissionDetail()).toBe(systemAudioDetail)
  })

  it('counts as granted from an earlier run until the system says no', async () => {
    // The system's own answer is 'unknown' here, so the flag decides. A clear denial then has to
    // win and clear the flag within the same query.
    setSystemAudioEnabled(true)
    expect(await permissions.getCurrentSystemAudioPermissionDetail()).toBe('dedicated-granted')
    access.systemAudio = 'denied'
    expect(await permissions.getCurrentSystemAudioPermissionDetail()).toBe('denied')
    expect(isSystemAudioEnabled()).toBe(false)
  })

  it('is asked for once; a refusal leads to the settings and is remembered', async () => {
    const openSettings = vi.fn(() => Promise.resolve())
    system.askForSystemAudio.mockResolvedValue(false)
    expect(await permissions.requestSystemAudioPermission(openSettings)).toBe(false)
    expect(await permissions.requestSystemAudioPermission(openSettings)).toBe(false)
    expect(system.askForSystemAudio).toHaveBeenCalledOnce()
    expect(openSettings).toHaveBeenCalledTimes(2)
    // The system still answers 'unknown'. The denial comes from the instance's memory of having
    // asked, which is also why the second request went straight to the settings.
    expect(await permissions.checkNativePermissions()).toMatchObject({
      screenRecording: 'denied',
      systemAudioDetail: 'available-not-granted'
    })
  })
})

describe('the microphone', () => {
  it('is asked for again after a quit during the question, but only once', async () => {
    access.microphone = 'not-determined'
    let answer = (_isGranted: boolean): void => undefined
    // Stays open like a question on the screen. Both runs get this same promise, so a single
    // answer settles both.
    system.askForMicrophone.mockReturnValue(new Promise((resolve) => (answer = resolve)))
    const request = permissions.requestMicrophonePermission()
    await vi.waitFor(() => expect(isMicrophoneRequestPending()).toBe(true))

    const nextRun = new MacPermissions(system)
    const resumed = nextRun.resumeInterruptedMicrophoneRequest()
    await vi.waitFor(() => expect(system.askForMicrophone).toHaveBeenCalledTimes(2))
    // The second run cleared the flag before it asked, so a third one finds nothing to resume.
    await new MacPermissions(system).resumeInterruptedMicrophoneRequest()
    expect(system.askForMicrophone).toHaveBeenCalledTimes(2)
    answer(true)
    await resumed
    expect(await request).toBe(true)
  })

  it('is not asked for again once the user has decided', async () => {
    // The microphone is already granted here, so the leftover flag is dropped without a question.
    setMicrophoneRequestPending(true)
    await permissions.resumeInterruptedMicrophoneRequest()
    expect(system.askForMicrophone).not.toHaveBeenCalled()
    expect(isMicrophoneRequestPending()).toBe(false)
  })

  it('leads to the settings when it is denied, whatever becomes of them', async () => {
    access.microphone = 'denied'
    // The request does not wait for the pane, so a pane that fails to open cannot turn the answer
    // into an error.
    system.openSettings.mockRejectedValue(new Error('no'))
    expect(await permissions.requestMicrophonePermission()).toBe(false)
    expect(system.openSettings).toHaveBeenCalledExactlyOnceWith(MAC_MICROPHONE_SETTINGS_URL)
  })
})

it('looks at the screens once for all who ask, and waits five seconds at most', async () => {
  vi.useFakeTimers()
  // A probe that never ends: only the time limit can let the two requests go on to the settings.
  system.probeScreens.mockReturnValue(new Promise(() => undefined))
  const requests = Promise.all([permissions.requestScreenCapturePermission(), permissions.requestScreenCapturePermission()])
  await vi.advanceTimersByTimeAsync(4999)
  expect(system.openSettings).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  await requests
  expect(system.probeScreens).toHaveBeenCalledOnce()
  expect(system.openSettings).toHaveBeenCalledWith(MAC_SCREEN_CAPTURE_SETTINGS_URL)
})

it('asks for accessibility through the guide, unless it is there', async () => {
  const guide = vi.fn(() => Promise.resolve())
  expect(await permissions.requestAccessibilityPermission(guide)).toBe(false)
  access.isTrusted = true
  expect(await permissions.requestAccessibilityPermission(guide)).toBe(true)
  expect(guide).toHaveBeenCalledOnce()
  expect(await permissions.arePermissionsGranted(['microphone', 'accessibility'])).toBe(true)
  // The screen is still undecided and system audio unknown, which is not enough for
  // screenRecording.
  expect(await permissions.arePermissionsGranted(['screenRecording'])).toBe(false)
})

it('answers with what it knows when the system fails', async () => {
  // The screen is asked first and on its own, so its grant outlives the microphone's failure.
  // Everything gathered after it is given up, even the system-audio result that this grant would
  // have allowed.
  system.mediaAccess.mockImplementation((kind) => (kind === 'screen' ? Promise.resolve('granted') : Promise.reject(new Error('no'))))
  expect(await permissions.checkNativePermissions()).toEqual({
    screenRecording: 'unknown',
    screenCapture: 'granted',
    microphone: 'unknown',
    accessibility: 'unknown',
    systemAudioDetail: 'unknown'
  })
})
