/*
 * Builds the text and highlight colour tables once, as the module loads, so labels are translated
 * then, and looks stored values up in them.
 */
import { translate } from '#packages/i18n/index.ts'

export interface ColorOption {
  label: string
  /** What the note stores: a variable of `styles/tokens.css`. */
  value: string
}

const HUES = ['Gray', 'Brown', 'Orange', 'Yellow', 'Green', 'Blue', 'Purple', 'Pink', 'Red']

function colorTable(scope: string, noun: string, defaultVariable: string, variablePrefix: string): ColorOption[] {
  // In the text table 'Gray' gives the label 'Gray text' and the value var(--tt-color-text-gray);
  // 'Default' takes defaultVariable whole.
  return ['Default', ...HUES].map((hue) => ({
    label: translate(`pkg-editor:${scope}.${hue.toLowerCase()}`, `${hue} ${noun}`),
    value: `var(${hue === 'Default' ? defaultVariable : variablePrefix + hue.toLowerCase()})`
  }))
}

export const TEXT_COLORS = colorTable('useColorText', 'text', '--tt-color-text', '--tt-color-text-')
export const HIGHLIGHT_COLORS = colorTable('useColorHighlight', 'background', '--tt-bg-color', '--tt-color-highlight-')

/**
 * A value outside the table becomes its own label.
 */
export const findColorOption = (value: string, options: ColorOption[]) =>
  options.find((option) => option.value === value) ?? { value, label: value }

/**
 * Keeps the order of the values and drops unknown ones.
 */
export const pickHighlightColors = (values: string[]) =>
  values.flatMap((value) => HIGHLIGHT_COLORS.filter((option) => option.value === value))
