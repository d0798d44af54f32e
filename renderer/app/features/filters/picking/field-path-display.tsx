/*
 * Shows a field's path as fully as its width allows. The variants are tried from the longest to
 * the shortest in a hidden ruler, before the browser paints, and the index of the first that fits
 * is kept as state. The choice is made again when the area changes its size or the path or label
 * changes.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { cn, ConditionalTooltip, type IconView } from '#packages/ui/index.ts'
import { PATH_SEPARATOR } from '../model/filter-field.ts'
import { observeElementResize } from './observe-element-resize.ts'

interface PathVariant {
  display: string
  /** What stands before the field's label in a shortened variant. */
  prefix: string
  isCompact: boolean
}

/** The ways to write a field's path, from the longest to the shortest. */
export function generateDisplayVariants(parentPath: string[], fieldLabel: string): PathVariant[] {
  const shortened = (prefix: string, isCompact = false) => ({ display: prefix + fieldLabel, prefix, isCompact })
  // For Account and Owner, 0 gives "... > Owner > " and 1 gives "... > ... > ", so the outermost
  // parent gives way first.
  const withDots = (last: number) => parentPath.map((label, index) => (index <= last ? '...' : label) + PATH_SEPARATOR).join('')
  return [
    { display: [...parentPath, fieldLabel].join(PATH_SEPARATOR), prefix: '', isCompact: false },
    ...parentPath.map((_, last) => shortened(withDots(last))),
    ...(parentPath.length > 0 ? [shortened(`${'>'.repeat(parentPath.length)} `, true)] : [])
  ]
}

interface FieldPathDisplayProps {
  parentPath: string[]
  fieldLabel: string
  icon?: IconView
  className?: string
}

/** A field with as much of the way to it as there is room for. */
export function FieldPathDisplay({ parentPath, fieldLabel, icon: Icon, className }: FieldPathDisplayProps) {
  // A caller may pass a new array with the same labels on each render. Comparing the path as text
  // keeps the variants, and so the effect below, from being redone.
  const parents = JSON.stringify(parentPath)
  const variants = useMemo(() => generateDisplayVariants(JSON.parse(parents) as string[], fieldLabel), [parents, fieldLabel])
  const [chosen, setChosen] = useState(0)
  const area = useRef<HTMLSpanElement>(null)
  const ruler = useRef<HTMLSpanElement>(null)

  useLayoutEffect(() => {
    // Belongs to one run of the effect, so new variants are measured even at an unchanged width.
    let lastWidth: number | undefined
    const choose = () => {
      const [width, measuring] = [area.current?.clientWidth, ruler.current]
      if (width === undefined || width === lastWidth || !measuring) return
      lastWidth = width
      const fitting = variants.findIndex(({ display }) => {
        measuring.textContent = display
        return measuring.offsetWidth <= width
      })
      // Emptied so that the page does not hold the path a second time.
      measuring.textContent = ''
      setChosen(fitting < 0 ? variants.length - 1 : fitting)
    }
    choose()
    return observeElementResize(area.current!, choose)
  }, [variants])

  const full = variants[0]!.display
  // After a change to a shorter path the old index may lie past the end for one render. The full
  // path stands in until the effect has chosen.
  const prefix = variants[chosen]?.prefix
  return (
    <ConditionalTooltip show message={full}>
      <span className={cn('flex min-w-0 flex-1 items-center gap-1.5', className)}>
        {Icon && <Icon aria-hidden className="size-3.5! shrink-0 text-secondary" />}
        <span ref={area} className="relative flex min-w-0 flex-1 gap-1 overflow-hidden">
          <span ref={ruler} aria-hidden className="invisible absolute whitespace-nowrap" />
          {prefix && <span className="shrink-0 text-secondary">{prefix.trimEnd()}</span>}
          <span className="truncate">{prefix ? fieldLabel : full}</span>
        </span>
      </span>
    </ConditionalTooltip>
  )
}
