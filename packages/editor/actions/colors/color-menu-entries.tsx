import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { ActionButtonProps } from '../action-button.tsx'
import { ColorHighlightButton } from './color-highlight.tsx'
import { findColorOption, HIGHLIGHT_COLORS, TEXT_COLORS } from './color-tables.ts'
import { ColorTextButton } from './color-text.tsx'
import { useRecentColors, type RecentColor } from './use-recent-colors.ts'

const TABLES = { text: TEXT_COLORS, highlight: HIGHLIGHT_COLORS }

/** The groups of a block menu's colours, with their titles looked up in the menu's own scope. */
export function useColorMenuGroups(scope: string): { title: string; colors: RecentColor[] }[] {
  // As they were at the opening, so that no entry moves away under the pointer.
  const [recent] = useState(useRecentColors().recentColors)
  const allOf = (type: RecentColor['type']) => TABLES[type].map((color) => ({ ...color, type }))

  return [
    {
      title: translate(`pkg-editor:${scope}.recentColors`, 'Recent colors'),
      colors: recent.map(({ type, value }) => ({ ...findColorOption(value, TABLES[type]), type }))
    },
    { title: translate(`pkg-editor:${scope}.textColor`, 'Text color'), colors: allOf('text') },
    { title: translate(`pkg-editor:${scope}.highlightColor`, 'Highlight color'), colors: allOf('highlight') }
  ].filter(({ colors }) => colors.length > 0)
}

/** A colour with its name. Once applied, it is a recent one. */
export function ColorMenuButton({ color, ...rest }: Omit<ActionButtonProps, 'color'> & { color: RecentColor }) {
  const { addRecentColor } = useRecentColors()
  const props = { text: color.label, showTooltip: false, onApplied: () => addRecentColor(color), ...rest }
  return color.type === 'text' ? (
    <ColorTextButton textColor={color.value} {...props} />
  ) : (
    <ColorHighlightButton highlightColor={color.value} {...props} />
  )
}
