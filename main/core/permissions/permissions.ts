import { hostPlatform } from '#native/host/host-platform.ts'
import { linuxSystem } from './linux-system.ts'
import { MacPermissions, type MacSystem } from './mac-permissions.ts'
import { MacStandIn } from './mac-stand-in.ts'
import type { NativePermissions } from './native-permissions.ts'
import { simulatedPermissions } from './simulated-permissions.ts'
import { WindowsPermissions } from './windows-permissions.ts'

/** What the macOS edition asks of its system. */
export const macSystem: MacSystem = new MacStandIn(simulatedPermissions())

/** The permissions of this edition of the app. */
export const permissions: NativePermissions =
  hostPlatform() === 'darwin' ? new MacPermissions(macSystem) : new WindowsPermissions(linuxSystem, simulatedPermissions())
