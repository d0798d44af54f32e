import { Avatar as AvatarPrimitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'
import { avatarVariants, type AvatarSize } from './avatar-sizes.ts'

export interface AvatarRootProps extends ComponentProps<typeof AvatarPrimitive.Root> {
  size?: AvatarSize
  /** Where avatars overlap, the higher one lies on top. */
  zIndex?: number
}

/** The frame of a picture and its fallback. */
export function AvatarRoot({ size, zIndex, className, style, ...props }: AvatarRootProps) {
  return <AvatarPrimitive.Root className={cn(avatarVariants({ size }), className)} style={{ zIndex, ...style }} {...props} />
}

/** The picture, which shows only once it has loaded. */
export function AvatarImage({ className, ...props }: ComponentProps<typeof AvatarPrimitive.Image>) {
  return <AvatarPrimitive.Image className={cn('aspect-square size-full object-cover', className)} {...props} />
}

/** Shows while there is no picture. */
export function AvatarFallback({ className, ...props }: ComponentProps<typeof AvatarPrimitive.Fallback>) {
  return (
    <AvatarPrimitive.Fallback
      className={cn('flex size-full items-center justify-center rounded-full bg-tertiary leading-none font-medium', className)}
      {...props}
    />
  )
}
