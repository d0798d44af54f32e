import { hostPlatform } from '#native/host/host-platform.ts'
import { listCaptureSources, type CaptureSource, type ListingOptions, type SourceKind } from '#native/shell/capture/capture-sources.ts'
import { LISTING_FAILED, PERMISSION_DENIED, PERMISSION_TIMEOUT } from '#shared/media/capture-source.ts'
import { macSystem } from '../../core/permissions/permissions.ts'
import { withinLimit } from '../../core/within-limit.ts'
import { log } from '../media-state.ts'
import { shareWork } from '../share-work.ts'

const MAX_WINDOW_SOURCES = 100
const MAX_SCREEN_SOURCES = 16
const SOURCE_ENUMERATION_TIMEOUT_MS = 2000
/** Where no consent is awaited, a slow listing only means a busy machine. The page waits for 10 s. */
const BUSY_MACHINE_TIMEOUT_MS = 9000
const SOURCE_REUSE_MAX_AGE_MS = 15_000

interface EnumerationOptions extends Partial<ListingOptions> {
  kinds: readonly SourceKind[]
  limitResults?: boolean
}

/** What the latest listing of each kind has found, and when. Nothing else may be recorded. */
const sources = new Map<SourceKind, CaptureSource[]>()
const sourcesListedAt = new Map<SourceKind, number>()
const sourceEnumerationsInFlight = new Map<string, Promise<CaptureSource[]>>()

export function sourceKind(sourceId: string): SourceKind | undefined {
  return (['window', 'screen'] as const).find((kind) => sourceId.startsWith(`${kind}:`))
}

export function listedSource(sourceId: string): CaptureSource | undefined {
  const kind = sourceKind(sourceId)
  return kind && sources.get(kind)?.find(({ id }) => id === sourceId)
}

export function sourceIsAllowed(sourceId: string): boolean {
  return listedSource(sourceId) !== undefined
}

/** Whether it is looked for again and again while it is recorded. */
export function sourceIsMonitored(sourceId: string): boolean {
  const kind = sourceKind(sourceId)
  return kind === 'screen' || (kind === 'window' && hostPlatform() === 'darwin')
}

export function sourcesAreFresh(kind: SourceKind): boolean {
  const age = Date.now() - (sourcesListedAt.get(kind) ?? -Infinity)
  return age >= 0 && age <= SOURCE_REUSE_MAX_AGE_MS
}

/** Answers whether the system may yet ask the user for the permission. */
export async function assertScreenPermissionNotDenied(): Promise<boolean> {
  const access = hostPlatform() === 'darwin' ? await macSystem.mediaAccess('screen').catch(() => 'unknown') : 'granted'
  if (access === 'denied') throw listingError(PERMISSION_DENIED, 'Screen recording permission was denied.')
  return access !== 'granted'
}

/** Lists the sources of these kinds anew, without pictures unless they are asked for. */
export async function enumerateSources(options: EnumerationOptions): Promise<CaptureSource[]> {
  const { kinds, thumbnailSize = { width: 0, height: 0 }, fetchWindowIcons = false, limitResults = true } = options
  const startedAt = performance.now()
  const asksConsent = await assertScreenPermissionNotDenied()
  const asked = Promise.all(kinds.map((kind) => enumerateSourcesOfKind(kind, { thumbnailSize, fetchWindowIcons })))
  // A system that waits for the user's consent refuses, or does not answer at all.
  const limitMs = asksConsent ? SOURCE_ENUMERATION_TIMEOUT_MS : BUSY_MACHINE_TIMEOUT_MS
  const outcome = await withinLimit(limitMs, asked).catch((reason: unknown) => {
    log.warn('Listing windows and screens failed: %s', reason)
    throw asksConsent
      ? listingError(PERMISSION_TIMEOUT, 'Screen recording permission timed out.')
      : listingError(LISTING_FAILED, 'Could not enumerate capturable sources')
  })
  const listed = kinds.flatMap((kind, index) => {
    const most = kind === 'window' ? MAX_WINDOW_SOURCES : MAX_SCREEN_SOURCES
    const found = outcome[index]!.filter(({ id }) => sourceKind(id) === kind).slice(0, limitResults ? most : Infinity)
    sources.set(kind, found)
    sourcesListedAt.set(kind, Date.now())
    return found
  })
  log
    .child({ durationMs: Math.round(performance.now() - startedAt), sourceCount: listed.length, thumbnailSize })
    .debug('MeetingMediaPoc source enumeration complete')
  return listed
}

function enumerateSourcesOfKind(kind: SourceKind, options: ListingOptions): Promise<CaptureSource[]> {
  const { thumbnailSize, fetchWindowIcons } = options
  const key = `${kind}:${thumbnailSize.width}x${thumbnailSize.height}:${fetchWindowIcons ? 'icons' : 'metadata'}`
  return shareWork(sourceEnumerationsInFlight, key, () => listCaptureSources(kind, options))
}

/** The pickers tell these errors apart by their names. */
function listingError(name: string, message: string): Error {
  return Object.assign(new Error(message), { name })
}
