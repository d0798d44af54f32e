import { Extension } from '@tiptap/core'
import { PluginKey } from '@tiptap/pm/state'
import { Suggestion, type SuggestionProps } from '@tiptap/suggestion'
import { TRIGGER_PREFIXES } from './template-trigger.ts'

/** Tells the host of a typed "@". The host draws its own picker, and inserts the mention. */
export const mentionSuggestion = Extension.create<{ onTrigger?: (match: SuggestionProps) => void }>({
  name: 'mentionSuggestion',
  addOptions: () => ({}),

  addProseMirrorPlugins() {
    return [
      Suggestion({
        editor: this.editor,
        pluginKey: new PluginKey('mentionSuggestion'),
        char: '@',
        allowedPrefixes: TRIGGER_PREFIXES,
        render: () => ({ onStart: (match) => this.options.onTrigger?.(match) })
      })
    ]
  }
})
