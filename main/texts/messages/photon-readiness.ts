/*
 * Tells whether the Messages database can be read by trying it: the platform, then the file, then
 * a query for one message. The first step that fails decides the state, and the time is added at
 * the end. A pending check is shared, but no result is kept, so the next call sees changes. Open
 * readers are tracked, so that disposal can close one that a check still holds.
 */
import { open } from 'node:fs/promises'
import { hostPlatform } from '#native/host/host-platform.ts'
import type { MessagesReader } from '#native/messages/messages-reader.ts'
import type { PhotonReadinessResult } from '#shared/texts/connection.ts'
import { errorName } from '../../core/errors/error-name.ts'
import { logger } from '../../core/log/logger.ts'
import { closeReader, loadMessagesReader } from './open-reader.ts'

type ReadinessState = PhotonReadinessResult['state']

const log = logger.child({ service: 'PhotonReadiness' })
/**
 * A reader stays in here from its opening until a check or a disposal takes it out to close it.
 */
const activeSdks = new Set<MessagesReader>()
let pendingCheck: Promise<PhotonReadinessResult> | undefined

/** Whether the Messages database can be read at this moment. Never fails; callers at the same time share one check. */
export function checkPhotonReadiness(): Promise<PhotonReadinessResult> {
  pendingCheck ??= performPhotonReadinessCheck()
    .then(toResult)
    .finally(() => (pendingCheck = undefined))
  return pendingCheck
}

export async function disposePhotonReadiness(): Promise<void> {
  await Promise.all([...activeSdks].map(closeTrackedSdk))
}

async function performPhotonReadinessCheck(): Promise<ReadinessState> {
  if (hostPlatform() !== 'darwin') return 'unsupported-platform'
  const messages = await loadMessagesReader().catch((error: unknown) => log.warn('Photon module failed to load: %s', errorName(error)))
  if (!messages) return 'initialization-error'

  // Defined here because the error class comes with the module that was just loaded. An
  // unsupported platform is an expected state and is not logged.
  const failed = (line: string, error: unknown): ReadinessState => {
    if (error instanceof messages.MessagesReaderError && error.code === 'PLATFORM') return 'unsupported-platform'
    log.warn(line, errorName(error))
    return 'initialization-error'
  }

  let path: string
  try {
    path = messages.getDefaultDatabasePath()
  } catch (error) {
    return failed('Unable to resolve the Messages database path: %s', error)
  }

  // The plain file is tried first, because its system error code tells a lack of permission from a
  // broken database.
  const access = await checkAccess(path)
  if (access !== 'ready') return access

  let reader: MessagesReader | undefined
  try {
    reader = await messages.MessagesReader.open(path)
    activeSdks.add(reader)
    // Opening is not taken as proof; only a query that succeeds makes the state "ready".
    await reader.getMessages({ limit: 1 })
    return 'ready'
  } catch (error) {
    return failed('Photon readiness query failed: %s', error)
  } finally {
    if (reader) await closeTrackedSdk(reader)
  }
}

async function checkAccess(path: string): Promise<ReadinessState> {
  try {
    await (await open(path, 'r')).close()
    return 'ready'
  } catch (error) {
    // An error without a code becomes "unknown", which is no permission error and ends as an
    // initialization error.
    const { code = 'unknown' } = error as NodeJS.ErrnoException
    if (isPermissionDeniedError(code)) return 'permission-required'
    log.warn('Messages database access check failed: %s', code)
    return 'initialization-error'
  }
}

/** Without Full Disk Access the file may also seem not to be there. */
function isPermissionDeniedError(code: string): boolean {
  return ['ENOENT', 'EACCES', 'EPERM'].includes(code)
}

/**
 * Removing the reader from the set succeeds only once, so a check and a disposal at the same time
 * can't both close it.
 */
async function closeTrackedSdk(reader: MessagesReader): Promise<void> {
  if (activeSdks.delete(reader)) await closeReader(reader, log, 'Photon')
}

function toResult(state: ReadinessState): PhotonReadinessResult {
  return { state, checkedAt: new Date().toISOString() }
}
