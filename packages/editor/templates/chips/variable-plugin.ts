import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { findTemplateTokens, TEMPLATE_TOKEN_PATTERNS, templateTokenInnerText, templateTokenKind } from '../tokens/template-token.ts'
import { splitVariableFallback } from '../tokens/variable-token.ts'

export interface VariableChangeEvent {
  type: 'INSERT' | 'REMOVE'
  /** The token's key: the inner text of a variable, the whole of any other token. */
  variable: string
  fullMatch: string
  position: -1
  timestamp: number
}

export interface VariableCallbacks {
  onVariableInsert?: (change: VariableChangeEvent) => void
  onVariableRemove?: (change: VariableChangeEvent) => void
  onVariablesChange?: (keys: string[]) => void
}

/** The keys of a template's chips, each once. */
export function collectTemplateTokens(doc: Node): string[] {
  const keys = new Set<string>()
  doc.descendants(({ type: { name }, attrs: { value } }) => {
    if (value && name in TEMPLATE_TOKEN_PATTERNS) keys.add(name === 'variable' ? templateTokenInnerText(value) : value)
  })
  return [...keys]
}

function reportChanges(before: Node, after: Node, { onVariableInsert, onVariableRemove, onVariablesChange }: VariableCallbacks): void {
  const [oldKeys, keys] = [collectTemplateTokens(before), collectTemplateTokens(after)]
  const added = keys.filter((key) => !oldKeys.includes(key))
  const removed = oldKeys.filter((key) => !keys.includes(key))
  const changeOf = (type: VariableChangeEvent['type'], variable: string): VariableChangeEvent => ({
    type,
    variable,
    fullMatch: templateTokenKind(variable) === 'variable' ? `{{${variable}}}` : variable,
    position: -1,
    timestamp: Date.now()
  })

  for (const key of added) onVariableInsert?.(changeOf('INSERT', key))
  for (const key of removed) onVariableRemove?.(changeOf('REMOVE', key))
  if (added.length + removed.length > 0) onVariablesChange?.(keys)
}

/** Replaces each token in the text by its chip. Where no chip may stand, as in a code block, the text stays. */
function convertTokens({ doc, schema, tr }: EditorState): Transaction | null {
  doc.descendants(({ text = '', marks }, pos, parent, childIndex) => {
    for (const { token, index } of findTemplateTokens(text)) {
      const type = schema.nodes[templateTokenKind(token)]
      if (!type || !parent?.canReplaceWith(childIndex, childIndex, type)) continue
      const { variableText, fallbackValue } = splitVariableFallback(token)
      const attrs = type.name === 'variable' ? { value: variableText, fallbackValue } : { value: token }
      const from = tr.mapping.map(pos + index)
      tr.replaceWith(from, from + token.length, type.create(attrs, null, marks))
    }
  })
  return tr.docChanged ? tr : null
}

/** Turns typed and pasted tokens into chips, and reports which ones the template gains and loses. */
export const variablePlugin = Extension.create<{ callbacks: VariableCallbacks }, { isOpening: boolean }>({
  name: 'variablePlugin',
  addOptions: () => ({ callbacks: {} }),
  addStorage: () => ({ isOpening: false }),

  /** A stored template holds its slots as text. Their chips are no change, neither to the host nor to undo. */
  onCreate() {
    const conversion = convertTokens(this.editor.state)
    if (!conversion) return
    this.storage.isOpening = true
    this.editor.view.dispatch(conversion.setMeta('addToHistory', false).setMeta('preventUpdate', true))
    this.storage.isOpening = false
  },

  addProseMirrorPlugins() {
    return [
      new Plugin({
        key: new PluginKey('variable-plugin'),
        appendTransaction: (transactions, _, state) => (transactions.some(({ docChanged }) => docChanged) ? convertTokens(state) : null),
        view: () => ({
          update: ({ state: { doc } }, before) => {
            if (doc !== before.doc && !this.storage.isOpening) reportChanges(before.doc, doc, this.options.callbacks)
          }
        })
      })
    ]
  }
})
