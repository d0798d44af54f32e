/*
 * Offers the conditionals in a popup while a "/" match is open, and puts the chosen one in place
 * of the typed text. `entriesFor` narrows the entries by the query, the renderer hands them to a
 * `ChoicePopup`, and a pick runs the suggestion's `command`. Losing the focus ends the match, and
 * `onExit` then closes the popup.
 */
import { Extension, type Editor } from '@tiptap/core'
import { PluginKey } from '@tiptap/pm/state'
import { Suggestion, type SuggestionProps } from '@tiptap/suggestion'
import { translate } from '#packages/i18n/index.ts'
import { canInsertBlockConditional } from '../conditionals/conditional-nodes.ts'
import { ChoicePopup, type ChoiceList } from '../popups/choice-popup.tsx'
import { endOnBlur, MENU_PRIORITY, rectOfMatch, TRIGGER_PREFIXES } from './template-trigger.ts'

export const CONDITIONAL_SLASH_ITEMS = [
  {
    id: 'conditional',
    title: translate('pkg-editor:conditionalBlockSlashExtension.inline', 'Inline conditional'),
    keywords: ['if', 'conditional', 'else', 'inline']
  },
  {
    id: 'conditional-block',
    title: translate('pkg-editor:conditionalBlockSlashExtension.block', 'Block conditional'),
    keywords: ['if-block', 'block', 'paragraph']
  }
] as const

type Entry = (typeof CONDITIONAL_SLASH_ITEMS)[number]

/**
 * Needs a key of its own, because an editor refuses two plugins with the same key and the menu of
 * variables uses the library's default one.
 */
const pluginKey = new PluginKey('conditionalBlockSlashSuggestion')

function entriesFor({ editor, query }: { editor: Editor; query: string }): Entry[] {
  // An empty query is the start of any keyword, so a bare "/" lists all that can be inserted here.
  // `if` finds both entries, through `if` and `if-block`, while `par` finds only the block one.
  const wanted = query.trim().toLowerCase()
  return CONDITIONAL_SLASH_ITEMS.filter(
    ({ id, keywords }) =>
      (id === 'conditional' || canInsertBlockConditional(editor.state)) && keywords.some((keyword) => keyword.startsWith(wanted))
  )
}

const ConditionalSlashList: ChoiceList<Entry> = {
  className: 'editor-conditional-list',
  wraps: true,
  renderItem: ({ title }) => <span className="editor-button-text">{title}</span>
}

function ConditionalSlashRenderer() {
  const popup = new ChoicePopup(ConditionalSlashList)

  function show(match: SuggestionProps<Entry, Entry>) {
    const { editor, items, command, loading } = match
    if (loading) return
    if (items.length === 0) return popup.close()
    // Index 0 is passed only when the number of entries has changed, so an update that leaves the
    // count alone does not ask for the first entry again.
    popup.show(editor.view.dom, { items, command, getReferenceRect: rectOfMatch(match) }, items.length === popup.itemCount ? undefined : 0)
  }

  return {
    onStart: show,
    onUpdate: show,
    onExit: () => popup.close(),
    onKeyDown: ({ event }: { event: KeyboardEvent }) => popup.handleKey(event)
  }
}

/** The menu of conditionals that "/" opens. */
export const conditionalBlockSlash = Extension.create({
  name: 'conditionalBlockSlash',
  priority: MENU_PRIORITY,

  onBlur({ event }) {
    endOnBlur(this.editor, pluginKey, event)
  },

  addProseMirrorPlugins() {
    return [
      Suggestion<Entry, Entry>({
        editor: this.editor,
        pluginKey,
        char: '/',
        allowedPrefixes: TRIGGER_PREFIXES,
        items: entriesFor,
        command({ editor, range, props: { id } }) {
          // Deleting the typed "/" and query and inserting the node share one chain, so they reach
          // the document as one transaction.
          const chain = editor.chain().focus().deleteRange(range)
          ;(id === 'conditional-block' ? chain.insertConditionalBlockLevel() : chain.insertConditionalBlock()).run()
        },
        render: ConditionalSlashRenderer
      })
    ]
  }
})
