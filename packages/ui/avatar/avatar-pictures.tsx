/*
 * Draws the picture part of an avatar in three ways: for people, for companies and for things
 * shown by an icon. The first two give the frame an image and a fallback, which holds an initial,
 * or an icon where no letter is found. Its colours come from a hash of the name, so they stay the
 * same from one render to the next. The third has no image, so its fallback always shows.
 */
import { Building2, CircleDollarSign, SendHorizontal, User } from 'lucide-react'
import type { ComponentType, ReactNode } from 'react'
import { cn } from '../cn.ts'
import { KiroaLogoFull } from '../logo/kiroa-logo.tsx'
import { avatarColorStyle } from './avatar-colors.ts'
import { AvatarFallback, AvatarImage, AvatarRoot } from './avatar-frame.tsx'
import { avatarCorners, sizeConfig, type AvatarSize, type AvatarType } from './avatar-sizes.ts'
import { getLogoUrl } from './logo-url.ts'
import { buildPersonDisplayName, getAvatarInitials } from './person-name.ts'

interface PictureProps {
  size?: AvatarSize
  zIndex?: number
  className?: string
}

export interface PersonAvatarInnerProps extends PictureProps {
  display_name?: string | null
  avatar?: string | null
  email?: string | null
}

/** A person's picture, else an initial in the person's colours. */
export function PersonAvatarInner({ display_name, avatar, email, size = 'sm', ...frame }: PersonAvatarInnerProps) {
  // Serves as the image's alt text and as the seed of the colours. With an e-mail the seed is
  // `name|email`, so two people of one name can differ in colour.
  const name = buildPersonDisplayName(display_name)
  // Takes the raw `display_name` rather than `name`: the word "Unknown" would give U and hide the
  // initial of the e-mail.
  const initial = getAvatarInitials({ display_name, email })
  return (
    <AvatarRoot size={size} {...frame}>
      <AvatarImage src={avatar || undefined} alt={name} />
      <AvatarFallback style={avatarColorStyle(email ? `${name}|${email}` : name)}>
        {initial || <User aria-hidden size={sizeConfig[size].glyph} />}
      </AvatarFallback>
    </AvatarRoot>
  )
}

export interface CompanyAvatarInnerProps extends PictureProps {
  display_name?: string | null
  avatar?: string | null
  /** Where there is no picture, the logo service is asked for that of this site. */
  website?: string | null
}

/** A company's logo, else the initial of its name. */
export function CompanyAvatarInner({ display_name, avatar, website, size = 'sm', zIndex, className }: CompanyAvatarInnerProps) {
  // "north wind" gives N. A missing or empty name gives no letter, and the fallback shows the
  // building instead.
  const initial = display_name?.split(' ')[0]?.charAt(0).toUpperCase()
  // Set on the frame and the fallback alike, since both are round by default. Companies have the
  // same corners at any size.
  const corners = avatarCorners('company')
  return (
    <AvatarRoot size={size} zIndex={zIndex} className={cn(corners, className)}>
      <AvatarImage
        src={avatar || getLogoUrl({ website: website ?? undefined }) || undefined}
        alt={display_name ?? ''}
        className="object-contain"
      />
      <AvatarFallback className={corners} style={avatarColorStyle(display_name ?? undefined)}>
        {initial || <Building2 aria-hidden size={14} />}
      </AvatarFallback>
    </AvatarRoot>
  )
}

export interface GlyphAvatarProps extends PictureProps {
  type: Exclude<AvatarType, 'person' | 'company'>
  /** The icon of the type "icon", which is nothing without one. */
  icon?: ComponentType<{ size?: number | string; 'aria-hidden'?: boolean }>
}

/** The picture of what has no face: always an icon. */
export function GlyphAvatar({ type, icon: Icon, size = 'sm', zIndex, className }: GlyphAvatarProps) {
  const { glyph, systemMark } = sizeConfig[size]
  // Returns before a frame is drawn, since `content` below would be undefined and leave the frame
  // empty.
  if (type === 'icon' && !Icon) return null
  const looks: Record<GlyphAvatarProps['type'], { colors: string; content: ReactNode }> = {
    opportunity: { colors: 'bg-tertiary text-secondary', content: <CircleDollarSign aria-hidden size={glyph} /> },
    sequence: {
      colors: 'bg-(--color-ui-avatar-pink-background) text-(--color-ui-avatar-pink-label)',
      content: <SendHorizontal aria-hidden size={glyph} />
    },
    icon: { colors: 'bg-tertiary text-primary', content: Icon && <Icon aria-hidden size={glyph} /> },
    system: {
      colors: 'bg-button-default-default text-inverse',
      content: <KiroaLogoFull width={systemMark} height={systemMark} className="text-inverse" />
    }
  }
  const { colors, content } = looks[type]
  const corners = avatarCorners(type, size)
  return (
    <AvatarRoot size={size} zIndex={zIndex} className={cn(corners, className)}>
      <AvatarFallback className={cn(corners, colors)}>{content}</AvatarFallback>
    </AvatarRoot>
  )
}
