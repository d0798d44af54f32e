/*
 * Draws the panel of colour swatches: recent colours first, then the text and highlight tables,
 * each cut into rows. The groups are flattened into one list, and a swatch's place in that list
 * ties it to the keyboard navigation. Applying a swatch records it as recent and then tells the
 * caller.
 */
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { ButtonGroup } from '../../ui/primitives/button.tsx'
import { Card, CardBody, CardGroupLabel, CardItemGroup } from '../../ui/primitives/card.tsx'
import { splitIntoRows } from '../../ui/split-into-rows.ts'
import type { ActionOptions } from '../action-unit.ts'
import { ColorHighlightButton } from './color-highlight.tsx'
import { findColorOption, HIGHLIGHT_COLORS, TEXT_COLORS } from './color-tables.ts'
import { ColorTextButton } from './color-text.tsx'
import { useRecentColors, type RecentColor } from './use-recent-colors.ts'
import { useSwatchNavigation } from './use-swatch-navigation.ts'

/**
 * What differs between the two kinds of colour. The texts are translated when the module loads.
 */
const KINDS = {
  text: {
    colors: TEXT_COLORS,
    title: translate('pkg-editor:colorTextPopover.textColor', 'Text color'),
    recentName: translate('pkg-editor:colorTextPopover.recentTextColor', 'Recent text color'),
    nameOf: (color: string) => translate('pkg-editor:colorTextPopover.textSwatchAriaLabel', '{{color}} text color', { color })
  },
  highlight: {
    colors: HIGHLIGHT_COLORS,
    title: translate('pkg-editor:colorTextPopover.highlightColor', 'Highlight color'),
    recentName: translate('pkg-editor:colorTextPopover.recentHighlightColor', 'Recent highlight color'),
    nameOf: (color: string) => translate('pkg-editor:colorTextPopover.highlightSwatchAriaLabel', '{{color}} highlight color', { color })
  }
}

type Swatch = RecentColor & { name: string }

/**
 * Built once outside the component, so the swatch objects stay the same between renders, which the
 * indexOf in renderSwatch relies on.
 */
const TABLE_GROUPS = (['text', 'highlight'] as const).map((type) => {
  const { title, colors, nameOf } = KINDS[type]
  return { title, swatches: colors.map((color): Swatch => ({ ...color, type, name: nameOf(color.label) })) }
})

interface PanelProps extends Pick<ActionOptions, 'editor'> {
  maxColorsPerGroup?: number
  maxRecentColors?: number
  onColorChanged?: (color: RecentColor) => void
}

/** The recent colours, the text colours and the highlights. */
export function ColorTextPopoverPanel({ editor, maxColorsPerGroup = 5, maxRecentColors = 3, onColorChanged }: PanelProps) {
  // The limit also cuts what addRecentColor stores, not just what is shown here.
  const { recentColors, addRecentColor } = useRecentColors(maxRecentColors)
  // As they were at the opening, so that no swatch moves away under the pointer.
  const [recent] = useState(() =>
    recentColors.map(({ type, value }): Swatch => ({ ...findColorOption(value, KINDS[type].colors), type, name: KINDS[type].recentName }))
  )
  // With no recent colours yet, the filter drops that group together with its title.
  const groups = [
    { title: translate('pkg-editor:colorTextPopover.recentlyUsed', 'Recently used'), swatches: recent },
    ...TABLE_GROUPS
  ].filter(({ swatches }) => swatches.length > 0)
  // In the order of display, so that the navigation steps through the swatches as they are drawn.
  const allSwatches = groups.flatMap(({ swatches }) => swatches)
  const { panelProps, swatchProps } = useSwatchNavigation(allSwatches)

  function renderSwatch(swatch: Swatch) {
    // The name is only for the aria-label, so it is split off and doesn't get into the stored
    // recent colours.
    const { name, ...color } = swatch
    const onApplied = () => {
      addRecentColor(color)
      onColorChanged?.(color)
    }
    // Found by identity, not by value: a colour that is both recent and in a table is two objects,
    // and so has two indexes and only one highlight.
    const index = allSwatches.indexOf(swatch)
    const props = { editor, onApplied, tooltip: color.label, 'aria-label': name, ...swatchProps(index) }
    if (color.type === 'text') return <ColorTextButton key={index} textColor={color.value} {...props} />
    return <ColorHighlightButton key={index} highlightColor={color.value} {...props} />
  }

  return (
    <Card role="menu" {...panelProps}>
      <CardBody>
        {groups.map(({ title, swatches }) => (
          <CardItemGroup key={title}>
            <CardGroupLabel>{title}</CardGroupLabel>
            {splitIntoRows(swatches, maxColorsPerGroup).map((row, index) => (
              <ButtonGroup key={index} orientation="horizontal">
                {row.map(renderSwatch)}
              </ButtonGroup>
            ))}
          </CardItemGroup>
        ))}
      </CardBody>
    </Card>
  )
}
