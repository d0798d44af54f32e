import { useRef } from 'react'
import { useMenuKeyboardNavigation } from '../../ui/keyboard/use-menu-keyboard-navigation.ts'

/** The keys of a panel of swatches: they mark one, and Enter presses it. Answers the props of the panel and of each swatch. */
export function useSwatchNavigation(items: readonly unknown[]) {
  const containerRef = useRef<HTMLDivElement>(null)
  const { selectedIndex } = useMenuKeyboardNavigation({
    containerRef,
    items,
    orientation: 'both',
    onSelect: () => containerRef.current?.querySelector<HTMLElement>('[data-highlighted="true"]')?.click()
  })

  return {
    panelProps: { ref: containerRef, tabIndex: 0 },
    swatchProps: (index: number) => ({ tabIndex: index === selectedIndex ? 0 : -1, 'data-highlighted': index === selectedIndex })
  }
}
