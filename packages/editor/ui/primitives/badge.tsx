/*
 * Draws small labels as a `div` whose look reaches the style sheet through data attributes. The
 * shortcut badge joins its key labels into one text and draws it in a plain badge with the
 * defaults.
 */
import type { ComponentProps } from 'react'
import { joinClassNames } from '../join-class-names.ts'
import { shortcutKeyLabels } from '../keyboard/shortcut-labels.ts'

interface BadgeProps extends ComponentProps<'div'> {
  variant?: 'ghost' | 'gray' | 'green' | 'yellow' | 'red' | 'brand'
  size?: 'default' | 'small' | 'large'
  appearance?: 'default' | 'emphasized' | 'subdued'
  trimText?: boolean
}

/**
 * The caller's other props are spread last, so a data attribute given by hand replaces the one set
 * here.
 */
export function Badge({ variant, size = 'default', appearance = 'default', trimText = false, className, ...props }: BadgeProps) {
  return (
    <div
      className={joinClassNames('editor-badge', className)}
      data-style={variant}
      data-size={size}
      data-appearance={appearance}
      data-text-trim={trimText ? 'on' : 'off'}
      {...props}
    />
  )
}

export function ShortcutBadge({ shortcutKeys }: { shortcutKeys: string }) {
  return <Badge>{shortcutKeyLabels({ shortcutKeys }).join('')}</Badge>
}
