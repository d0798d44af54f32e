/*
 * Offers line height and space after a paragraph in one dropdown with two lists. `spacingOf` reads
 * the current values from the selection, and `useLineSpacingDropdown` keeps them up to date and
 * adds the two setters. The dropdown passes both to its lists, where the matching option shows as
 * pressed. Without a usable editor or the `emailParagraphSpacing` extension it renders nothing.
 */
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { translate } from '#packages/i18n/index.ts'
import { getExtensionOptions } from '../../document/editor-abilities.ts'
import { LineSpacingIcon } from '../../ui/icons.ts'
import type { ButtonProps } from '../../ui/primitives/button.tsx'
import { CardGroupLabel, CardItemGroup } from '../../ui/primitives/card.tsx'
import { useContextEditor } from '../../ui/use-editor-instance.ts'
import { OptionDropdown, OptionList, type DropdownOption, type OptionListProps } from '../option-dropdown.tsx'

/**
 * The values are strings and are matched exactly: a paragraph with '1.5' marks that option, while
 * '1.50' or '1.4' would mark none.
 */
export const LINE_HEIGHT_OPTIONS: DropdownOption[] = [
  { label: translate('pkg-editor:useLineSpacingDropdown.single', 'Single'), value: '1' },
  { label: '1.15', value: '1.15' },
  { label: '1.5', value: '1.5' },
  { label: translate('pkg-editor:useLineSpacingDropdown.double', 'Double'), value: '2' }
]

/**
 * The unit is part of the value. A paragraph must hold '0px', and not '0', for None to show as
 * pressed.
 */
export const PARAGRAPH_SPACING_OPTIONS: DropdownOption[] = [
  { label: translate('pkg-editor:useLineSpacingDropdown.none', 'None'), value: '0px' },
  { label: translate('pkg-editor:useLineSpacingDropdown.small', 'Small'), value: '4px' },
  { label: translate('pkg-editor:useLineSpacingDropdown.medium', 'Medium'), value: '8px' },
  { label: translate('pkg-editor:useLineSpacingDropdown.large', 'Large'), value: '16px' }
]

/**
 * Stands for each case in which spacing cannot be set, so callers get the same fields with or
 * without an editor.
 */
const NO_SPACING = { isVisible: false, canSet: false, activeLineHeight: null, activeSpaceAfter: null }

function spacingOf(editor: Editor | null) {
  // The destroyed test comes before the reads of options and attributes, which need a living
  // editor.
  if (!editor || editor.isDestroyed || !editor.isEditable || !getExtensionOptions(editor, 'emailParagraphSpacing')) return NO_SPACING
  // Takes the selection's own value first, then the default of the schema's paragraph, then null.
  // A paragraph whose `lineHeight` is null thus shows the schema default as active. Because `??`
  // skips only null and undefined, a set '0px' is kept.
  const valueOf = (name: string): string | null =>
    editor.getAttributes('paragraph')[name] ?? editor.schema.nodes.paragraph?.spec.attrs?.[name]?.default ?? null
  return { isVisible: true, canSet: true, activeLineHeight: valueOf('lineHeight'), activeSpaceAfter: valueOf('spaceAfter') }
}

export function useLineSpacingDropdown({ editor: given }: { editor?: Editor | null } = {}) {
  const editor = useContextEditor(given)
  // The hook can yield null when there is no editor, and the fallback keeps the fields present for
  // destructuring.
  return {
    ...(useEditorState({ editor, selector: () => spacingOf(editor) }) ?? NO_SPACING),
    // `void` drops the boolean of `run()`, so the setter returns nothing. Without an editor the
    // call is skipped.
    setLineHeight: (value: string) => void editor?.chain().focus().setLineHeight(value).run(),
    setParagraphSpacing: (value: string) => void editor?.chain().focus().setParagraphSpacing(value).run()
  }
}

/** Shows only in an editor that installs `emailParagraphSpacing`. */
export function LineSpacingDropdown({ editor: given, ref }: Pick<ButtonProps, 'ref'> & { editor?: Editor | null }) {
  const editor = useContextEditor(given)
  const { isVisible, activeLineHeight, activeSpaceAfter, setLineHeight, setParagraphSpacing } = useLineSpacingDropdown({ editor })
  // Comes after the hooks, so their order stays the same when the dropdown appears or disappears.
  if (!isVisible) return null
  const label = translate('pkg-editor:lineSpacingDropdown.lineSpacing', 'Line spacing')

  // `takesFocus` is false, so opening the lists leaves the focus where it is. Choosing a value
  // focuses the editor through the setter's chain.
  return (
    <OptionDropdown
      {...{ editor, ref }}
      aria-label={label}
      tooltip={translate('pkg-editor:lineSpacingDropdown.tooltip', 'Line and paragraph spacing')}
      face={<LineSpacingIcon className="editor-button-icon" />}
      takesFocus={false}
    >
      <SpacingOptionGroup label={label} options={LINE_HEIGHT_OPTIONS} activeValue={activeLineHeight} onSelect={setLineHeight} />
      <SpacingOptionGroup
        label={translate('pkg-editor:lineSpacingDropdown.paragraphSpacing', 'Paragraph spacing')}
        options={PARAGRAPH_SPACING_OPTIONS}
        activeValue={activeSpaceAfter}
        onSelect={setParagraphSpacing}
      />
    </OptionDropdown>
  )
}

/**
 * Takes the label for its heading and hands the remaining props to the list unchanged.
 */
function SpacingOptionGroup({ label, ...list }: OptionListProps & { label: string }) {
  return (
    <CardItemGroup>
      <CardGroupLabel>{label}</CardGroupLabel>
      <OptionList {...list} />
    </CardItemGroup>
  )
}
