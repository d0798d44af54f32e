/*
 * Carries the menu of variables from the typed trigger to the inserted node. `itemsFor` picks the
 * items of a match, which then goes to the host if it gave `onTrigger`, or else to
 * `SuggestionMenuRenderer`, which shows the plain list or the host's content in a popup. A pick
 * comes back as one choice, a variable or an action, and `insertChoice` by default puts it in
 * place of the typed text. The popup is kept in the extension's storage, where
 * `isVariableMenuActive` can ask it for its item count.
 */
import { Extension, type Editor, type Range } from '@tiptap/core'
import { Suggestion, SuggestionPluginKey, type SuggestionOptions, type SuggestionProps } from '@tiptap/suggestion'
import type { ReactNode } from 'react'
import { schemaHasNode } from '../../document/editor-abilities.ts'
import { canInsertBlockConditional } from '../conditionals/conditional-nodes.ts'
import { ChoicePopup } from '../popups/choice-popup.tsx'
import { variableTokenOf, type TemplateVariable } from '../tokens/variable-token.ts'
import { endOnBlur, MENU_PRIORITY, rectOfMatch, TRIGGER_PREFIXES } from './template-trigger.ts'
import { VariableSuggestionList, type KeydownHandlerRef } from './variable-suggestion-list.tsx'

type MenuAction = 'ADD_CONDITIONAL' | 'INSERT_AI_SLOT' | 'ADD_BLOCK_CONDITIONAL'

/**
 * The `__action__` key tells an action from a variable, so that one `command` can serve both.
 */
export type VariableMenuChoice = TemplateVariable | { __action__: MenuAction }

type Match = SuggestionProps<TemplateVariable, VariableMenuChoice>

/** What a host draws its own menu from. The two conditionals are missing where they cannot be inserted. */
export interface CustomSuggestionRenderProps {
  items: TemplateVariable[]
  command: (choice: VariableMenuChoice) => void
  getReferenceRect: () => DOMRect
  keydownHandlerRef: KeydownHandlerRef
  query: string
  addConditional?: () => void
  addBlockConditional?: () => void
  insertAiSlot: () => void
}

export interface CustomSuggestionOptions {
  getVariables: () => TemplateVariable[]
  /** The host's own content for the menu. Where it answers nothing, the plain list shows. */
  customSuggestionRender?: (props: CustomSuggestionRenderProps) => ReactNode
  /** When true, the host's content gets every variable and filters them itself. */
  getUseGroupedSuggestion: () => boolean
  /** Takes the place of the whole menu. */
  onTrigger?: (match: Match) => void
  onTriggerUpdate?: (match: Match) => void
  suggestion: Omit<SuggestionOptions<TemplateVariable, VariableMenuChoice>, 'editor'>
}

declare module '@tiptap/core' {
  interface Storage {
    customSuggestion?: { popup: ChoicePopup<TemplateVariable> }
  }
}

/**
 * The trigger is the first brace, so typing `{{ci` gives the query `{ci`, and this leaves `ci`. It
 * removes one brace at most.
 */
const withoutSecondBrace = (query: string) => query.replace(/^\{/, '')

function itemsFor(query: string, { getVariables, getUseGroupedSuggestion }: CustomSuggestionOptions): TemplateVariable[] {
  const wanted = withoutSecondBrace(query).toLowerCase()
  // A `!` begins an instruction such as the one the AI slot inserts, not the name of a variable.
  // The empty list closes the menu, in grouped mode too.
  if (wanted.startsWith('!')) return []
  return getUseGroupedSuggestion() ? getVariables() : getVariables().filter(({ name }) => name.toLowerCase().includes(wanted))
}

function insertChoice({ editor, range, props: choice }: { editor: Editor; range: Range; props: VariableMenuChoice }) {
  const chain = editor.chain().focus().deleteRange(range)
  if (!('__action__' in choice)) chain.insertContent({ type: 'variable', attrs: { value: variableTokenOf(choice) } })
  else if (choice.__action__ === 'ADD_CONDITIONAL') chain.insertConditionalBlock()
  else if (choice.__action__ === 'ADD_BLOCK_CONDITIONAL') chain.insertConditionalBlockLevel()
  else chain.insertContent({ type: 'text', text: '{{! Describe what the AI should write }}' })
  // Only this dispatches, so the removal of the typed text and the insertion arrive as one
  // transaction.
  chain.run()
}

function SuggestionMenuRenderer(popup: ChoicePopup<TemplateVariable>, renderContent: CustomSuggestionOptions['customSuggestionRender']) {
  const keydownHandlerRef: KeydownHandlerRef = { current: null }

  function close() {
    popup.close()
    // A handler left here would go on taking the keys of the next menu.
    keydownHandlerRef.current = null
  }

  function show(match: Match) {
    const { editor, items, command, query, loading } = match
    if (loading) return
    // This comes before the host's content is asked for, so a host is not called to draw a menu
    // without items.
    if (items.length === 0) return close()
    const choices = { items, command, getReferenceRect: rectOfMatch(match) }
    const action = (name: MenuAction) => () => command({ __action__: name })
    const customContent = renderContent?.({
      ...choices,
      keydownHandlerRef,
      query: withoutSecondBrace(query),
      addConditional: schemaHasNode('conditionalBlock', editor) ? action('ADD_CONDITIONAL') : undefined,
      addBlockConditional: canInsertBlockConditional(editor.state) ? action('ADD_BLOCK_CONDITIONAL') : undefined,
      insertAiSlot: action('INSERT_AI_SLOT')
    })
    // Passing 0 on each update moves the selection back to the first item as the query changes,
    // unlike the slash menu, which does so only when the count changes.
    popup.show(editor.view.dom, { ...choices, customContent }, 0)
  }

  // Escape ends the match, and with it the menu.
  const onKeyDown = ({ event }: { event: KeyboardEvent }) => keydownHandlerRef.current?.(event) ?? popup.handleKey(event)
  // While the host has a handler in the slot, its answer is final, even `false`. The `??` in
  // `onKeyDown` turns to the popup's own keys only when the slot is empty.
  return { onStart: show, onUpdate: show, onExit: close, onKeyDown }
}

/** Whether a menu of variables shows, or may: what a host draws itself cannot be seen from here. */
export function isVariableMenuActive({ state, storage, extensionManager }: Editor): boolean {
  // The extension names no key for its plugin by default, so its state is found under the
  // library's `SuggestionPluginKey`.
  if (!SuggestionPluginKey.getState(state)?.active) return false
  const isHostDrawn = extensionManager.extensions.some(({ name, options }) => name === 'customSuggestion' && options.onTrigger)
  // A match can be active with nothing to list, as after `{{!`, and a count of 0 then leaves Enter
  // to the other extensions. Without a stored popup the count is `undefined`, which is not 0 and
  // so counts as a menu.
  return isHostDrawn || storage.customSuggestion?.popup.itemCount !== 0
}

/** The menu of variables that "{" opens. */
export const customSuggestion = Extension.create<CustomSuggestionOptions, { popup: ChoicePopup<TemplateVariable> }>({
  name: 'customSuggestion',
  priority: MENU_PRIORITY,

  addOptions: () => ({
    getVariables: () => [],
    getUseGroupedSuggestion: () => false,
    suggestion: { char: '{', allowToIncludeChar: true, allowedPrefixes: TRIGGER_PREFIXES, command: insertChoice }
  }),
  addStorage: () => ({ popup: new ChoicePopup(VariableSuggestionList) }),

  onBlur({ event }) {
    // With `onTrigger` the picker is the host's own and may take the focus, so a blur must not end
    // the match.
    if (!this.options.onTrigger) endOnBlur(this.editor, SuggestionPluginKey, event)
  },

  addProseMirrorPlugins() {
    const { editor, options, storage } = this
    const { onTrigger, onTriggerUpdate, customSuggestionRender, suggestion } = options

    function tellHost() {
      // The first loaded match may arrive through `onUpdate`, so this flag, not the callback's
      // name, decides between `onTrigger` and `onTriggerUpdate`.
      let hasTold = false
      // The items of a match come a moment after the match itself.
      const tell = (match: Match) => {
        if (match.loading) return
        ;(hasTold ? onTriggerUpdate : onTrigger)?.(match)
        hasTold = true
      }
      // Clearing the flag makes the next trigger a start again.
      return { onStart: tell, onUpdate: tell, onExit: () => void (hasTold = false) }
    }

    return [
      Suggestion({
        ...suggestion,
        editor,
        // Because they follow the spread, `editor`, `items` and `render` win over the same names
        // in `options.suggestion`, while `char` and `command` can still be set there.
        items: ({ query }) => itemsFor(query, options),
        render: onTrigger ? tellHost : () => SuggestionMenuRenderer(storage.popup, customSuggestionRender)
      })
    ]
  }
})
