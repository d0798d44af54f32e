/*
 * Finds the app that owns a window, and from its bundle path an icon and a name. Both lookups go
 * through one helper, which picks the valid window ids, asks the native module for all paths at
 * once and returns a map that lacks whatever was not found. The native module and the icons are
 * kept for the life of the process. On other platforms the maps are empty.
 */
import { posix } from 'node:path'
import { hostPlatform } from '#native/host/host-platform.ts'
import type { SystemSettingsWindowModule } from '#native/system-settings/system-settings-window-module.ts'
import { loadSystemSettingsWindowModule } from '#native/system-settings/system-settings-window.ts'
import { logger } from '../../core/log/logger.ts'

// On macOS the list of windows lacks the apps that they belong to. Whatever fails here only costs an icon or a name.

const log = logger.child({ service: 'WindowAppIcons' })

/**
 * A full cache is emptied whole before the next icon goes in.
 */
const MAX_CACHED_ICONS = 128
const ICON_PIXELS = 64
const MAX_APP_NAME_LENGTH = 128

/** By the path of the app's bundle. */
const iconCache = new Map<string, string | undefined>()
/**
 * Unset until the first try; an object without a module means that loading failed.
 */
let loaded: { module?: SystemSettingsWindowModule } | undefined

/** The icons as data URLs, by source id. */
export function resolveWindowAppIcons(sourceIds: readonly string[], mostBytes: number): Map<string, string> {
  return describeOwners(sourceIds, (bundlePath) => {
    // Asks for the key, not the value: a bundle whose icon could not be loaded is remembered too,
    // and not tried at each listing.
    if (!iconCache.has(bundlePath)) {
      if (iconCache.size >= MAX_CACHED_ICONS) iconCache.clear()
      iconCache.set(bundlePath, loadBundleIcon(bundlePath))
    }
    const icon = iconCache.get(bundlePath)
    // Checked after the cache, so callers with different limits can share an entry.
    return icon && icon.length <= mostBytes ? icon : undefined
  })
}

export function resolveWindowAppNames(sourceIds: readonly string[]): Map<string, string> {
  return describeOwners(sourceIds, (bundlePath) =>
    posix
      .basename(bundlePath)
      .replace(/\.app$/i, '')
      .trim()
      .slice(0, MAX_APP_NAME_LENGTH)
  )
}

export function pngDataUrl(base64: string | null | undefined): string | undefined {
  return base64 ? `data:image/png;base64,${base64}` : undefined
}

function describeOwners(sourceIds: readonly string[], describe: (bundlePath: string) => string | undefined): Map<string, string> {
  const described = new Map<string, string>()
  const windows = hostPlatform() === 'darwin' ? sourceIds.filter((id) => windowIdFromSourceId(id) !== undefined) : []
  if (windows.length === 0) return described
  try {
    // The paths are matched to the windows by index, so both must come from the same filtered
    // list.
    const paths = loadNativeModule()?.getWindowOwnerAppPaths(windows.map((id) => windowIdFromSourceId(id)!)) ?? []
    for (const [index, id] of windows.entries()) {
      const description = paths[index] && describe(paths[index])
      if (description) described.set(id, description)
    }
  } catch (error) {
    // What was described before the failure is still returned.
    log.warn('Window owner lookup failed: %s', error)
  }
  return described
}

/**
 * "window:42:0" gives 42. Without a match the number is NaN, which fails both comparisons, and 0
 * or anything beyond 32 bits is refused as well.
 */
function windowIdFromSourceId(sourceId: string): number | undefined {
  const number = Number(/^window:(\d+):/.exec(sourceId)?.[1])
  return number >= 1 && number < 2 ** 32 ? number : undefined
}

function loadBundleIcon(bundlePath: string): string | undefined {
  try {
    return pngDataUrl(loadNativeModule()?.getAppIconPng(bundlePath, ICON_PIXELS))
  } catch {
    return undefined
  }
}

function loadNativeModule(): SystemSettingsWindowModule | undefined {
  try {
    loaded ??= { module: loadSystemSettingsWindowModule() }
  } catch (error) {
    // Keeps the failure, so that loading is not tried again and the warning is logged once.
    loaded = {}
    log.warn('Window icon helper is unavailable: %s', error)
  }
  return loaded.module
}
