import { translate } from '#packages/i18n/index.ts'

/** What a picker says of a screen or window that only the desktop can show: it asks its user which one, or lacks the part that would. */
export function portalNote(portal: 'asks' | 'missing' | undefined): string | undefined {
  if (portal === 'asks') return translate('desktop:windowCapture.desktopAsks', 'Your desktop will ask which one')
  if (portal === 'missing') return translate('desktop:windowCapture.portalMissing', 'Needs xdg-desktop-portal for your desktop')
  return undefined
}
