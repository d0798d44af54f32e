import { existsSync } from 'node:fs'
import { join } from 'node:path'

/** Where the desktop's own services are reached. Without one there are none. */
export function sessionBusAddress(): string | undefined {
  const { DBUS_SESSION_BUS_ADDRESS: address, XDG_RUNTIME_DIR: folder } = process.env
  if (address) return address === 'disabled:' ? undefined : address
  return folder && existsSync(join(folder, 'bus')) ? `unix:path=${join(folder, 'bus')}` : undefined
}
