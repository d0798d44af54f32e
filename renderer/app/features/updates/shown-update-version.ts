import { readStoredText, storeText } from '../../base/storage/page-storage.ts'
import type { AppUpdate } from './use-app-update.ts'

const UPDATE_TOAST_SHOWN_VERSION_KEY = 'kiroa-desktop.update-toast.shown-version'

/** The version whose notice was shown last. */
export function readShownUpdateVersion(storage: Storage): string | undefined {
  return readStoredText(storage, UPDATE_TOAST_SHOWN_VERSION_KEY)
}

/** Where this fails, the notice may show once more. */
export function rememberShownUpdateVersion(storage: Storage, version: string): void {
  storeText(storage, UPDATE_TOAST_SHOWN_VERSION_KEY, version)
}

/** Whether an update waits that the user has not been told of. */
export function shouldShowUpdateToast({
  channel,
  status,
  availableVersion,
  shownVersion
}: AppUpdate & { shownVersion?: string | undefined }): boolean {
  return Boolean(channel && status === 'ready' && availableVersion && availableVersion !== shownVersion)
}
