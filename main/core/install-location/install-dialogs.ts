/*
 * Holds what the user sees of an install from the disk image: a window while the copy is made, a
 * confirmation in the installed copy, and advice when the install failed. The shell's functions
 * come in through InstallDialogs. Both message boxes log their own failures instead of passing
 * them on, so a dialog that cannot be shown does not stop the caller.
 */
import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import type { openFixedWindow } from '#native/shell/dialog-window.ts'
import type { showMessageBox } from '#native/shell/message-box.ts'
import { homeApplicationsFolder } from './applications-folder.ts'
import { log } from './install-log.ts'
import { runningBundlePath } from './launch-location.ts'
import type { SystemTools } from './system-tools.ts'

/** What the install needs of the desktop shell to speak to the user. */
export interface InstallDialogs {
  showMessageBox: typeof showMessageBox
  /**
   * Only destroy is asked of the window, so any object with that method fits.
   */
  openFixedWindow(...options: Parameters<typeof openFixedWindow>): { destroy(): void }
}

/**
 * The caller owns the window: moveToApplications destroys it when the install fails and otherwise
 * leaves it open until the app quits.
 */
export function showInstallingWindow(dialogs: InstallDialogs): { destroy(): void } {
  return dialogs.openFixedWindow({
    title: app.name,
    width: 400,
    height: 110,
    html: `<!doctype html>
<meta charset="utf-8">
<title>${app.name}</title>
<style>
  :root { color-scheme: light dark; background: light-dark(#ffffff, #262626) }
  body { display: flex; flex-direction: column; justify-content: center; height: 100vh; margin: 0; padding: 0 24px; box-sizing: border-box; font: 13px system-ui; cursor: default; user-select: none; -webkit-user-select: none }
  h1 { margin: 0 0 4px; font-size: 14px; font-weight: 600 }
  p { margin: 0; opacity: 0.7 }
</style>
<h1>Installing ${app.name}…</h1>
<p>Copying it to Applications. ${app.name} reopens on its own when it's done.</p>`
  })
}

/** Tells the user of the installed copy where it lies now. */
export async function confirmInstall(window: AppWindow, dialogs: InstallDialogs, tools: SystemTools): Promise<void> {
  // Here the running app is the installed copy, so /Applications/Kiroa.app/Contents/MacOS/Kiroa
  // gives /Applications/Kiroa.app.
  const bundlePath = runningBundlePath(tools)
  try {
    const choice = await dialogs.showMessageBox(
      {
        type: 'info',
        message: `${app.name} is installed`,
        detail: `It's in ${installLocationLabel(bundlePath)}, so open it from there next time. The installer ejects on its own.`,
        buttons: ['OK', 'Show in Finder']
      },
      window
    )
    // The choice is an index into the buttons above, so their order must agree with this number.
    // With -R, open shows the bundle in Finder instead of starting it.
    if (choice === 1) await tools.run('/usr/bin/open', ['-R', bundlePath])
  } catch (error) {
    log.warn('Install confirmation dialog failed', error)
  }
}

function installLocationLabel(bundlePath: string): string {
  // The slash at the end keeps a neighbour such as "Applications Old" from counting as the folder.
  const isInHome = bundlePath.startsWith(`${homeApplicationsFolder()}/`)
  return isInHome ? 'the Applications folder in your home folder' : 'your Applications folder'
}

/**
 * Called while moveToApplications handles a failure. It must not reject, or that method could not
 * answer false and let the app go on from the disk image.
 */
export async function explainManualInstall(dialogs: InstallDialogs): Promise<void> {
  try {
    await dialogs.showMessageBox({
      type: 'warning',
      message: `Couldn't move ${app.name} to Applications`,
      detail:
        `${app.name} will open from the installer for now. To finish installing, open Finder and drag ${app.name} from the installer ` +
        'into Applications in the sidebar (macOS may ask for an administrator password), then open it from there.',
      buttons: ['OK']
    })
  } catch (error) {
    log.warn('Manual install dialog failed', error)
  }
}
