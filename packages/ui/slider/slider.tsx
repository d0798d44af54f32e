/*
 * Builds a slider with one thumb from the Radix parts. One colour choice goes to the track, the
 * range and the thumb, each with its own class table, and Radix handles the dragging, the keys and
 * the value.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import { Slider as SliderPrimitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'
import { FOCUS_RING } from '../focus-ring.ts'

/**
 * The three tables share their colour keys, so a new colour has to be added to each of them.
 */
const trackVariants = cva('relative h-1.5 w-full grow overflow-hidden rounded-full', {
  variants: { color: { default: 'bg-button-default-default/20', light: 'bg-white/20', dark: 'bg-black/20' } },
  defaultVariants: { color: 'default' }
})

const rangeVariants = cva('absolute h-full', {
  variants: { color: { default: 'bg-button-default-default', light: 'bg-white/80', dark: 'bg-black/80' } },
  defaultVariants: { color: 'default' }
})

const thumbVariants = cva(
  ['block size-4 rounded-full border shadow-sm transition-colors data-disabled:pointer-events-none data-disabled:opacity-50', FOCUS_RING],
  {
    variants: {
      color: { default: 'border-button-default-default/50 bg-primary', light: 'border-black/50 bg-white', dark: 'border-white/50 bg-black' }
    },
    defaultVariants: { color: 'default' }
  }
)

/**
 * The color attribute of HTML is a plain string, so it is left out to make room for the named
 * colours.
 */
export interface SliderProps extends Omit<ComponentProps<typeof SliderPrimitive.Root>, 'color'>, VariantProps<typeof thumbVariants> {}

/** A value chosen by dragging a thumb along a track. `light` and `dark` are for pictures and video, whatever the scheme. */
export function Slider({ color, className, 'aria-label': label, 'aria-labelledby': labelId, ...props }: SliderProps) {
  // Radix takes the value as an array with one number for each thumb. As a single thumb is drawn,
  // callers pass one entry, such as [40].
  return (
    <SliderPrimitive.Root className={cn('relative flex w-full touch-none items-center select-none', className)} {...props}>
      <SliderPrimitive.Track className={trackVariants({ color })}>
        <SliderPrimitive.Range className={rangeVariants({ color })} />
      </SliderPrimitive.Track>
      {/* The thumb has the slider's role, so the name belongs to it. */}
      <SliderPrimitive.Thumb aria-label={label} aria-labelledby={labelId} className={thumbVariants({ color })} />
    </SliderPrimitive.Root>
  )
}
