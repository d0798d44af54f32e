import { execFile } from 'node:child_process'
import { createHmac, randomUUID } from 'node:crypto'
import { promisify } from 'node:util'
import { logger } from '../../core/log/logger.ts'
import { settings } from '../../core/storage.ts'

export const DEVICE_ID_STORE_KEY = 'imessage.device_id'
/** Part of every device id: with another text each Mac would be a new device to the backend. */
const DEVICE_ID_SALT = 'kiroa:desktop:imessage-device-id:v1'
const IOREG_TIMEOUT_MS = 5000
const UUID_PATTERN = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i
const IOPLATFORM_UUID_PATTERN = /"IOPlatformUUID"\s*=\s*"([^"]+)"/

const log = logger.child({ service: 'ImessageHardwareDeviceId' })

/** The id by which the backend knows this Mac, the same after a reinstall wherever the hardware tells its own. */
export async function resolveDeviceId(): Promise<string> {
  const known = (await readStableDeviceId()) ?? settings().get(DEVICE_ID_STORE_KEY)
  if (typeof known === 'string' && known) return known
  const deviceId = randomUUID()
  settings().set(DEVICE_ID_STORE_KEY, deviceId)
  log.warn('Hardware UUID unavailable; using a random iMessage device id')
  return deviceId
}

/** Asks twice: a read that failed by chance would make this Mac another device. */
export async function readStableDeviceId(readHardwareUuid = readMacHardwareUuid): Promise<string | undefined> {
  const hardwareUuid = (await readHardwareUuid()) ?? (await readHardwareUuid())
  return hardwareUuid && deriveDeviceId(hardwareUuid)
}

async function readMacHardwareUuid(): Promise<string | undefined> {
  // The real system, not the edition that is played: only a Mac has the tool.
  if (process.platform !== 'darwin') return undefined
  try {
    const { stdout } = await promisify(execFile)('/usr/sbin/ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'], { timeout: IOREG_TIMEOUT_MS })
    return parseIoPlatformUuid(stdout)
  } catch (error) {
    log.warn('ioreg failed to read the hardware UUID: %s', error instanceof Error ? error.name : 'unknown error')
    return undefined
  }
}

export function parseIoPlatformUuid(ioregOutput: string): string | undefined {
  const value = IOPLATFORM_UUID_PATTERN.exec(ioregOutput)?.[1]
  return value && UUID_PATTERN.test(value) ? value : undefined
}

/** Looks like a version-5 UUID and does not give the hardware's own away. */
function deriveDeviceId(hardwareUuid: string): string {
  const bytes = createHmac('sha256', DEVICE_ID_SALT).update(hardwareUuid.trim().toLowerCase()).digest().subarray(0, 16)
  bytes[6] = (bytes[6]! & 0x0f) | 0x50
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return bytes.toString('hex').replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}
