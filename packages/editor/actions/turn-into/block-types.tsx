/*
 * Defines the actions that turn the selected blocks into text, headings, quotes, code blocks or
 * lists, with a hook and a button for each. `blockType` supplies what they share, and each action
 * adds how to apply its type and how to take it back. Running an action goes to `convertBlocks`,
 * which checks whether the type is already active and then picks the direction. The hooks and
 * buttons only bind an action to a unit or to `ActionButton`.
 */
import type { Editor } from '@tiptap/core'
import { translate } from '#packages/i18n/index.ts'
import { schemaHasNode } from '../../document/editor-abilities.ts'
import { TEXT_BLOCKS } from '../../schema/block-ids.ts'
import * as icons from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useToggleUnit, type ActionDefinition, type ActionOptions, type ToggleOptions } from '../action-unit.ts'
import { canConvertBlocks, convertBlocks, spellOutInlineNodes, toPlainParagraphs } from './convert-blocks.ts'

export const defaultTurnIntoTypes = TEXT_BLOCKS

/** List items and quotes hold paragraphs too. */
const isParagraphActive = (editor: Editor) => defaultTurnIntoTypes.every((type) => editor.isActive(type) === (type === 'paragraph'))

/** What the actions of all block types have in common. */
function blockType(type: string, conversion: Partial<Parameters<typeof convertBlocks>[1]> & { apply: (editor: Editor) => unknown }) {
  // By default a type is active when the editor reports its node as active. Text and headings
  // bring a narrower test.
  const { isActive = (editor: Editor) => editor.isActive(type) } = conversion
  return {
    isInstalled: (editor: Editor) => schemaHasNode(type, editor),
    canRun: canConvertBlocks,
    isActive: (editor: Editor) => editor.isEditable && isActive(editor),
    // The resolved test is spread last, so `convertBlocks` gets the default where the conversion
    // names none. It gets the test without the editable check, which matters only for display.
    run: (editor: Editor) => convertBlocks(editor, { ...conversion, isActive })
  }
}

/**
 * Counts as active only if a paragraph is and none of the other default types is, so a paragraph
 * in a list can still be turned into text. The empty `revert` overrides the clearing that
 * `convertBlocks` would do by default: plain text has nothing to go back to.
 */
export const textAction: ActionDefinition = {
  label: translate('pkg-editor:useText.label', 'Text'),
  tooltip: translate('pkg-editor:textButton.tooltip', 'Text'),
  Icon: icons.TypeIcon,
  shortcutKeys: 'mod+alt+0',
  bindsShortcut: true,
  ...blockType('paragraph', { isActive: isParagraphActive, apply: toPlainParagraphs, revert() {} })
}

const HEADING_ICONS = {
  1: icons.HeadingOneIcon,
  2: icons.HeadingTwoIcon,
  3: icons.HeadingThreeIcon,
  4: icons.HeadingFourIcon,
  5: icons.HeadingFiveIcon,
  6: icons.HeadingSixIcon
}

export type HeadingLevel = keyof typeof HEADING_ICONS

/**
 * For level 2 the shortcut becomes 'ctrl+alt+2', and both the active test and the applied node
 * carry level 2.
 */
export const headingAction = (level: HeadingLevel): ActionDefinition => ({
  label: translate('pkg-editor:useHeading.label', 'Heading {{level}}', { level }),
  Icon: HEADING_ICONS[level],
  shortcutKeys: `ctrl+alt+${level}`,
  ...blockType('heading', {
    // The level is part of the test. With level 3 chosen in a level 2 heading, the action is not
    // active, so the heading changes its level instead of becoming a paragraph.
    isActive: (editor) => editor.isActive('heading', { level }),
    apply: (editor) => editor.commands.setNode('heading', { level }),
    // Changes only the text block itself. Clearing the nodes would also lift it out of a
    // surrounding quote or list.
    revert: (editor) => editor.commands.setNode('paragraph')
  })
})

export const blockquoteAction: ActionDefinition = {
  label: translate('pkg-editor:useBlockquote.label', 'Blockquote'),
  tooltip: translate('pkg-editor:blockquoteButton.tooltip', 'Blockquote'),
  Icon: icons.BlockquoteIcon,
  shortcutKeys: 'mod+shift+b',
  ...blockType('blockquote', {
    apply(editor) {
      // A list item cannot begin with a quote.
      if (!editor.can().wrapIn('blockquote')) toPlainParagraphs(editor)
      // Runs in both cases. If wrapping was impossible at first, the blocks have just become plain
      // paragraphs, which are then wrapped.
      editor.commands.wrapIn('blockquote')
    },
    // Removes the quote around the blocks and leaves their own types as they are, so a heading in
    // it stays a heading.
    revert: (editor) => editor.commands.lift('blockquote')
  })
}

export const codeBlockAction: ActionDefinition = {
  label: translate('pkg-editor:useCodeBlock.label', 'Code Block'),
  tooltip: translate('pkg-editor:codeBlockButton.tooltip', 'Code Block'),
  Icon: icons.CodeBlockIcon,
  shortcutKeys: 'mod+alt+c',
  ...blockType('codeBlock', {
    apply(editor) {
      // Must come before `setNode`, since the nodes to spell out would be gone after the change.
      spellOutInlineNodes(editor)
      editor.commands.setNode('codeBlock')
    },
    revert: (editor) => editor.commands.setNode('paragraph')
  })
}

const LISTS = {
  bulletList: { label: translate('pkg-editor:useList.bulletList', 'Bullet List'), shortcutKeys: 'mod+shift+8', Icon: icons.ListIcon },
  orderedList: {
    label: translate('pkg-editor:useList.orderedList', 'Ordered List'),
    shortcutKeys: 'mod+shift+7',
    Icon: icons.ListOrderedIcon
  },
  taskList: { label: translate('pkg-editor:useList.taskList', 'Task List'), shortcutKeys: 'mod+shift+9', Icon: icons.ListTodoIcon }
}

export type ListType = keyof typeof LISTS

export function listAction(type: ListType): ActionDefinition {
  // A task list is made of `taskItem` nodes, the other two of `listItem`. The command needs the
  // item type that fits the list.
  const toggle = (editor: Editor) => editor.commands.toggleList(type, type === 'taskList' ? 'taskItem' : 'listItem')
  // One function serves both directions, because `toggleList` removes a list of the same type and
  // otherwise makes or converts one. With `keepsToCursor`, a bare cursor does not first grow into
  // a selection of the whole top-level block.
  return { ...LISTS[type], showsWhenReadOnly: true, ...blockType(type, { apply: toggle, revert: toggle, keepsToCursor: true }) }
}

type UnitOptions = ActionOptions & ToggleOptions
type ButtonProps = Omit<ActionButtonProps, 'type'> & ToggleOptions

export const useText = (options?: UnitOptions) => useToggleUnit(textAction, options)
export const useHeading = ({ level, ...options }: UnitOptions & { level: HeadingLevel }) => useToggleUnit(headingAction(level), options)
export const useBlockquote = (options?: UnitOptions) => useToggleUnit(blockquoteAction, options)
export const useCodeBlock = (options?: UnitOptions) => useToggleUnit(codeBlockAction, options)
export const useList = ({ type, ...options }: UnitOptions & { type: ListType }) => useToggleUnit(listAction(type), options)

/**
 * Shared by the buttons below, and passes `onToggled` on as the button's `onDone`.
 */
const buttonOf = (action: ActionDefinition, { onToggled, ...props }: ButtonProps) => (
  <ActionButton action={action} onDone={onToggled} {...props} />
)

export const TextButton = (props: ButtonProps) => buttonOf(textAction, props)
export const HeadingButton = ({ level, ...props }: ButtonProps & { level: HeadingLevel }) => buttonOf(headingAction(level), props)
export const BlockquoteButton = (props: ButtonProps) => buttonOf(blockquoteAction, props)
export const CodeBlockButton = (props: ButtonProps) => buttonOf(codeBlockAction, props)
export const ListButton = ({ type, ...props }: ButtonProps & { type: ListType }) => buttonOf(listAction(type), props)
