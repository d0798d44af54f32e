import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import { hostPlatform } from '#native/host/host-platform.ts'
import { detach } from '../detach.ts'
import type { InstallDialogs } from './install-dialogs.ts'
import { INSTALLED_FROM_DISK_IMAGE_ARG } from './relaunch-and-eject.ts'

/**
 * On a Mac, an app that was started from its disk image installs itself. Answers true when it quits to start again from
 * the installed copy.
 */
export async function moveToApplicationsIfLaunchedFromDiskImage(dialogs: InstallDialogs): Promise<boolean> {
  if (hostPlatform() !== 'darwin' || !app.isPackaged) return false
  const [{ moveToApplications }, { systemTools }] = await Promise.all([import('./move-to-applications.ts'), import('./system-tools.ts')])
  return await moveToApplications(dialogs, systemTools)
}

/** After such an install, tells the user where the app lies now, once its main window is there. */
export function announceInstallFromDiskImage(window: AppWindow, dialogs: InstallDialogs): void {
  if (process.argv.includes(INSTALLED_FROM_DISK_IMAGE_ARG))
    window.once('ready-to-show', () => detach(confirm(window, dialogs), 'confirm the install'))
}

async function confirm(window: AppWindow, dialogs: InstallDialogs): Promise<void> {
  const [{ confirmInstall }, { systemTools }] = await Promise.all([import('./install-dialogs.ts'), import('./system-tools.ts')])
  await confirmInstall(window, dialogs, systemTools)
}
