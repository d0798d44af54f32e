import type { SystemTools } from './system-tools.ts'

/** Tells the installed copy that it was started by this install. */
export const INSTALLED_FROM_DISK_IMAGE_ARG = '--kiroa-installed-from-dmg'

/**
 * Arguments: the id of the process to wait for, the installed bundle, the volume of the disk image, the launched bundle.
 * What runs from a path is found by its command line, which leaves out a leading "/private". `pkill` takes the path as a
 * pattern, hence the escapes, and spares its own ancestors: this shell lives on although its command line holds both paths.
 */
const RELAUNCH_AND_EJECT_SCRIPT = String.raw`
end_processes_of() {
  /usr/bin/pkill -f "$(printf '%s/' "$1" | /usr/bin/sed -e 's|^/private||' -e 's/[][\.*^$+?(){}|]/\\&/g')"
}

while /bin/kill -0 "$1"; do /bin/sleep 0.2; done
end_processes_of "$3"
end_processes_of "$4"
/usr/bin/open "$2" --args ${INSTALLED_FROM_DISK_IMAGE_ARG}

attempts=1
until /usr/bin/hdiutil detach -quiet "$3"; do
  if [ $attempts -eq 10 ]; then exec /usr/bin/hdiutil detach -quiet -force "$3"; fi
  attempts=$((attempts + 1))
  /bin/sleep 3
done
`

export interface Relaunch {
  installedBundle: string
  diskImageVolume: string
  /** The path that this process was started from, which macOS may have made up. */
  launchedBundle: string
}

/** Starts a shell that waits for the end of this process, opens the installed copy and ejects the disk image. */
export async function relaunchAndEject({ installedBundle, diskImageVolume, launchedBundle }: Relaunch, tools: SystemTools): Promise<void> {
  const values = [String(process.pid), installedBundle, diskImageVolume, launchedBundle]
  await tools.startDetached('/bin/sh', ['-c', RELAUNCH_AND_EJECT_SCRIPT, 'relaunch-and-eject', ...values])
}
