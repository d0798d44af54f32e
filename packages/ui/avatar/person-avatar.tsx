/*
 * Works out one name from a person's fields and hands it to both the tooltip and the avatar, whose
 * written name is switched off.
 */
import { ConditionalTooltip } from '../tooltip/conditional-tooltip.tsx'
import type { AvatarSize } from './avatar-sizes.ts'
import { Avatar } from './avatar.tsx'
import { buildPersonDisplayName, type AvatarPerson } from './person-name.ts'

export interface PersonAvatarProps {
  person: AvatarPerson
  /** Shows the name on hover. */
  withTooltip?: boolean
  size?: AvatarSize
  zIndex?: number
  className?: string
}

/** A person's picture alone. */
export function PersonAvatar({ person, withTooltip = false, size, zIndex, className }: PersonAvatarProps) {
  // A person with no name becomes "Unknown" here, so the picture shows U even where an e-mail is
  // known.
  const name = buildPersonDisplayName(person.display_name, person.first_name, person.last_name)
  return (
    <ConditionalTooltip show={withTooltip} message={name}>
      <Avatar
        display_name={name}
        avatar={person.avatar}
        email={person.email}
        size={size}
        zIndex={zIndex}
        showName={false}
        avatarClassName={className}
      />
    </ConditionalTooltip>
  )
}
