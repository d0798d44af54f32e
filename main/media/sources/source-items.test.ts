import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { hostPlatform } from '#native/host/host-platform.ts'
import { listCaptureSources, type CaptureSource } from '#native/shell/capture/capture-sources.ts'
import { mediaState } from '../media-state.ts'
import { listMeetingMediaSourcesForPicker as list } from './source-items.ts'
import { enumerateSources, sourceIsAllowed } from './source-list.ts'

/**
 * Hoisted, because the mock factories below are moved above the imports and use this object.
 */
const mac = vi.hoisted(() => ({ mediaAccess: vi.fn(), getWindowOwnerAppPaths: vi.fn(), getAppIconPng: vi.fn() }))
vi.mock('#native/host/host-platform.ts', () => ({ hostPlatform: vi.fn(() => 'darwin') }))
vi.mock('#native/system-settings/system-settings-window.ts', () => ({ loadSystemSettingsWindowModule: () => mac }))
vi.mock('../../core/permissions/permissions.ts', () => ({ macSystem: mac }))
// Only spied on, so that the real pixelsOf still works out the resolution.
vi.mock('#native/shell/capture/capture-sources.ts', { spy: true })
vi.mock('#native/shell/screens.ts', () => {
  // At a scale of 1.5, 1280 by 720 becomes the 1920 by 1080 expected below. The list holds the
  // same object as primary, since the two are compared by identity.
  const primary = { id: '7', bounds: { x: 0, y: 0, width: 1280, height: 720 }, scaleFactor: 1.5 }
  return { screens: { primary, displays: [primary] } }
})

/**
 * Sets the windows; the one screen is there whatever is passed.
 */
const show = (...windows: CaptureSource[]) =>
  vi
    .mocked(listCaptureSources)
    .mockImplementation(async (kind) => (kind === 'window' ? windows : [{ id: 'screen:7:0', name: 'Screen', displayId: '7' }]))

beforeEach(() => {
  vi.resetAllMocks()
  mediaState.featureEnabled = true
  mac.mediaAccess.mockResolvedValue('granted')
})
afterEach(() => vi.useRealTimers())

it('describes windows and screens within bounds, with one request for two pickers', async () => {
  // Window number 0 is not valid, so the second entry has no owner looked up and falls back on its
  // own app name and icon. Its 200000 thumbnail bytes become 266690 characters as a data URL,
  // above the limit of 262144.
  show(
    { id: 'window:42:0', name: ' Sales\n call ', thumbnail: Buffer.from('t'), icon: Buffer.from('own') },
    { id: 'window:0:0', name: ' ', appName: 'Editor', thumbnail: Buffer.alloc(200_000), icon: Buffer.from('own') },
    { id: 'window:43:0', name: 'x'.repeat(200) }
  )
  mac.getWindowOwnerAppPaths.mockImplementation((numbers: number[]) => numbers.map(() => '/Applications/Zoom.APP/'))
  mac.getAppIconPng.mockReturnValue('Wm9vbQ==')
  const [items] = await Promise.all([list(), list()])
  const ofZoom = { kind: 'window', appName: 'Zoom', appIconDataUrl: 'data:image/png;base64,Wm9vbQ==' }
  expect(items).toEqual([
    { id: 'window:42:0', name: 'Sales call', thumbnailDataUrl: 'data:image/png;base64,dA==', ...ofZoom },
    {
      id: 'window:0:0',
      name: 'Window',
      thumbnailDataUrl: null,
      kind: 'window',
      appName: 'Editor',
      appIconDataUrl: 'data:image/png;base64,b3du'
    },
    { id: 'window:43:0', name: 'x'.repeat(120), thumbnailDataUrl: null, ...ofZoom },
    { id: 'screen:7:0', name: 'Screen', thumbnailDataUrl: null, kind: 'screen', isPrimary: true, resolution: { width: 1920, height: 1080 } }
  ])
  // One call for windows and one for screens, though two pickers asked; and one icon load, as both
  // owned windows belong to the same bundle.
  expect([vi.mocked(listCaptureSources).mock.calls.length, mac.getAppIconPng.mock.calls.length]).toEqual([2, 1])
})

it('allows only what the latest listing of its kind has found', async () => {
  // Numbers 0 to 100 make 101 windows. The limit drops the last one, and the screen brings the
  // count back to 101.
  show(...Array.from({ length: 101 }, (_, number) => ({ id: `window:${number}:0`, name: '' })))
  mac.getWindowOwnerAppPaths.mockThrow(new Error('no answer'))
  expect([(await list()).length, sourceIsAllowed('window:100:0')]).toEqual([101, false])
  await enumerateSources({ kinds: ['window'], limitResults: false })
  expect(sourceIsAllowed('window:100:0')).toBe(true)
  // Listing windows alone replaces what was known of windows and leaves the screen from before
  // allowed.
  show()
  await enumerateSources({ kinds: ['window'] })
  expect(['window:1:0', 'screen:7:0'].map(sourceIsAllowed)).toEqual([false, true])
})

it.each(['win32', 'darwin'] as const)(
  'has more patience where no consent is awaited (%s), and then blames no permission',
  async (platform) => {
    vi.mocked(hostPlatform).mockReturnValue(platform)
    vi.useFakeTimers()
    async function listIn(ms: number) {
      vi.mocked(listCaptureSources).mockReturnValue(new Promise((resolve) => setTimeout(resolve, ms, [])))
      // The handler is attached before the clock moves, so the rejection never goes unhandled.
      const outcome = list().catch((error: Error) => error.message)
      await vi.advanceTimersByTimeAsync(ms)
      return await outcome
    }
    // 5000 ms is beyond the limit of 2000 for a pending consent, yet within the 9000 that hold
    // here.
    expect(await listIn(5000)).toEqual([])
    expect(await listIn(9500)).toBe('Could not enumerate capturable sources')
  }
)

it('says why there is no list', async () => {
  // Only the first answer is a denial; the next call gets "granted" from the setup again.
  mac.mediaAccess.mockResolvedValueOnce('denied')
  await expect(list()).rejects.toMatchObject({ name: 'MeetingMediaPermissionDenied' })
  vi.mocked(listCaptureSources).mockRejectedValue(new Error('no display'))
  await expect(list()).rejects.toMatchObject({ name: 'MeetingMediaListingFailed' })
  mac.mediaAccess.mockResolvedValue('not-determined')
  await expect(list()).rejects.toMatchObject({ name: 'MeetingMediaPermissionTimeout' })
  vi.useFakeTimers()
  // This listing never settles and so stays in flight, where a later request with the same options
  // would join it. The last check gets past it because a disabled feature lists nothing.
  vi.mocked(listCaptureSources).mockReturnValue(new Promise(() => {}))
  const slow = list().catch((error: Error) => error.name)
  await vi.advanceTimersByTimeAsync(2000)
  expect(await slow).toBe('MeetingMediaPermissionTimeout')
  mediaState.featureEnabled = false
  expect(await list()).toEqual([])
})
