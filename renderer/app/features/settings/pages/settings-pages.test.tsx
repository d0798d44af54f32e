/*
 * Tests the notification, recording, permissions and transcription pages against a fake main
 * process and a shared set of feature flags. A test first adjusts the flags and the answers of the
 * fake, then opens a page and reads rows by their ids. Both are renewed before each test, along
 * with localStorage. The last test covers how a page scrolls to the row named in the address.
 */
import { screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ReactNode } from 'react'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import type { PermissionsStatus } from '#shared/permissions/permissions-status.ts'
import type { SpeakerIdentificationStatus } from '#shared/speakers/speaker-identification.ts'
import { FeatureFlag } from '../../../base/feature-flags/feature-flag.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { SettingsNotificationsPage } from './settings-notifications-page.tsx'
import { SettingsPermissionsPage } from './settings-permissions-page.tsx'
import { SettingsRecordingPage } from './settings-recording-page.tsx'
import { SettingsTranscriptionPage } from './settings-transcription-page.tsx'

/**
 * vi.mock is moved above the imports, so a set that its factories use has to be hoisted too. The
 * fake hooks look into it when a page renders; a flag is therefore added before the page opens.
 */
const flags = vi.hoisted(() => new Set<string>())
vi.mock('../../../base/feature-flags/use-feature-flag.ts', () => ({ useFeatureFlag: (flag: string) => flags.has(flag) }))
// 'video' is a key of these tests alone and shares the set with the real flag names.
vi.mock('../../media/use-meeting-media-poc-availability.ts', () => ({ useMeetingMediaPocAvailability: () => flags.has('video') }))
vi.mock('@tanstack/react-router', () => ({ useNavigate: () => async () => {} }))

/**
 * The base that tests spread their own fields over; as const keeps 'unsupported' a literal, so it
 * fits the status type.
 */
const NO_SOURCES = { accessibility: 'unsupported', bridgeAvailable: false, extensionConnected: false, extensionSuggestion: null } as const

/**
 * Makes new mocks on each call, so an answer set by one test does not reach the next. The empty
 * records it gives by default leave the pages to their own fallbacks.
 */
function fakeMainProcess() {
  return {
    openExternal: vi.fn(async () => ({ success: true })),
    meetingMediaPoc: { revealOutput: vi.fn(async () => {}) },
    preferences: {
      getNotificationPreferences: vi.fn(async () => ({})),
      setNotificationPreferences: vi.fn(async (change: object) => change)
    },
    settings: {
      getPermissionsStatus: vi.fn(async (): Promise<Partial<PermissionsStatus>> => ({})),
      requestMicrophonePermission: vi.fn(async () => {}),
      requestScreenCapturePermission: vi.fn(async () => {}),
      getSpeakerIdentificationStatus: vi.fn(async (): Promise<SpeakerIdentificationStatus> => NO_SOURCES),
      requestAccessibilityPermission: async () => ({ ...NO_SOURCES, accessibility: 'granted' }),
      onSpeakerIdentificationStatusChanged: () => () => {}
    }
  }
}

let main: ReturnType<typeof fakeMainProcess>
beforeEach(() => {
  flags.clear()
  localStorage.clear()
  main = fakeMainProcess()
})

/**
 * Hands over main as it stands now, so a mock whose first answer matters has to be set before this
 * call.
 */
async function open(page: ReactNode, platform = 'darwin') {
  fakeReplies({}, { ...main, platform })
  renderSignedIn(page)
  await screen.findByRole('heading', { level: 1 })
}
/**
 * Gives null for a row that is not there, which lets a test assert its absence.
 */
const row = (id: string) => document.getElementById(id)
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })

it('shows the usual notices when the preferences cannot be read, and changes each by its own switch', async () => {
  main.preferences.getNotificationPreferences.mockRejectedValue(new Error('no store'))
  await open(<SettingsNotificationsPage />)
  const switches = screen.getAllByRole('switch')
  // The read fails, so these are the page's defaults.
  expect(switches.map((control) => control.getAttribute('aria-checked'))).toEqual(['false', 'true', 'true', 'true'])
  for (const control of switches) await userEvent.click(control)
  // Each click sends one field with the opposite of its default, so a switch wired to another's
  // setter would show here.
  expect(main.preferences.setNotificationPreferences.mock.calls.flat()).toEqual([
    { scheduledMeetings: true },
    { meetingDetection: false },
    { quietRecordingWarning: false },
    { autoStopNotification: false }
  ])
})

describe('the recording page', () => {
  it('keeps the volume in tenths, and forgets it on a reset', async () => {
    await open(<SettingsRecordingPage />)
    expect(button('Reset to default').disabled).toBe(true)
    screen.getByRole('slider').focus()
    // Holds the key for seven repeats: 2.0 less seven tenths is 1.3. Plain floating-point steps
    // would drift, as 1.9 - 0.1 gives 1.7999999999999998, so the exact text shows that the value
    // is rounded.
    await userEvent.keyboard('{ArrowLeft>7/}')
    expect(localStorage.getItem('internal-diagnostics.capture-gain')).toBe('1.3')
    await userEvent.click(button('Reset to default'))
    // A reset removes the entry instead of storing 2.0, and the page falls back to its default.
    expect(localStorage.getItem('internal-diagnostics.capture-gain')).toBeNull()
    expect(row('recordingVolume')?.textContent).toContain('2.0×')
  })

  // The dismissed banner does not matter to the row, which still names the browser.
  const suggestion = { meetingId: 'm1', browser: 'Arc', bannerDismissed: true }
  // With the reader on and nothing else known there is no row. It appears when the reader is off,
  // when a browser is suggested, or when the extension is connected.
  it.each<[Partial<SpeakerIdentificationStatus>, boolean, string | undefined]>([
    [{}, true, undefined],
    [{}, false, 'Google MeetUses the Kiroa extensionInstall'],
    [{ extensionSuggestion: suggestion }, true, 'Google Meet in ArcUses the Kiroa extensionInstall'],
    [{ extensionConnected: true }, true, 'Google MeetUses the Kiroa extensionConnected']
  ])('offers the extension on Windows for %j, with the reader on: %j', async (status, meetReaderOn, text) => {
    flags.add(FeatureFlag.SPEAKER_IDENTIFICATION_V_OCT2026)
    if (meetReaderOn) flags.add(FeatureFlag.SPEAKER_IDENTIFICATION_MEET_AX_V_OCT2026)
    main.settings.getSpeakerIdentificationStatus.mockResolvedValue({ ...NO_SOURCES, bridgeAvailable: true, ...status })
    await open(<SettingsRecordingPage />, 'win32')
    const identify = await screen.findByRole('switch', { name: 'Identify speakers by name' })
    // The accessibility row is missing in all four cases, as they run on Windows. An absent
    // extension row gives undefined, which matches the first case.
    expect([row('speakerNamesAccessibility'), row('speakerNamesExtension')?.textContent]).toEqual([null, text])
    await userEvent.click(identify)
    await waitFor(() => expect(row('speakerNamesExtension')).toBeNull())
  })
})

describe('the permissions page', () => {
  // The first name is the platform the bridge reports, the second the one the browser engine
  // reports. Where the bridge says win32 but the engine says Linux, no link is offered.
  it.each([
    ['darwin', 'MacIntel', ['Privacy_Microphone', 'Privacy_ScreenCapture']],
    ['win32', 'Win32', ['ms-settings:privacy-microphone']],
    ['win32', 'Linux x86_64', []]
  ])('leads as %s on %s only to settings that are there', async (platform, machine, places) => {
    const named = vi.spyOn(navigator, 'platform', 'get').mockReturnValue(machine)
    // The hook before each test does not undo spies, so the faked platform has to be given back
    // here.
    onTestFinished(() => named.mockRestore())
    main.settings.getPermissionsStatus.mockResolvedValue({ microphone: 'denied', screenRecording: 'unknown' })
    await open(<SettingsPermissionsPage />, platform)
    for (const link of screen.queryAllByRole('button', { name: 'Open settings' })) await userEvent.click(link)
    expect(main.openExternal.mock.calls.flat()).toEqual(places.map((place) => expect.stringContaining(place)))
    expect(screen.queryByText('Optional')).toBeNull()
  })

  it('tries again after a failed look, asks once at a time, and shows the answer', async () => {
    flags.add(FeatureFlag.SPEAKER_IDENTIFICATION_V_OCT2026).add('video')
    const { getPermissionsStatus, requestMicrophonePermission, getSpeakerIdentificationStatus } = main.settings
    // Rejects each call until it is replaced, so the error stays up however often the page asks.
    getPermissionsStatus.mockRejectedValue(new Error('no answer'))
    getSpeakerIdentificationStatus.mockResolvedValue({ ...NO_SOURCES, accessibility: 'not-granted' })
    await open(<SettingsPermissionsPage />)
    expect(screen.getByRole('alert').textContent).toContain('no answer')
    const tryAgain = button('Try again')
    getPermissionsStatus.mockResolvedValue({ microphone: 'not-determined', screenCapture: 'denied' })
    await userEvent.click(tryAgain)
    await screen.findByText('Accessibility')

    let allow = () => {}
    // Keeps the request open, so the second click of the double click falls while the first is
    // still waiting and must not ask again.
    requestMicrophonePermission.mockReturnValue(new Promise((resolve) => (allow = resolve)))
    await userEvent.dblClick(within(row('microphone')!).getByRole('button', { name: 'Enable' }))
    expect(requestMicrophonePermission).toHaveBeenCalledOnce()
    // Has to be set before allow is called, because the page reads the status again once the
    // request is answered.
    getPermissionsStatus.mockResolvedValue({ microphone: 'granted', screenCapture: 'denied' })
    allow()
    await within(row('microphone')!).findByText('Enabled')

    expect(row('screenCapture')?.textContent).toContain('quit and reopen Kiroa')
    await userEvent.click(within(row('screenCapture')!).getByRole('button', { name: 'Open settings' }))
    // For the screen, the button also goes through the permission request and does not merely open
    // the settings.
    expect(main.settings.requestScreenCapturePermission).toHaveBeenCalledOnce()
    // The status mock still says 'not-granted', so 'Enabled' has to come from the answer to the
    // request itself.
    await userEvent.click(within(row('accessibility')!).getByRole('button', { name: 'Enable' }))
    await within(row('accessibility')!).findByText('Enabled')
  })
})

describe('the developer tools', () => {
  it('are not there without their flag', () => {
    // Renders directly, since open would wait for a heading that must not appear.
    fakeReplies({}, main)
    renderSignedIn(<SettingsTranscriptionPage />)
    expect(screen.queryByRole('heading')).toBeNull()
  })

  it('show the video format that is really kept, and what failed', async () => {
    flags.add(FeatureFlag.INTERNAL_DIAGNOSTICS_OVERLAY).add('video')
    // The stored 480p is not what the page goes by: the box shows Full HD.
    localStorage.setItem('kiroa-desktop-meeting-media-recording-resolution', '480p')
    await open(<SettingsTranscriptionPage />)
    expect(screen.getByRole('combobox', { name: 'Recording resolution' }).textContent).toBe('Full HD (1080p)')
    const onChange = vi.fn()
    addEventListener('kiroa-desktop-meeting-media-recording-format-change', onChange)
    await userEvent.click(button('WebM'))
    expect(localStorage.getItem('kiroa-desktop-meeting-media-recording-format')).toBe('webm')

    // Makes every write fail, as a full storage does.
    const full = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
      throw new Error('full')
    })
    onTestFinished(() => full.mockRestore())
    await userEvent.click(button('MP4'))
    // The failed save leaves WebM chosen, and the count below stays at one because the change is
    // announced only for a format that was stored.
    expect(screen.getByRole('button', { pressed: true }).textContent).toBe('WebM')
    expect(onChange).toHaveBeenCalledOnce()
    main.meetingMediaPoc.revealOutput.mockRejectedValue(new Error('could not reveal capture output'))
    await userEvent.click(button('Open recordings folder'))
    await screen.findByText('could not reveal capture output')
    // The failure of the folder does not replace the earlier message about the format; both stay
    // on screen.
    screen.getByText('Unable to save the recording format on this device.')
  })
})

it('brings the row that the search has led to into view once its page has loaded, and leaves the page alone from then on', async () => {
  // Needs a function with its own this, which is the element being scrolled; an arrow function
  // would not get it.
  const brought = vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(function (this: Element) {
    shown.push(this.id)
  })
  onTestFinished(() => brought.mockRestore())
  const shown: string[] = []
  history.pushState({ visit: 1 }, '', '#/settings/notifications#autoStopNotification')
  onTestFinished(() => history.replaceState(null, '', '#'))
  let answer!: (preferences: object) => void
  // Holds the preferences back, so the page stays in its loading state until answer is called.
  main.preferences.getNotificationPreferences.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  fakeReplies({}, { ...main, platform: 'darwin' })
  const { rerender } = renderSignedIn(<SettingsNotificationsPage key="first" />)
  // While the page loads, nothing may scroll yet.
  expect(shown).toEqual([])
  answer({})
  await waitFor(() => expect(shown).toEqual(['autoStopNotification']))
  // A new key makes React drop the first page and mount a fresh one at the same address. The row
  // has been shown once already, so it must not be scrolled to again.
  rerender(<SettingsNotificationsPage key="second" />)
  await screen.findByText('While recording')
  expect(shown).toHaveLength(1)
})
