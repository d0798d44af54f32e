/*
 * Opens the permission helper for one of two permissions, chosen by the address's hash. Any hash
 * but '#accessibility', or none, means system audio, and only the accessibility case sets the
 * title.
 */
import { translate } from '#packages/i18n/index.ts'
import { startPage } from '../page/start-page.ts'
import { PermissionHelper } from './permission-helper.tsx'

const isAccessibility = location.hash === '#accessibility'
if (isAccessibility) document.title = translate('desktop:permissionHelper.accessibilityWindowTitle', 'Allow Accessibility')
const permission = isAccessibility
  ? translate('desktop:permissionHelper.accessibility', 'Accessibility')
  : translate('desktop:permissionHelper.systemAudio', 'System Audio Recording')

startPage('system-audio-overlay-root', <PermissionHelper permission={permission} />)
