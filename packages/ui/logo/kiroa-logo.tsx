import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'

/** The product's mark, a K, on a square of 16 units. */
const MARK =
  'M1 0h2.6a1 1 0 0 1 1 1v14a1 1 0 0 1-1 1H1a1 1 0 0 1-1-1V1a1 1 0 0 1 1-1Z' +
  'M6.2 7.2V5.7A5.7 5.7 0 0 1 11.9 0H16a7.2 7.2 0 0 1-7.2 7.2Z' +
  'M6.2 8.8h2.6A7.2 7.2 0 0 1 16 16h-4.1a5.7 5.7 0 0 1-5.7-5.7Z'

/** The strokes of the letters "Kiroa". */
const WORD =
  'M93 33v30M114 33 94 52M101 45.5 114 63M129 42v21M144 42v21M144 52c0-6 3.5-10 9.5-10' +
  'M188 52a11 11 0 1 1-22 0 11 11 0 0 1 22 0ZM221 52a11 11 0 1 1-22 0 11 11 0 0 1 22 0ZM221 52v11'

/** The mark with the name beside it. The view box "20 20 56 56" shows the mark alone. */
export function KiroaLogo(props: ComponentProps<'svg'>) {
  return (
    <svg role="img" aria-label="Kiroa" viewBox="0 0 248 96" fill="currentColor" {...props}>
      <path d={MARK} transform="translate(24 24) scale(3)" />
      <path d={WORD} fill="none" stroke="currentColor" strokeWidth={6} strokeLinecap="round" strokeLinejoin="round" />
      <circle cx={129} cy={33.6} r={3.6} />
    </svg>
  )
}

/** The mark alone, centred in its box. */
export function KiroaLogoFull({ width = 83, height = 20, className, ...props }: ComponentProps<'svg'>) {
  return (
    <svg
      aria-hidden
      viewBox="0 0 16 16"
      fill="currentColor"
      width={width}
      height={height}
      className={cn('text-primary', className)}
      {...props}
    >
      <path d={MARK} />
    </svg>
  )
}
