import { Node } from '@tiptap/core'
import { translate } from '#packages/i18n/index.ts'
import { plainTextNodes } from '../../document/plain-text-nodes.ts'
import { INLINE_LEAF, readFrom, trimmedTextOf } from '../nodes/inline-leaf.ts'
import { formatCustomVariable, parseCustomVariable } from '../tokens/custom-variable-token.ts'
import { joinVariableFallback, splitVariableFallback } from '../tokens/variable-token.ts'
import { EditableChipNodeView, type EditableChipConfig } from './editable-chip-node-view.tsx'
import { VariableChipView, type VariableOptions } from './variable-chip-view.ts'

const tokenOf = (element: HTMLElement) => splitVariableFallback(trimmedTextOf(element))

/** Stands for a value that the host fills in, or for its fallback. */
export const variable = Node.create<VariableOptions>({
  name: 'variable',
  ...INLINE_LEAF,
  addOptions: () => ({ getVariables: () => [], disableVariableValidation: false, openCustomPopover: null }),

  addAttributes: () => ({
    value: readFrom((element) => tokenOf(element).variableText),
    fallbackValue: readFrom((element) => element.dataset.fallback || tokenOf(element).fallbackValue)
  }),
  parseHTML: () => [{ tag: 'span[data-type="variable"]' }],
  renderHTML: ({ node: { attrs } }) => [
    'span',
    { 'data-type': 'variable', 'data-fallback': attrs.fallbackValue },
    joinVariableFallback(attrs.value ?? '', attrs.fallbackValue)
  ],
  renderText: ({ node: { attrs } }) => joinVariableFallback(attrs.value ?? '', attrs.fallbackValue),

  addNodeView() {
    return VariableChipView(this.options)
  }
})

/** These are written as their bare token, which `variablePlugin` makes a chip again. */
const editableChip = (config: EditableChipConfig) =>
  Node.create({
    name: config.typeName,
    ...INLINE_LEAF,
    addAttributes: () => ({ value: readFrom(trimmedTextOf) }),
    parseHTML: () => [{ tag: `span[data-type="${config.typeName}"]` }],
    renderHTML: ({ node }) => ['span', node.attrs.value ?? ''],
    renderText: ({ node }) => node.attrs.value ?? '',
    addNodeView: () => EditableChipNodeView(config)
  })

const promptOf = (token: string) => parseCustomVariable(token).prompt

const CUSTOM_VARIABLE_CHIP_CONFIG: EditableChipConfig = {
  typeName: 'customVariable',
  cssClass: 'custom-variable-node',
  editingClass: 'custom-variable-editing',
  title: translate('pkg-editor:customVariableNodeExtension.title', 'Click to edit custom variable'),
  getDisplayText: promptOf,
  getInitialContent: promptOf,
  buildSaveContent: (prompt, { type, attrs, marks }) => [
    type.create({ value: formatCustomVariable({ id: parseCustomVariable(attrs.value ?? '').id, prompt }) }, null, marks)
  ]
}

const PLACEHOLDER_CHIP_CONFIG: EditableChipConfig = {
  typeName: 'placeholder',
  cssClass: 'placeholder-highlight cursor-pointer',
  editingClass: 'placeholder-editing',
  tooltip: translate('pkg-editor:placeholderNodeExtension.tooltip', 'Placeholder — replace with your own text. Not an AI variable.'),
  getInitialContent: () => '',
  buildSaveContent: (typed, { type, marks }) => plainTextNodes(typed, type.schema, marks),
  skipEmptySave: true
}

/** A written slot that would not come through as text: its prompt would lose its line breaks, or end at braces of its own. */
function isFragileSlot({ attributes, childElementCount, textContent }: HTMLElement): boolean {
  const prompt = /^\{\{!(.*)\}\}$/s.exec(textContent)?.[1]
  if (prompt === undefined || attributes.length > 0 || childElementCount > 0) return false
  const isSeveralTokens = /\}\}.*\{\{/s.test(prompt.replace(/\{\{.*?\}\}/g, ''))
  return !isSeveralTokens && /\}\}|\}$|\s\s|[^\S ]/.test(prompt)
}

/** A slot whose text an AI writes from a prompt. */
export const customVariable = editableChip(CUSTOM_VARIABLE_CHIP_CONFIG).extend({
  parseHTML() {
    return [...(this.parent?.() ?? []), { tag: 'span', getAttrs: (element: HTMLElement) => isFragileSlot(element) && {} }]
  }
})

/** Marks a place that the author fills by hand. */
export const placeholder = editableChip(PLACEHOLDER_CHIP_CONFIG)
