import { app } from '#native/shell/app.ts'
import type { PermissionsStatus } from '#shared/permissions/permissions-status.ts'

/**
 * Answers that a test run gives in place of the machine's, such as KIROA_PERMISSIONS='{"microphone":"denied"}'. A build for
 * users has none.
 */
export function simulatedPermissions(): Partial<PermissionsStatus> {
  const answers = process.env.KIROA_PERMISSIONS
  return app.isPackaged || !answers ? {} : (JSON.parse(answers) as Partial<PermissionsStatus>)
}
