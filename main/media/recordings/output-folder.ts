/*
 * Lets the user choose where recordings go and opens recording folders in the file manager. The
 * choice lives in the shared media state, which also supplies the dialog's starting folder.
 */
import { pathToFileURL } from 'node:url'
import { showFolderDialog } from '#native/shell/folder-dialog.ts'
import { openUrl } from '#native/shell/open-url.ts'
import { mediaState } from '../media-state.ts'
import { makeFolder } from '../session/disk.ts'
import { requirePrivateFolder } from '../session/private-folder.ts'
import { ensureRecordingIndexLoaded } from './account-recordings.ts'
import { recordingDirectory } from './recording-folders.ts'

/** Null when the user chooses none. */
export async function chooseOutputDirectory(): Promise<string | null> {
  const chosen = await showFolderDialog({ title: 'Choose a folder for recordings', start: mediaState.outputDirectory }).catch(
    (cause: unknown) => {
      throw new Error('Could not choose an output directory', { cause })
    }
  )
  if (!chosen) return null
  await makeFolder(chosen)
  await requirePrivateFolder(chosen)
  // Set after both checks, so a folder that can't be made or is refused leaves the earlier choice
  // in force.
  mediaState.outputDirectory = chosen
  return chosen
}

/** Opens a recording's folder in the file manager, or the one for all of them. */
export async function revealOutput(sessionId: string | undefined): Promise<void> {
  // Tests the type at run time as well, since the declared type alone doesn't hold a caller to it.
  if (sessionId !== undefined && typeof sessionId !== 'string') throw new Error('invalid recording session')
  const { completedRecordings } = await ensureRecordingIndexLoaded()
  // An unknown id has no root and ends in the error below, not in the common folder.
  const folder = sessionId === undefined ? recordingDirectory() : completedRecordings.get(sessionId)?.root
  if (!folder) throw new Error('no matching finalized capture')
  try {
    await makeFolder(folder)
    await openUrl(pathToFileURL(folder).href)
  } catch (cause) {
    throw new Error('could not reveal capture output', { cause })
  }
}
