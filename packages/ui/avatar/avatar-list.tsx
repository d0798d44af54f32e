/*
 * Turns four kinds of records into one shape of avatar props, draws the first few as overlapping
 * pictures and counts the rest in a chip at the end. `type` decides both how the records are read
 * and which corners the chip gets, so the chip matches the pictures beside it.
 */
import { translate } from '#packages/i18n/index.ts'
import { cn } from '../cn.ts'
import { avatarCorners, avatarVariants, type AvatarSize } from './avatar-sizes.ts'
import { Avatar, type AvatarProps } from './avatar.tsx'
import { buildPersonDisplayNameOrNull, type AvatarPerson } from './person-name.ts'

/**
 * `entriesOf` maps `name` and `logoUrl` to the `display_name` and `avatar` that `Avatar` takes.
 */
export interface AvatarCompany {
  name?: string | null
  logoUrl?: string | null
  website?: string | null
}

export interface AvatarNamedRecord {
  display_name?: string | null
}

export type AvatarListProps = (
  | { type: 'person'; persons: AvatarPerson[] }
  | { type: 'company'; companies: AvatarCompany[] }
  | { type: 'opportunity'; opportunities: AvatarNamedRecord[] }
  | { type: 'sequence'; sequences: AvatarNamedRecord[] }
) & {
  /** More than these become a number. */
  maxAvatars?: number
  size?: AvatarSize
  /** A ring in the colour of the page, which sets overlapping pictures apart. */
  showBorder?: boolean
  /** Pulls the row outwards on that side. */
  noLeftPadding?: boolean
  noRightPadding?: boolean
}

/** A row of overlapping pictures, with the number of those that found no place. */
export function AvatarList({
  maxAvatars = 3,
  size = 'sm',
  showBorder = true,
  noLeftPadding = false,
  noRightPadding = false,
  ...list
}: AvatarListProps) {
  const entries = entriesOf(list)
  const shown = entries.slice(0, maxAvatars)
  // With four entries and the default of 3, three are shown and the chip reads +1. With
  // `maxAvatars` 0 nothing is shown, and the chip stays away too.
  const hiddenCount = entries.length - shown.length
  const isTiny = size === 'xxs'
  const ring = showBorder && cn(isTiny ? 'ring-1' : 'ring-2', 'ring-(--background-primary)')
  // Later pictures lie over earlier ones: three get the z-indexes 1 to 3, and the chip gets 4. The
  // records share no id field, so the position serves as the key.
  return (
    <div className={cn('flex items-center', isTiny ? '-space-x-1' : '-space-x-2', noLeftPadding && '-ml-2', noRightPadding && '-mr-2')}>
      {shown.map((entry, index) => (
        <Avatar key={index} type={list.type} {...entry} size={size} showName={false} zIndex={index + 1} avatarClassName={cn(ring)} />
      ))}
      {shown.length > 0 && hiddenCount > 0 && (
        <span
          role="img"
          aria-label={translate('pkg-ui:avatarList.moreCount', '{{n}} more', { n: hiddenCount })}
          style={{ zIndex: shown.length + 1 }}
          className={cn(
            avatarVariants({ size }),
            'items-center justify-center bg-(--color-ui-avatar-neutral-background) font-medium text-(--color-ui-avatar-neutral-label)',
            size === 'lg' && 'text-small',
            size === 'xl' && 'text-large',
            avatarCorners(list.type, size),
            ring
          )}
        >
          +{hiddenCount}
        </span>
      )}
    </div>
  )
}

function entriesOf(list: AvatarListProps): Pick<AvatarProps, 'display_name' | 'avatar' | 'website' | 'email'>[] {
  switch (list.type) {
    case 'person':
      // Null is kept for a person without a name, so the picture can take its initial from the
      // e-mail; the word "Unknown" would give U.
      return list.persons.map(({ display_name, first_name, last_name, avatar, email }) => ({
        display_name: buildPersonDisplayNameOrNull(display_name, first_name, last_name),
        avatar,
        email
      }))
    case 'company':
      return list.companies.map(({ name, logoUrl, website }) => ({ display_name: name, avatar: logoUrl, website }))
    case 'opportunity':
      return list.opportunities.map(({ display_name }) => ({ display_name }))
    case 'sequence':
      return list.sequences.map(({ display_name }) => ({ display_name }))
  }
}
