import type { ComponentProps } from 'react'
import type { Orientation } from './styled-div.tsx'

/** A gap of the given size. Without one, it takes the free room of its row. */
export function Spacer({
  orientation = 'horizontal',
  size,
  style,
  ...props
}: ComponentProps<'div'> & { orientation?: Orientation; size?: string | number }) {
  const [sized, free] = orientation === 'horizontal' ? [{ width: size, height: 1 }, { flex: 1 }] : [{ width: 1, height: size }, {}]
  return <div style={{ ...style, ...(size === undefined ? free : sized) }} {...props} />
}
