/*
 * Lists the kinds of block a selection can be turned into, each with its translated names and the
 * action that does it. The table is built once, when the module loads, and the functions narrow it
 * to the types a caller allows. Its order decides which option counts as the current one.
 */
import type { Editor } from '@tiptap/core'
import { translate } from '#packages/i18n/index.ts'
import { getInnermostSelectedNode } from '../../document/read-selection.ts'
import type { ActionDefinition } from '../action-unit.ts'
import { blockquoteAction, codeBlockAction, defaultTurnIntoTypes, headingAction, listAction, textAction } from './block-types.tsx'

export interface TurnIntoOption {
  type: string
  label: string
  /** The name of the dropdown's button while this is the selection's type. */
  dropdownLabel: string
  action: ActionDefinition
}

const option = (type: string, key: string, label: string, action: ActionDefinition): TurnIntoOption => ({
  type,
  label: translate(`pkg-editor:useTurnIntoDropdown.${key}`, label),
  dropdownLabel: translate(`pkg-editor:useTurnIntoDropdown.dropdownLabel.${key}`, `Turn into (current: ${label})`),
  action
})

/** Where several are active, as in nested lists, the first one counts. */
export const turnIntoOptionTable = [
  option('paragraph', 'text', 'Text', textAction),
  option('heading', 'heading1', 'Heading 1', headingAction(1)),
  option('heading', 'heading2', 'Heading 2', headingAction(2)),
  option('heading', 'heading3', 'Heading 3', headingAction(3)),
  option('bulletList', 'bulletedList', 'Bulleted list', listAction('bulletList')),
  option('orderedList', 'numberedList', 'Numbered list', listAction('orderedList')),
  option('taskList', 'taskList', 'To-do list', listAction('taskList')),
  option('blockquote', 'blockquote', 'Blockquote', blockquoteAction),
  option('codeBlock', 'codeBlock', 'Code block', codeBlockAction)
]

/**
 * The type `heading` lets all three levels through. The order stays that of the table, whatever
 * the order in `blockTypes`.
 */
export const filterTurnIntoOptions = (blockTypes = defaultTurnIntoTypes) =>
  turnIntoOptionTable.filter(({ type }) => blockTypes.includes(type))

/**
 * Without an editor, or where no action is active, the first allowed option stands in. The answer
 * is undefined only if no option has an allowed type.
 */
export function getActiveTurnIntoOption(editor: Editor | null, blockTypes?: string[]): TurnIntoOption | undefined {
  const options = filterTurnIntoOptions(blockTypes)
  return options.find(({ action }) => editor && action.isActive?.(editor)) ?? options[0]
}

export function canTurnInto(editor: Editor | null, blockTypes = defaultTurnIntoTypes): boolean {
  // Comparing with true makes a missing editor answer false, not undefined.
  return editor?.isEditable === true && blockTypes.includes(getInnermostSelectedNode(editor).type.name)
}
