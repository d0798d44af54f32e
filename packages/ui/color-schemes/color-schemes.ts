import { translate } from '#packages/i18n/index.ts'

export type ColorSchemeName = keyof typeof PREDEFINED_COLOR_SCHEMES

/** The colours that things can be told apart by, in the order in which they are offered. */
export const PREDEFINED_COLOR_SCHEMES = {
  orange: colorScheme('orange', translate('pkg-ui:colorScheme.orange', 'Orange'), '#f97316'),
  amber: colorScheme('amber', translate('pkg-ui:colorScheme.amber', 'Amber'), '#f59e0b'),
  yellow: colorScheme('yellow', translate('pkg-ui:colorScheme.yellow', 'Yellow'), '#eab308'),
  fuchsia: colorScheme('fuchsia', translate('pkg-ui:colorScheme.fuchsia', 'Fuchsia'), '#d946ef'),
  violet: colorScheme('violet', translate('pkg-ui:colorScheme.violet', 'Violet'), '#8b5cf6'),
  purple: colorScheme('purple', translate('pkg-ui:colorScheme.purple', 'Purple'), '#a855f7'),
  indigo: colorScheme('indigo', translate('pkg-ui:colorScheme.indigo', 'Indigo'), '#6366f1'),
  blue: colorScheme('blue', translate('pkg-ui:colorScheme.blue', 'Blue'), '#3b82f6'),
  sky: colorScheme('sky', translate('pkg-ui:colorScheme.skyBlue', 'Sky Blue'), '#0ea5e9'),
  cyan: colorScheme('cyan', translate('pkg-ui:colorScheme.cyan', 'Cyan'), '#06b6d4'),
  neutral: colorScheme('neutral', translate('pkg-ui:colorScheme.neutral', 'Neutral'), '#737373'),
  green: colorScheme('green', translate('pkg-ui:colorScheme.green', 'Green'), '#22c55e'),
  red: colorScheme('red', translate('pkg-ui:colorScheme.red', 'Red'), '#ef4444'),
  pink: colorScheme('pink', translate('pkg-ui:colorScheme.pink', 'Pink'), '#ec4899')
}

/** The classes of one colour: a pale fill with the text that goes on it, and the full colour as a border or a fill. */
function colorScheme<Name extends string>(value: Name, label: string, hex: string) {
  // The style sheet names these classes, because Tailwind finds only names that stand in the code as a whole.
  return {
    value,
    label,
    bg: `bg-(--color-ui-badge-${value}-background)`,
    text: `text-(--color-ui-badge-${value}-label)`,
    border: `border-${value}-500`,
    rawBg: `bg-${value}-500`,
    hex
  }
}

/** The look of a chip in each colour. */
export const colorVariants = perColorScheme(({ bg, text }) => `border-transparent ${bg} ${text}`)

/** A table with one entry a colour. */
export function perColorScheme<Entry>(
  entryOf: (scheme: (typeof PREDEFINED_COLOR_SCHEMES)[ColorSchemeName]) => Entry
): Record<ColorSchemeName, Entry> {
  const entries = Object.values(PREDEFINED_COLOR_SCHEMES).map((scheme) => [scheme.value, entryOf(scheme)])
  return Object.fromEntries(entries) as Record<ColorSchemeName, Entry>
}
