/*
 * Shows the design tokens as swatches and samples: surfaces, text colours, text sizes and shadows.
 * Each list of names is mapped to one row, so a new token needs only a new entry. Colours are
 * reached through CSS variables, sizes and shadows through class names.
 */
import { cn } from '../../cn.ts'
import { Specimen } from '../specimen.tsx'

/**
 * Each name completes a variable: `overlay` becomes `var(--background-overlay)`. A name without
 * such a variable draws a swatch with no fill, and no error.
 */
const surfaces = ['primary', 'secondary', 'tertiary', 'quaternary', 'dark', 'navigation', 'overlay', 'error', 'success', 'warning']
const texts = ['primary', 'secondary', 'placeholder', 'link', 'error', 'success', 'warning', 'ai']
/**
 * Written as whole class names because Tailwind finds classes by scanning the source text. The
 * prefix is cut only for the caption: `text-x-small` reads "x-small".
 */
const sizes = ['text-x-small', 'text-table-cell', 'text-small', 'text-large', 'text-x-large']
const shadows = ['shadow-xs', 'shadow-sm', 'shadow-md', 'shadow-lg', 'shadow-xl', 'shadow-2xl']

export default function Tokens() {
  return (
    <>
      <Specimen title="Surfaces">
        {surfaces.map((name) => (
          <figure key={name} className="w-24">
            <div className="h-12 rounded-card border" style={{ background: `var(--background-${name})` }} />
            <figcaption className="mt-1 text-x-small text-secondary">{name}</figcaption>
          </figure>
        ))}
      </Specimen>
      <Specimen title="Text">
        {texts.map((name) => (
          <span key={name} style={{ color: `var(--text-${name})` }}>
            {name}
          </span>
        ))}
      </Specimen>
      <Specimen title="Sizes" className="items-baseline">
        {sizes.map((size) => (
          <span key={size} className={size}>
            {size.replace('text-', '')}
          </span>
        ))}
      </Specimen>
      <Specimen title="Shadows" className="gap-8 pb-4">
        {shadows.map((shadow) => (
          <div key={shadow} className={cn('grid size-20 place-content-center rounded-container border bg-overlay text-x-small', shadow)}>
            {shadow.replace('shadow-', '')}
          </div>
        ))}
      </Specimen>
    </>
  )
}
