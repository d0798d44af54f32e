import { translate } from '#packages/i18n/index.ts'

export interface AvatarPerson {
  display_name?: string | null
  first_name?: string | null
  last_name?: string | null
  /** The address of a picture. */
  avatar?: string | null
  email?: string | null
}

/** A person's name as it is shown, if there is any. */
export function buildPersonDisplayNameOrNull(displayName?: string | null, firstName?: string | null, lastName?: string | null) {
  if (displayName) return displayName
  return firstName || lastName ? `${firstName ?? ''} ${lastName ?? ''}`.trim() : null
}

/** A person's name as it is shown, or "Unknown". */
export function buildPersonDisplayName(displayName?: string | null, firstName?: string | null, lastName?: string | null): string {
  return buildPersonDisplayNameOrNull(displayName, firstName, lastName) ?? translate('pkg-ui:avatarUtils.unknown', 'Unknown')
}

/** The letter or two that stand for a person without a picture; empty if nothing is known. */
export function getAvatarInitials(
  { display_name, first_name, last_name, email }: Omit<AvatarPerson, 'avatar'>,
  combineFirstLast = false
): string {
  const names = combineFirstLast ? [first_name, last_name] : [first_name]
  const initials = names.map((name) => name?.charAt(0) ?? '').join('')
  return (display_name?.charAt(0) || initials || email?.charAt(0) || '').toUpperCase()
}
