import { app } from '#native/shell/app.ts'
import { DEEP_LINK_PREFIX } from '../identity/app-identity.ts'
import { INSTALLED_FROM_DISK_IMAGE_ARG } from '../install-location/relaunch-and-eject.ts'

/** Has the app start again once it has ended, without what was said to this start alone. */
export function relaunchAfterQuit(): void {
  const isForThisStart = (argument: string): boolean => argument === INSTALLED_FROM_DISK_IMAGE_ARG || argument.startsWith(DEEP_LINK_PREFIX)
  app.relaunch(process.argv.slice(1).filter((argument) => !isForThisStart(argument)))
}

/** Quits in order, and starts again. */
export function restartApp(): void {
  relaunchAfterQuit()
  app.quit()
}
