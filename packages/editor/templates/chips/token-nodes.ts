import { Node } from '@tiptap/core'
import { translate } from '#packages/i18n/index.ts'
import { plainTextNodes } from '../../document/plain-text-nodes.ts'
import { INLINE_LEAF, readFrom, trimmedTextOf } from '../nodes/inline-leaf.ts'
import { formatCustomVariable, parseCustomVariable } from '../tokens/custom-variable-token.ts'
import { findTemplateTokens } from '../tokens/template-token.ts'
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

/** As mere text, a token loses its line breaks and runs of spaces, and ends at the first closing braces. */
const survivesAsText = (token: string) => findTemplateTokens(token)[0]?.token === token && !/ {2}|[\t\n\f\r]/.test(token)

/** A chip that is stored as its bare token, which `variablePlugin` makes a chip again. A token that would not survive that names its type. */
const editableChip = (config: EditableChipConfig) =>
  Node.create({
    name: config.typeName,
    ...INLINE_LEAF,
    addAttributes: () => ({ value: readFrom(trimmedTextOf) }),
    parseHTML: () => [{ tag: `span[data-type="${config.typeName}"]` }],
    renderHTML: ({ node }) => {
      const token: string = node.attrs.value ?? ''
      return ['span', survivesAsText(token) ? {} : { 'data-type': config.typeName }, token]
    },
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

/** A slot whose text an AI writes from a prompt. */
export const customVariable = editableChip(CUSTOM_VARIABLE_CHIP_CONFIG)

/** Marks a place that the author fills by hand. */
export const placeholder = editableChip(PLACEHOLDER_CHIP_CONFIG)
