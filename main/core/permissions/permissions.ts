import { hostPlatform } from '#native/host/host-platform.ts'
import { linuxSystem } from './linux-system.ts'
import { MacPermissions } from './mac-permissions.ts'
import { MacStandIn } from './mac-stand-in.ts'
import type { NativePermissions } from './native-permissions.ts'
import { simulatedPermissions } from './simulated-permissions.ts'
import { WindowsPermissions } from './windows-permissions.ts'

/** The permissions of this edition of the app. */
export const permissions: NativePermissions =
  hostPlatform() === 'darwin'
    ? new MacPermissions(new MacStandIn(simulatedPermissions()))
    : new WindowsPermissions(linuxSystem, simulatedPermissions())
