import { Extension, type Editor } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { isVariableMenuActive } from '../menus/custom-suggestion.ts'
import { MENU_PRIORITY } from '../menus/template-trigger.ts'

/** Gives Enter another meaning, except in an open menu. `handle` answers whether it took the key. */
function enterKey(name: string, handle: (editor: Editor, event: KeyboardEvent) => boolean) {
  return Extension.create({
    name,
    priority: MENU_PRIORITY - 1,
    addProseMirrorPlugins() {
      const { editor } = this
      const handleKeyDown = (_: unknown, event: KeyboardEvent) =>
        event.key === 'Enter' && !isVariableMenuActive(editor) && handle(editor, event)
      return [new Plugin({ key: new PluginKey(name), props: { handleKeyDown } })]
    }
  })
}

/** For a message of one paragraph. The editor needs the hard break. */
export const enterAsHardBreak = enterKey('enterAsHardBreak', (editor, { shiftKey }) => {
  if (!shiftKey) editor.commands.setHardBreak()
  return !shiftKey
})

/** For a field of one line. */
export const blockEnterKey = enterKey('blockEnterKey', () => true)
