import { translate } from '#packages/i18n/index.ts'
import { memo, type ComponentProps, type ReactNode } from 'react'
import { cn } from '../cn.ts'
import { CompanyAvatarInner, GlyphAvatar, PersonAvatarInner, type GlyphAvatarProps } from './avatar-pictures.tsx'
import { sizeConfig, type AvatarSize, type AvatarType } from './avatar-sizes.ts'

export interface AvatarProps extends Omit<ComponentProps<'div'>, 'children'> {
  type?: AvatarType
  display_name?: string | null
  /** The address of a picture, for a person or a company. */
  avatar?: string | null
  /** A company's site, by which its logo is found. */
  website?: string | null
  email?: string | null
  icon?: GlyphAvatarProps['icon']
  size?: AvatarSize
  showAvatar?: boolean
  showName?: boolean
  /** Puts "Me" before the name. */
  isCurrentUser?: boolean
  /** Follows the name on its line. */
  nameSuffix?: ReactNode
  /** A second line under the name. */
  description?: ReactNode
  maxWidth?: number | string
  avatarClassName?: string
  nameClassName?: string
  zIndex?: number
}

/** The picture of a person, a company or a thing, with its name beside it. Lists draw many, so it redraws only when it changes. */
export const Avatar = memo(function RawAvatar({
  type = 'person',
  display_name,
  avatar,
  website,
  email,
  icon,
  size = 'sm',
  showAvatar = true,
  showName = true,
  isCurrentUser = false,
  nameSuffix,
  description,
  maxWidth,
  className,
  avatarClassName,
  nameClassName,
  zIndex,
  style,
  ...props
}: AvatarProps) {
  const frame = { size, zIndex, className: avatarClassName }
  return (
    <div className={cn('flex min-w-0 items-center gap-2', showName && 'w-full', className)} style={{ maxWidth, ...style }} {...props}>
      {showAvatar &&
        (type === 'person' ? (
          <PersonAvatarInner display_name={display_name} avatar={avatar} email={email} {...frame} />
        ) : type === 'company' ? (
          <CompanyAvatarInner display_name={display_name} avatar={avatar} website={website} {...frame} />
        ) : (
          <GlyphAvatar type={type} icon={icon} {...frame} />
        ))}
      {showName && (
        <div className="flex min-w-0 flex-col">
          <div className="flex min-w-0 items-center gap-1">
            <Name
              type={type}
              display_name={display_name}
              isCurrentUser={isCurrentUser}
              className={cn(sizeConfig[size].name, nameClassName)}
            />
            {nameSuffix}
          </div>
          {description && <div className="truncate text-x-small text-secondary">{description}</div>}
        </div>
      )}
    </div>
  )
})

function Name({
  type,
  display_name,
  isCurrentUser,
  className
}: Required<Pick<AvatarProps, 'type' | 'isCurrentUser'>> & Pick<AvatarProps, 'display_name' | 'className'>) {
  if (isCurrentUser) {
    const me = translate('pkg-ui:avatar.me', 'Me')
    return <span className={cn('truncate font-medium', className)}>{display_name ? `${me} (${display_name})` : me}</span>
  }
  if (display_name) return <span className={cn('truncate font-medium', className)}>{display_name}</span>
  return (
    <span className={cn('truncate font-normal text-secondary', className)}>
      {translate('pkg-ui:avatar.unnamed', 'Unnamed {{type}}', { type })}
    </span>
  )
}
