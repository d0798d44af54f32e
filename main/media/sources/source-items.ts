/*
 * Turns the listed windows and screens into the items that a picker shows. The listing comes
 * first; then the owners of all windows are looked up together, and each source is joined with its
 * icon and name by id. Names and pictures are held within limits here. A failed listing rejects
 * with the named error of the source list, while a feature that is off gives an empty list.
 */
import { pixelsOf, type CaptureSource } from '#native/shell/capture/capture-sources.ts'
import { screens } from '#native/shell/screens.ts'
import type { MeetingMediaSource } from '#shared/media/capture-source.ts'
import { log, mediaState } from '../media-state.ts'
import { enumerateSources, sourceKind } from './source-list.ts'
import { pngDataUrl, resolveWindowAppIcons, resolveWindowAppNames } from './window-apps.ts'

const MAX_SOURCE_NAME_LENGTH = 120
const MAX_THUMBNAIL_BYTES = 256 * 1024
const MAX_APP_ICON_BYTES = 64 * 1024

/** What the user can choose from, in the main window or beside the nub. */
export async function listMeetingMediaSourcesForPicker(): Promise<MeetingMediaSource[]> {
  return mediaState.featureEnabled ? await listWindows() : []
}

async function listWindows(): Promise<MeetingMediaSource[]> {
  const sources = await enumerateSources({
    kinds: ['window', 'screen'],
    thumbnailSize: { width: 320, height: 180 },
    fetchWindowIcons: true
  })
  const windowIds = sources.map(({ id }) => id).filter((id) => sourceKind(id) === 'window')
  const [icons, names] = [resolveWindowAppIcons(windowIds, MAX_APP_ICON_BYTES), resolveWindowAppNames(windowIds)]
  const items = sources.map((source): MeetingMediaSource => {
    const { id, portal } = source
    const thumbnailDataUrl = boundedPicture(source.thumbnail, MAX_THUMBNAIL_BYTES)
    const item = { id, name: boundedName(source.name), thumbnailDataUrl, ...(portal && { portal }) }
    // Screens leave here, without the app fields.
    if (sourceKind(id) === 'screen') return { ...item, kind: 'screen', ...displayOf(source) }
    // The owner's icon and name win; what the listing itself brought is the fallback, as on
    // platforms where the lookup gives nothing.
    return {
      ...item,
      kind: 'window',
      appIconDataUrl: icons.get(id) ?? boundedPicture(source.icon, MAX_APP_ICON_BYTES),
      appName: names.get(id) ?? source.appName
    }
  })
  log
    .child({ windowCount: windowIds.length, ownerIconCount: icons.size, iconCount: items.filter((item) => item.appIconDataUrl).length })
    .debug('MeetingMediaPoc window icons resolved')
  return items
}

/**
 * Blank names are replaced last, after trimming has emptied them. Screens without a name get the
 * same word.
 */
function boundedName(name: string): string {
  return name.replace(/\s+/g, ' ').trim().slice(0, MAX_SOURCE_NAME_LENGTH) || 'Window'
}

/**
 * The limit applies to the data URL's length, which is about a third more than the PNG's bytes. A
 * picture that is too large is left out, not scaled down.
 */
function boundedPicture(png: Buffer | undefined, mostBytes: number): string | null {
  const url = pngDataUrl(png?.toString('base64'))
  return url && url.length <= mostBytes ? url : null
}

/**
 * An id that matches no display still says "not primary"; without an id nothing is claimed.
 */
function displayOf({ displayId }: CaptureSource): Pick<MeetingMediaSource, 'isPrimary' | 'resolution'> {
  const display = screens.displays.find(({ id }) => id === displayId)
  if (!display) return displayId ? { isPrimary: false } : {}
  const { width, height } = pixelsOf(display)
  return { isPrimary: display === screens.primary, resolution: { width, height } }
}
