import { cva, type VariantProps } from 'class-variance-authority'

/** The frame of an avatar, which is round unless told otherwise, with the size of the initials in it. */
export const avatarVariants = cva('relative flex shrink-0 overflow-hidden rounded-full', {
  variants: {
    size: {
      xxs: 'size-4 text-[0.5rem]',
      xs: 'size-5 text-[0.625rem]',
      sm: 'size-5 text-[0.625rem]',
      md: 'size-8 text-x-small',
      lg: 'size-10 text-large',
      xl: 'size-12 text-x-large',
      xxl: 'size-14 text-x-large',
      xxxl: 'size-16 text-x-large'
    }
  },
  defaultVariants: { size: 'sm' }
})

export type AvatarSize = NonNullable<VariantProps<typeof avatarVariants>['size']>

/** What stands in or beside the frame: the class of the name, and the pixels of an icon and of the product's mark. */
export const sizeConfig: Record<AvatarSize, { name: string; glyph: number; systemMark: number }> = {
  xxs: { name: 'text-x-small', glyph: 8, systemMark: 10 },
  xs: { name: 'text-x-small', glyph: 12, systemMark: 11 },
  sm: { name: 'text-x-small', glyph: 12, systemMark: 12 },
  md: { name: 'text-x-small', glyph: 16, systemMark: 16 },
  lg: { name: 'text-large', glyph: 20, systemMark: 20 },
  xl: { name: 'text-x-large', glyph: 24, systemMark: 24 },
  xxl: { name: 'text-x-large', glyph: 24, systemMark: 28 },
  xxxl: { name: 'text-x-large', glyph: 28, systemMark: 32 }
}

export type AvatarType = 'person' | 'company' | 'opportunity' | 'sequence' | 'icon' | 'system'

/** Only people are round. */
export function isCircularAvatarType(type: AvatarType): boolean {
  return type === 'person'
}

/** The corners of an avatar, so that a picture, its fallback and a chip beside it agree. */
export function avatarCorners(type: AvatarType, size: AvatarSize = 'sm'): string {
  if (isCircularAvatarType(type)) return 'rounded-full'
  if (type === 'company') return 'rounded-sm'
  return ['xxs', 'xs', 'sm', 'md'].includes(size) ? 'rounded-md' : 'rounded-lg'
}
