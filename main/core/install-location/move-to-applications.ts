import { app } from '#native/shell/app.ts'
import { copyIntoApplications } from './copy-into-applications.ts'
import { explainManualInstall, type InstallDialogs, showInstallingWindow } from './install-dialogs.ts'
import { log } from './install-log.ts'
import { diskImageBundlePath, runningBundlePath, volumeRoot } from './launch-location.ts'
import { relaunchAndEject } from './relaunch-and-eject.ts'
import type { SystemTools } from './system-tools.ts'

/**
 * Installs an app that runs from its disk image and quits to start again from the installed copy. Answers whether it quits;
 * if not, the app goes on from where it is.
 */
export async function moveToApplications(dialogs: InstallDialogs, tools: SystemTools): Promise<boolean> {
  const sourceBundle = await diskImageBundlePath(tools).catch((error: unknown) => {
    log.warn('Could not resolve the launch location', error)
  })
  if (!sourceBundle) return false

  let window: { destroy(): void } | undefined
  try {
    window = showInstallingWindow(dialogs)
    const installedBundle = await copyIntoApplications(sourceBundle, tools)
    log.info('Installed from disk image to %s', installedBundle)
    await relaunchAndEject({ installedBundle, diskImageVolume: volumeRoot(sourceBundle), launchedBundle: runningBundlePath(tools) }, tools)
  } catch (error) {
    log.warn('Install from disk image failed', error)
    window?.destroy()
    await explainManualInstall(dialogs)
    return false
  }
  app.quit()
  return true
}
