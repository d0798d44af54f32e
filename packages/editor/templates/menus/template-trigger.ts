import type { Editor } from '@tiptap/core'
import type { PluginKey } from '@tiptap/pm/state'
import { exitSuggestion, type SuggestionProps } from '@tiptap/suggestion'
import { ZERO_WIDTH_SPACE } from '../conditionals/branch-text.ts'
import { isInPopup } from '../popups/popup-root.ts'

/** A trigger counts behind a space, and so also behind the unseen one that a new branch holds. */
export const TRIGGER_PREFIXES = [' ', ZERO_WIDTH_SPACE]

/** An open menu gets its keys before any other extension. */
export const MENU_PRIORITY = 200

export const rectOfMatch = (match: Pick<SuggestionProps, 'clientRect'>) => () => match.clientRect?.() ?? new DOMRect()

/** Ends a match when the focus has gone anywhere but into its menu. */
export function endOnBlur(editor: Editor, key: PluginKey, { relatedTarget }: FocusEvent): void {
  if (key.getState(editor.state)?.active && !isInPopup(relatedTarget)) exitSuggestion(editor.view, key)
}
