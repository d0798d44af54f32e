/*
 * Draws a row of icon buttons that behaves as one radio group, with the choice itself held by the
 * parent through value and onChange. A click reports the icon at once. Left and Right report the
 * neighbour and move the focus to it, so focus and choice travel together. Just the chosen button
 * is in the tab order, which makes the group a single tab stop.
 */
import { useRef, type KeyboardEvent } from 'react'
import { cn, ConditionalTooltip } from '#packages/ui/index.ts'
import type { AppIcon } from '#shared/preferences/appearance-preferences.ts'
import azure from '../../../../build/app-icons/azure.png'
import cream from '../../../../build/app-icons/cream.png'
import evergreen from '../../../../build/app-icons/evergreen.png'
import midnight from '../../../../build/app-icons/midnight.png'
import violet from '../../../../build/app-icons/violet.png'

const APP_ICONS: readonly { id: AppIcon; label: string; preview: string }[] = [
  { id: 'midnight', label: 'Midnight', preview: midnight },
  { id: 'cream', label: 'Cream', preview: cream },
  { id: 'violet', label: 'Violet', preview: violet },
  { id: 'azure', label: 'Azure', preview: azure },
  { id: 'evergreen', label: 'Evergreen', preview: evergreen }
]

const STEPS: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 }

/** The icons to choose from, side by side. The arrow keys choose too. */
export function AppIconPicker({
  value,
  onChange,
  disabled = false
}: {
  value: AppIcon
  onChange: (icon: AppIcon) => void
  disabled?: boolean
}) {
  const group = useRef<HTMLDivElement>(null)

  function chooseBeside(event: KeyboardEvent, index: number): void {
    const step = STEPS[event.key]
    // Other keys have no step and keep their normal effect, so Tab still leaves the group.
    if (!step) return
    event.preventDefault()
    // Adding the length keeps the remainder from going negative: Left on the first icon gives (0 -
    // 1 + 5) % 5 = 4, the last one, and Right on the last gives 10 % 5 = 0.
    const next = (index + step + APP_ICONS.length) % APP_ICONS.length
    onChange(APP_ICONS[next]!.id)
    // The buttons are found by their place, so they must stay in the order of APP_ICONS with no
    // other button inside the group.
    group.current?.querySelectorAll('button')[next]?.focus()
  }

  return (
    <div ref={group} role="radiogroup" aria-label="App icon" aria-disabled={disabled || undefined} className="flex flex-wrap gap-2 pt-3">
      {APP_ICONS.map(({ id, label, preview }, index) => (
        <ConditionalTooltip key={id} show message={label}>
          <button
            type="button"
            role="radio"
            aria-checked={id === value}
            aria-label={label}
            disabled={disabled}
            tabIndex={id === value ? 0 : -1}
            className={cn(
              'rounded-container p-1 outline-none disabled:opacity-50',
              id === value ? 'ring-2 ring-focus' : 'hover:bg-toggle-hover focus-visible:ring-2 focus-visible:ring-focus'
            )}
            onClick={() => onChange(id)}
            onKeyDown={(event) => chooseBeside(event, index)}
          >
            <img src={preview} alt="" className="size-12" />
          </button>
        </ConditionalTooltip>
      ))}
    </div>
  )
}
