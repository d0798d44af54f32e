/*
 * Draws a line between items. A decorative one has the role `none` and means nothing to a screen
 * reader; any other is a `separator`, which counts as horizontal unless told otherwise, so only
 * vertical is written out.
 */
import type { ComponentProps } from 'react'
import { joinClassNames } from '../join-class-names.ts'
import type { Orientation } from './styled-div.tsx'

export type SeparatorProps = ComponentProps<'div'> & { decorative?: boolean; orientation?: Orientation }

export function Separator({ decorative, orientation = 'vertical', className, ...props }: SeparatorProps) {
  return (
    <div
      className={joinClassNames('editor-separator', className)}
      data-orientation={orientation}
      role={decorative ? 'none' : 'separator'}
      aria-orientation={!decorative && orientation === 'vertical' ? 'vertical' : undefined}
      {...props}
    />
  )
}
