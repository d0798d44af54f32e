import type { Display } from '../display.ts'
import { scaled, type Rectangle, type Size } from '../geometry.ts'
import { screens } from '../screens.ts'
import { hasPortalFor, isWayland } from './desktop-portal.ts'
import type { X11Windows } from './x11-windows.ts'

export type SourceKind = 'window' | 'screen'

/** A window or a screen that can be recorded. */
export interface CaptureSource {
  /** "window:" or "screen:", the number of the window or the id of the display, and ":0". */
  id: string
  name: string
  /** Of a window, the program that it belongs to, where that is known. */
  appName?: string
  /** A PNG; none of a window that is not on the screen. */
  thumbnail?: Buffer
  /** A PNG of 32 by 32 pixels. */
  icon?: Buffer
  /** Which display a screen stands for. */
  displayId?: string
  /** Of what only the desktop can see: whether it asks its user which one is meant, or lacks the part that would. */
  portal?: 'asks' | 'missing'
}

export interface ListingOptions {
  /** What the thumbnails have to fit into; 0 by 0 for none. */
  thumbnailSize: Size
  fetchWindowIcons: boolean
}

/** The screens, or the windows from the foremost one on. */
export async function listCaptureSources(kind: SourceKind, { thumbnailSize, fetchWindowIcons }: ListingOptions): Promise<CaptureSource[]> {
  const limit = thumbnailSize.width > 0 && thumbnailSize.height > 0 ? thumbnailSize : undefined
  const listed = async () => (kind === 'screen' ? await listScreens(limit) : await listWindows(limit, fetchWindowIcons))
  if (!isWayland()) return await listed()
  // Of the screen the X server has only a black picture there, and of the windows those of a few programs.
  const portal = (await hasPortalFor(kind)) ? 'asks' : 'missing'
  if (kind === 'screen') return [{ id: 'screen:desktop:0', name: 'Entire screen', portal }]
  return [{ id: 'window:desktop:0', name: 'Any window', portal }, ...(await listed())]
}

async function listScreens(limit: Size | undefined): Promise<CaptureSource[]> {
  await screens.ready()
  const { displays } = screens
  const thumbnails = limit && (await withWindows((x) => Promise.all(displays.map((one) => x.thumbnail(x.root, pixelsOf(one), limit)))))
  return displays.map(({ id }, index) => ({
    id: `screen:${id}:0`,
    name: displays.length === 1 ? 'Entire screen' : `Screen ${index + 1}`,
    displayId: id,
    thumbnail: thumbnails?.[index]
  }))
}

function listWindows(limit: Size | undefined, withIcons: boolean): Promise<CaptureSource[]> {
  return withWindows(async (x) => {
    const windows = await x.list()
    if (limit) await x.uncover(windows.map(({ window }) => window))
    const sources: CaptureSource[] = []
    // One at a time: the process is free for other work while the server scales the next.
    for (const { window, ...names } of windows) {
      const area = limit && (await x.areaOf(window))
      const thumbnail = typeof area === 'object' && limit ? await x.thumbnail(window, area, limit) : undefined
      sources.push({ id: `window:${window}:0`, ...names, thumbnail, icon: withIcons ? await x.icon(window) : undefined })
    }
    return sources
  })
}

/** A display's place in the pixels that the X server counts. */
export function pixelsOf({ bounds, scaleFactor }: Display): Rectangle {
  return scaled(bounds, scaleFactor)
}

export async function connectToWindows(): Promise<X11Windows> {
  if (process.platform !== 'linux') throw new Error('Windows and screens can be captured on Linux only.')
  return await (await import('./x11-windows.ts')).X11Windows.connect()
}

async function withWindows<T>(use: (windows: X11Windows) => Promise<T>): Promise<T> {
  const windows = await connectToWindows()
  try {
    return await use(windows)
  } finally {
    windows.close()
  }
}
