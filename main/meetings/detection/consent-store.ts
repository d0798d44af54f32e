import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { logger } from '../../core/log/logger.ts'

const CONSENT_STORE_BASE = 'HKCU\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\CapabilityAccessManager\\ConsentStore'

export type CaptureCapability = 'microphone' | 'webcam'

const log = logger.child({ service: 'WinMeetingDetector' })
const run = promisify(execFile)

/** The identities of the apps that use a capability now, by the registry of Windows; undefined when it can't be asked. */
export async function queryCapability(capability: CaptureCapability): Promise<string[] | undefined> {
  if (process.platform !== 'win32') return undefined
  try {
    const options = { timeout: 4000, windowsHide: true, maxBuffer: 4 * 2 ** 20 }
    const { stdout } = await run('reg', ['query', `${CONSENT_STORE_BASE}\\${capability}`, '/s'], options)
    return parseActiveCaptureKeys(stdout).map(identityFromLeaf)
  } catch (error) {
    log.debug('reg query %s returned no key/keys: %s', capability, error)
    return undefined
  }
}

/** The last parts of the keys whose app has begun to use the capability and not ended yet. */
export function parseActiveCaptureKeys(output: string): string[] {
  const keys: string[] = []
  let key = ''
  for (const line of output.split('\n').map((text) => text.trim())) {
    if (line.startsWith('HKEY')) key = line.slice(line.lastIndexOf('\\') + 1)
    else if (key && /^LastUsedTimeStop\s+REG_QWORD\s+0x0+$/i.test(line)) keys.push(key)
  }
  return keys
}

/** The key of an ordinary program is its path, with "#" for the backslashes; that of a packaged app is its family name. */
export function identityFromLeaf(leaf: string): string {
  return leaf.includes('#') ? leaf.slice(leaf.lastIndexOf('#') + 1).toLowerCase() : leaf
}
