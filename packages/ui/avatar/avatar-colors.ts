export interface AvatarColorPair {
  background: string
  text: string
}

/** The colours of avatars without a picture. Their order decides who gets which, so it stays. */
export const avatarColors: AvatarColorPair[] = ['blue', 'green', 'orange', 'purple', 'pink', 'neutral'].map((name) => ({
  background: `var(--color-ui-avatar-${name}-background)`,
  text: `var(--color-ui-avatar-${name}-label)`
}))

/** The place in `avatarColors` for a name: the same one on every screen, whatever its case. */
export function getColorIndexFromName(name?: string): number {
  let hash = 0
  for (const unit of (name ?? '').toLowerCase().split('')) {
    // Only the shift works on 32 bits. The sum is never cut, and other screens count on that.
    hash = unit.charCodeAt(0) + ((hash << 5) - hash)
  }
  return Math.abs(hash) % avatarColors.length
}

/** The colours for a name, as styles. */
export function avatarColorStyle(name?: string): { background: string; color: string } {
  const { background, text } = avatarColors[getColorIndexFromName(name)]!
  return { background, color: text }
}
