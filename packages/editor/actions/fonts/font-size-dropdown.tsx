/*
 * Lets the user choose the font size of the selected text. The hook reads the fontSize attribute
 * of the text style and offers a setter, and the dropdown shows the size without its unit.
 */
import type { Editor } from '@tiptap/core'
import { translate } from '#packages/i18n/index.ts'
import type { ButtonProps } from '../../ui/primitives/button.tsx'
import { useContextEditor } from '../../ui/use-editor-instance.ts'
import { OptionDropdown, OptionList, type DropdownOption } from '../option-dropdown.tsx'
import { useTextStyleAttribute } from './use-text-style-attribute.ts'

/**
 * Must equal the value of one of the options, or the list marks none when no size is set.
 */
const DEFAULT_SIZE = '11pt'

export const FONT_SIZE_OPTIONS: DropdownOption[] = [8, 9, 10, 11, 12, 14, 18, 24, 36].map((size) => ({
  label: `${size}`,
  value: `${size}pt`
}))

export function useFontSizeState({ editor: given }: { editor?: Editor | null } = {}) {
  const editor = useContextEditor(given)
  const { value, ...state } = useTextStyleAttribute(editor, 'fontSize')
  const size = value ?? DEFAULT_SIZE

  // The label keeps digits and dots: 11pt shows as 11. A size without digits, such as large, would
  // be left empty and is shown whole. activeValue stays null when nothing is set.
  return {
    ...state,
    activeValue: value,
    activeLabel: size.replace(/[^\d.]/g, '') || size,
    setFontSize: (size: string) => void editor?.chain().focus().setFontSize(size).run()
  }
}

/** For an editor that installs the font size of the text style. */
export function FontSizeDropdown({ editor: given, ref }: Pick<ButtonProps, 'ref'> & { editor?: Editor | null }) {
  const editor = useContextEditor(given)
  const { isVisible, activeValue, activeLabel, setFontSize } = useFontSizeState({ editor })
  if (!isVisible) return null
  const label = translate('pkg-editor:fontSizeDropdown.label', 'Font size')

  return (
    <OptionDropdown {...{ editor, ref }} aria-label={label} tooltip={label} face={activeLabel}>
      <OptionList options={FONT_SIZE_OPTIONS} activeValue={activeValue ?? DEFAULT_SIZE} onSelect={setFontSize} />
    </OptionDropdown>
  )
}
