/*
 * Lets the user choose the font family of the selected text. The hook reads the fontFamily
 * attribute of the text style, matches it to one of the options and offers a setter; the dropdown
 * shows the matching label and lists each option in its own font.
 */
import type { Editor } from '@tiptap/core'
import { translate } from '#packages/i18n/index.ts'
import type { ButtonProps } from '../../ui/primitives/button.tsx'
import { useContextEditor } from '../../ui/use-editor-instance.ts'
import { OptionDropdown, OptionList, type DropdownOption } from '../option-dropdown.tsx'
import { useTextStyleAttribute } from './use-text-style-attribute.ts'

/**
 * Stands for text that has no family set, so it is both the first option and the fallback label.
 */
const DEFAULT_FAMILY = { label: translate('pkg-editor:useFontFamilyDropdown.sansSerif', 'Sans serif'), value: 'arial, sans-serif' }

export const FONT_FAMILY_OPTIONS: DropdownOption[] = [
  DEFAULT_FAMILY,
  { label: translate('pkg-editor:useFontFamilyDropdown.serif', 'Serif'), value: "'times new roman', serif" },
  { label: translate('pkg-editor:useFontFamilyDropdown.fixedWidth', 'Fixed width'), value: "'courier new', monospace" },
  { label: translate('pkg-editor:useFontFamilyDropdown.wide', 'Wide'), value: "'arial black', sans-serif" },
  { label: translate('pkg-editor:useFontFamilyDropdown.narrow', 'Narrow'), value: "'arial narrow', sans-serif" },
  { label: 'Comic Sans MS', value: "'comic sans ms', sans-serif" },
  { label: 'Garamond', value: 'garamond, serif' },
  { label: 'Georgia', value: 'georgia, serif' },
  { label: 'Tahoma', value: 'tahoma, sans-serif' },
  { label: 'Trebuchet MS', value: "'trebuchet ms', sans-serif" },
  { label: 'Verdana', value: 'verdana, sans-serif' },
  { label: 'Calibri', value: "calibri, candara, segoe, 'segoe ui', optima, sans-serif" }
]

/**
 * Makes families comparable however they are quoted, spaced or capitalised: "Times New Roman",
 * serif and 'times new roman', serif both become times new roman, serif. Null gives an empty
 * string, which matches no option.
 */
export const normalizeFontFamily = (family?: string | null) => (family ?? '').replace(/['"]/g, '').replace(/\s+/g, ' ').trim().toLowerCase()

export function useFontFamilyDropdown({ editor: given }: { editor?: Editor | null } = {}) {
  const editor = useContextEditor(given)
  const { value, ...state } = useTextStyleAttribute(editor, 'fontFamily')
  const active = FONT_FAMILY_OPTIONS.find((option) => normalizeFontFamily(option.value) === normalizeFontFamily(value))

  // For a family outside the options activeValue is null, while activeLabel still falls back to
  // the default's.
  return {
    ...state,
    activeValue: active?.value ?? null,
    activeLabel: (active ?? DEFAULT_FAMILY).label,
    // Focus returns to the editor before the family is set. Without an editor nothing happens.
    setFontFamily: (family: string) => void editor?.chain().focus().setFontFamily(family).run()
  }
}

/** For an editor that installs the font family of the text style. */
export function FontFamilyDropdown({ editor: given, ref }: Pick<ButtonProps, 'ref'> & { editor?: Editor | null }) {
  const editor = useContextEditor(given)
  const { isVisible, activeValue, activeLabel, setFontFamily } = useFontFamilyDropdown({ editor })
  if (!isVisible) return null
  const label = translate('pkg-editor:fontFamilyDropdown.label', 'Font')

  // With no match the default is marked in the list, in line with the label on the button.
  return (
    <OptionDropdown {...{ editor, ref }} aria-label={label} tooltip={label} face={<span className="editor-font-label">{activeLabel}</span>}>
      <OptionList
        options={FONT_FAMILY_OPTIONS}
        activeValue={activeValue ?? DEFAULT_FAMILY.value}
        onSelect={setFontFamily}
        styleOf={(fontFamily) => ({ fontFamily })}
      />
    </OptionDropdown>
  )
}
