import type { Editor, Range } from '@tiptap/core'
import { isChangeOrigin } from '@tiptap/extension-collaboration'
import { PluginKey, type EditorState } from '@tiptap/pm/state'
import { exitSuggestion, Suggestion, SuggestionPluginKey, type SuggestionOptions, type SuggestionProps } from '@tiptap/suggestion'
import { useEffectEvent, useLayoutEffect, useMemo, useState } from 'react'
import { createStore, useStore } from 'zustand'
import type { SuggestionItem } from './suggestion-item.ts'

type Items<Context> = readonly SuggestionItem<Context>[]

export interface SuggestionSource<Context> extends Pick<
  SuggestionOptions,
  'char' | 'decorationClass' | 'decorationContent' | 'allowSpaces' | 'allowedPrefixes' | 'startOfLine' | 'allow'
> {
  pluginKey?: PluginKey | string
  items?: Items<Context> | ((search: { query: string; editor: Editor }) => Items<Context> | Promise<Items<Context>>)
}

/** A trigger that has been typed, with the entries for what follows it. */
export interface OpenSuggestion<Context> {
  items: Items<Context>
  query: string
  /** Nothing stands before the trigger in its line. */
  startsLine: boolean
  /** Where the trigger text stood when the entries came. */
  rect: DOMRect | null
  measure: () => DOMRect | null
  select: (item: SuggestionItem<Context>) => void
  /** Leaves the typed text in the document as plain text. */
  end: () => void
}

function isInCode({ doc }: EditorState, { from }: Range): boolean {
  const { parent, nodeAfter } = doc.resolve(from)
  return Boolean(parent.type.spec.code) || (nodeAfter?.marks.some(({ type }) => type.spec.code) ?? false)
}

function startsLine({ doc }: EditorState, { from }: Range): boolean {
  const { nodeBefore } = doc.resolve(from)
  return !nodeBefore || nodeBefore.type.name === 'hardBreak'
}

function runEntry<Context>(editor: Editor, typed: Range, item: SuggestionItem<Context>, char: string | undefined): void {
  // A mention extension on the same character replaces the typed text itself.
  const isMention = editor.extensionManager.extensions.some(({ name, options }) => name === 'mention' && options.suggestion?.char === char)
  if (!isMention) editor.view.dispatch(editor.state.tr.delete(typed.from, typed.to))

  const { $to } = editor.state.selection
  const { from, to } = isMention ? typed : { from: $to.pos, to: $to.pos }
  item.onSelect({ editor, range: { from, to: $to.nodeAfter?.text?.startsWith(' ') ? to + 1 : to }, context: item.context })
}

/** Watches an editor for a trigger character. Answers the suggestion while there is one. */
export function useSuggestion<Context>(editor: Editor | null, source: SuggestionSource<Context>) {
  const { pluginKey, items = [], allow, char, decorationClass, decorationContent, allowSpaces, allowedPrefixes, startOfLine } = source
  const key = useMemo(() => (typeof pluginKey === 'string' ? new PluginKey(pluginKey) : (pluginKey ?? SuggestionPluginKey)), [pluginKey])
  // React draws a store's change before the next key arrives, so a quick Enter never meets the entries of an earlier query.
  const [store] = useState(() => createStore<{ suggestion?: OpenSuggestion<Context> }>(() => ({})))

  const search = useEffectEvent(async (query: string, editor: Editor) => [
    ...(typeof items === 'function' ? await items({ query, editor }) : items)
  ])
  const currentOptions = useEffectEvent(() => ({
    allow,
    options: { char, decorationClass, decorationContent, allowSpaces, allowedPrefixes, startOfLine }
  }))

  // Words can wait for the note, and are typed into it before it is drawn.
  useLayoutEffect(() => {
    if (!editor || editor.isDestroyed) return
    const { options, allow } = currentOptions()
    const pluginState = (): { active: boolean; range: Range } | undefined => key.getState(editor.state)
    const hide = () => store.setState({ suggestion: undefined })
    const end = () => {
      if (!editor.isDestroyed && pluginState()?.active) exitSuggestion(editor.view, key)
    }

    const select = (item: SuggestionItem<Context>) => {
      const state = pluginState()
      if (state?.active) runEntry(editor, state.range, item, options.char)
    }

    const show = ({ items, query, range, clientRect, loading }: SuggestionProps<SuggestionItem<Context>>) => {
      const measure = () => clientRect?.() ?? null
      if (loading) return
      store.setState({ suggestion: { items, query, startsLine: startsLine(editor.state, range), rect: measure(), measure, select, end } })
    }

    const plugin = Suggestion({
      ...options,
      editor,
      pluginKey: key,
      items: ({ query }) => search(query, editor),
      allow: (match) => !isInCode(match.state, match.range) && (allow?.(match) ?? true),
      // Only who writes opens a menu: neither a collaborator does, nor a click behind what was written before.
      shouldShow: ({ transaction }) => pluginState()?.active === true || (transaction.docChanged && !isChangeOrigin(transaction)),
      render: () => ({ onStart: show, onUpdate: show, onExit: hide })
    })

    if (key.get(editor.state)) editor.unregisterPlugin(key)
    editor.registerPlugin(plugin)
    editor.on('blur', end)
    return () => {
      editor.off('blur', end)
      if (!editor.isDestroyed) editor.unregisterPlugin(key)
      hide()
    }
  }, [editor, key, store])

  return useStore(store, ({ suggestion }) => suggestion)
}
