/*
 * Draws the logos of meeting services as inline SVG for React. Three of them carry fixed fills, so
 * a text colour set around them changes nothing; the fourth goes through the factory of the icon
 * set and draws its lines in the current text colour. The three coloured marks set neither a size
 * nor an accessible name and pass their props on to the svg element, so whoever renders them gives
 * both.
 */
import { createLucideIcon } from 'lucide-react'
import type { ComponentProps } from 'react'

/**
 * The drawing is wider than high. In a square box the browser scales it by the width and centres
 * it: at 14 pixels the scale is 14 / 87.5 = 0.16, so the mark is about 11.5 pixels high with a
 * little space above and below.
 */
export function GoogleMeetMark(props: ComponentProps<'svg'>) {
  // The props come after viewBox, so a caller can add a class or ARIA attributes, but a viewBox of
  // its own would replace this one and crop or shift the paths.
  return (
    <svg viewBox="0 0 87.5 72" {...props}>
      <path fill="#00832d" d="m49.5 36 8.53 9.75 11.47 7.33 2-17.02-2-16.64-11.69 6.44z" />
      <path fill="#0066da" d="M0 51.5V66c0 3.315 2.685 6 6 6h14.5l3-10.96-3-9.54-9.95-3z" />
      <path fill="#e94235" d="M20.5 0 0 20.5l10.55 3 9.95-3 2.95-9.41z" />
      <path fill="#2684fc" d="M20.5 20.5H0v31h20.5z" />
      <path
        fill="#00ac47"
        d="M82.6 8.68 69.5 19.42v33.66l13.16 10.79c1.97 1.54 4.85.135 4.85-2.37V11c0-2.535-2.945-3.925-4.91-2.32zM49.5 36v15.5h-29V72h43c3.315 0 6-2.685 6-6V53.08z"
      />
      <path fill="#ffba00" d="M63.5 0h-43v20.5h29V36l20-16.57V6c0-3.315-2.685-6-6-6z" />
    </svg>
  )
}

/**
 * The circle has the radius 12 in a box of 24, so it touches all four sides. SVG paints in
 * document order, so the white camera has to follow the circle or it would be covered.
 */
export function ZoomMark(props: ComponentProps<'svg'>) {
  return (
    <svg viewBox="0 0 24 24" {...props}>
      <circle cx={12} cy={12} r={12} fill="#2d8cff" />
      <path
        fill="#fff"
        d="M5 8.600c0-.33.27-.6.6-.6h6.800a2.6 2.6 0 0 1 2.6 2.600v4.800c0 .33-.27.6-.6.6H7.600A2.6 2.6 0 0 1 5 13.400Zm10.7 2.1 2.7-2c.25-.18.6 0 .6.3v6c0 .3-.35.48-.6.3l-2.7-2Z"
      />
    </svg>
  )
}

/**
 * Overlapping shapes make up this mark, and their order is their depth: first the figure at the
 * back, then the one in front, then the square, and last the white letter on it.
 */
export function MicrosoftTeamsMark(props: ComponentProps<'svg'>) {
  return (
    <svg viewBox="0 0 2228.833 2073.333" {...props}>
      <g fill="#5059c9">
        <path d="M1554.637 777.5h575.713c54.391 0 98.483 44.092 98.483 98.483v524.398c0 199.901-162.051 361.952-361.952 361.952h-1.711c-199.901.028-361.975-162-362.004-361.901V828.971c.001-28.427 23.045-51.471 51.471-51.471z" />
        <circle cx={1943.75} cy={440.583} r={233.25} />
      </g>
      <g fill="#7b83eb">
        <circle cx={1218.083} cy={336.917} r={336.917} />
        <path d="M1667.323 777.5H717.01c-53.743 1.33-96.257 45.931-95.01 99.676v598.105c-7.505 322.519 247.657 590.16 570.167 598.053 322.51-7.893 577.671-275.534 570.167-598.053V877.176c1.245-53.745-41.268-98.346-95.011-99.676z" />
      </g>
      <rect y={466.5} width={1140.333} height={1140.333} rx={95} fill="#4b53bc" />
      <path fill="#fff" d="M820.211 828.193h-189.97v517.297h-121.03V828.193H320.123V727.844h500.088z" />
    </svg>
  )
}

/** The icon set has lost its marks of companies. */
export const SlackGlyph = createLucideIcon('slack', [
  ['rect', { width: 3, height: 8, x: 13, y: 2, rx: 1.5, key: 'top' }],
  ['path', { d: 'M19 8.5V10h1.5A1.5 1.5 0 1 0 19 8.5', key: 'top-end' }],
  ['rect', { width: 3, height: 8, x: 8, y: 14, rx: 1.5, key: 'bottom' }],
  ['path', { d: 'M5 15.5V14H3.5A1.5 1.5 0 1 0 5 15.5', key: 'bottom-end' }],
  ['rect', { width: 8, height: 3, x: 14, y: 13, rx: 1.5, key: 'right' }],
  ['path', { d: 'M15.5 19H14v1.5a1.5 1.5 0 1 0 1.5-1.5', key: 'right-end' }],
  ['rect', { width: 8, height: 3, x: 2, y: 8, rx: 1.5, key: 'left' }],
  ['path', { d: 'M8.5 5H10V3.5A1.5 1.5 0 1 0 8.5 5', key: 'left-end' }]
])
