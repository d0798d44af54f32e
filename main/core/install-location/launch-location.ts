import { posix } from 'node:path'
import { log } from './install-log.ts'
import { isInApplicationsFolder } from './applications-folder.ts'
import type { SystemTools } from './system-tools.ts'

/** Where macOS mounts disk images, among other volumes. */
const VOLUMES_PREFIX = '/Volumes/'
/** macOS runs an app that was just downloaded from a read-only copy at a random path, which holds this segment. */
const TRANSLOCATION_SEGMENT = '/AppTranslocation/'
/** A line of the mount table for such a copy: "source on mount point (nullfs, ...)". */
const NULLFS_MOUNT_LINE = /^(?<source>.+) on (?<mountPoint>.+) \(nullfs,/

/** The app bundle that holds Contents, MacOS and the executable. */
export function runningBundlePath({ executablePath }: SystemTools): string {
  return posix.resolve(executablePath, '../../..')
}

/** The mount point of the volume that holds the bundle. */
export function volumeRoot(bundlePath: string): string {
  const [name] = bundlePath.slice(VOLUMES_PREFIX.length).split('/')
  return `${VOLUMES_PREFIX}${name}`
}

/** The running bundle's own path when it lies on a read-only disk image. */
export async function diskImageBundlePath(tools: SystemTools): Promise<string | undefined> {
  const launched = runningBundlePath(tools)
  if (isInApplicationsFolder(launched)) return undefined
  const bundlePath = await resolveTranslocatedBundle(launched, tools)
  return bundlePath.startsWith(VOLUMES_PREFIX) && tools.isReadOnlyVolume(volumeRoot(bundlePath)) ? bundlePath : undefined
}

/** Finds through the mount table where a translocated bundle really lies. Any other path is answered as it is. */
async function resolveTranslocatedBundle(bundlePath: string, tools: SystemTools): Promise<string> {
  if (!bundlePath.includes(TRANSLOCATION_SEGMENT)) return bundlePath
  const mountTable = await tools.run('/sbin/mount', [])
  for (const line of mountTable.split('\n')) {
    const { source, mountPoint } = NULLFS_MOUNT_LINE.exec(line)?.groups ?? {}
    const original = source && mountPoint && originalOfTranslocated({ bundlePath, source, mountPoint })
    if (original && tools.exists(original)) return original
  }
  log.warn('No nullfs mount found for translocated bundle %s', bundlePath)
  return bundlePath
}

/** The bundle's own path behind one mount: the mount shows either the bundle itself or the folder around it. */
function originalOfTranslocated(mount: { bundlePath: string; source: string; mountPoint: string }): string | undefined {
  const { bundlePath, source, mountPoint } = mount
  if (bundlePath !== mountPoint && !bundlePath.startsWith(`${mountPoint}/`)) return undefined
  if (posix.basename(source) === posix.basename(bundlePath)) return source
  return source + bundlePath.slice(mountPoint.length)
}
