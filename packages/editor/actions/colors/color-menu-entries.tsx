import { Fragment, useState, type ComponentType, type ReactElement } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { ButtonGroup } from '../../ui/primitives/button.tsx'
import { CardGroupLabel } from '../../ui/primitives/card.tsx'
import { Separator } from '../../ui/primitives/separator.tsx'
import type { ActionButtonProps } from '../action-button.tsx'
import { ColorHighlightButton } from './color-highlight.tsx'
import { findColorOption, HIGHLIGHT_COLORS, TEXT_COLORS } from './color-tables.ts'
import { ColorTextButton } from './color-text.tsx'
import { useRecentColors, type RecentColor } from './use-recent-colors.ts'

const TABLES = { text: TEXT_COLORS, highlight: HIGHLIGHT_COLORS }

/** The colours in a block's menu. `Item` makes a button an entry of that menu, and `scope` is where the menu's texts lie. */
export function ColorMenuEntries({ scope, Item }: { scope: string; Item: ComponentType<{ children: ReactElement }> }) {
  // As they were at the opening, so that no entry moves away under the pointer.
  const [recent] = useState(useRecentColors().recentColors)
  const allOf = (type: RecentColor['type']) => TABLES[type].map((color) => ({ ...color, type }))
  const groups = [
    {
      title: translate(`pkg-editor:${scope}.recentColors`, 'Recent colors'),
      colors: recent.map(({ type, value }) => ({ ...findColorOption(value, TABLES[type]), type }))
    },
    { title: translate(`pkg-editor:${scope}.textColor`, 'Text color'), colors: allOf('text') },
    { title: translate(`pkg-editor:${scope}.highlightColor`, 'Highlight color'), colors: allOf('highlight') }
  ].filter(({ colors }) => colors.length > 0)

  return groups.map(({ title, colors }, index) => (
    <Fragment key={title}>
      {index > 0 && <Separator orientation="horizontal" />}
      <CardGroupLabel>{title}</CardGroupLabel>
      <ButtonGroup aria-label={title}>
        {colors.map((color) => (
          <Item key={color.type + color.value}>
            <ColorMenuButton color={color} />
          </Item>
        ))}
      </ButtonGroup>
    </Fragment>
  ))
}

/** A colour with its name. Once applied, it is a recent one. */
function ColorMenuButton({ color, ...rest }: Omit<ActionButtonProps, 'color'> & { color: RecentColor }) {
  const { addRecentColor } = useRecentColors()
  const props = { text: color.label, showTooltip: false, onApplied: () => addRecentColor(color), ...rest }
  return color.type === 'text' ? (
    <ColorTextButton textColor={color.value} {...props} />
  ) : (
    <ColorHighlightButton highlightColor={color.value} {...props} />
  )
}
