import type { ComponentType } from 'react'

/** An icon that a control draws at its own size: any icon of `lucide-react`, or an SVG of ours that takes these. */
export type IconView = ComponentType<{ className?: string; 'aria-hidden'?: boolean }>
