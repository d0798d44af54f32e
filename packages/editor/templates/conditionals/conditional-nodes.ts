/*
 * Declares conditionals in two shapes, one within a line and one around whole blocks, each holding
 * exactly an "if" branch followed by an "else" branch. Both shapes share their attributes, their
 * views and `insertConditional`, which builds the node, inserts it and then searches the changed
 * document for it to place the cursor. Branches belong to groups of their own, so they fit nowhere
 * but in their conditional. The node names link the content expressions, the `data-type` values
 * and the views, and have to change together.
 */
import { findParentNodeClosestToPos, mergeAttributes, Node, type Command } from '@tiptap/core'
import type { Node as DocumentNode } from '@tiptap/pm/model'
import { TextSelection, type EditorState } from '@tiptap/pm/state'
import { ReactNodeViewRenderer } from '@tiptap/react'
import { branchBorders, isInlineBranch } from './branch-borders.ts'
import { branchClipboard } from './branch-clipboard.ts'
import { ZERO_WIDTH_SPACE } from './branch-text.ts'
import { conditionalBlockAttributes, createBlockId, type Condition, type ConditionalOptions } from './condition.ts'
import { ConditionalBlockNodeView, ConditionalBranchNodeView, dataTypeOf } from './conditional-views.tsx'
import { flattenBranchElement } from './flatten-branch-element.ts'

/**
 * `values` cannot be given, so a new "INCLUDES_ANY" conditional starts with null there.
 */
type NewConditional = Partial<Omit<Condition, 'values'> & { blockId: string }>

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    conditionalBlock: { insertConditionalBlock: (conditional?: NewConditional) => ReturnType }
    conditionalBlockLevel: { insertConditionalBlockLevel: (conditional?: NewConditional) => ReturnType }
  }
}

/**
 * Spans keep the conditional valid inside a paragraph. Answering false leaves events within the
 * view to the editor too.
 */
const INLINE_VIEW = { as: 'span', contentDOMElementTag: 'span', stopEvent: () => false }

const addOptions = (): ConditionalOptions => ({
  getVariables: () => [],
  isAdvPersonalizationEnabled: false,
  formatConditionalSummary: null
})

/**
 * An inline branch takes inline content only, so a block conditional is refused at any depth
 * inside one, and also where the schema lacks the node.
 */
export function canInsertBlockConditional({ schema, selection }: EditorState): boolean {
  return 'conditionalBlockLevel' in schema.nodes && !findParentNodeClosestToPos(selection.$from, isInlineBranch)
}

/** Inserts a conditional with blank branches, and puts the cursor into the first. */
function insertConditional(name: string, { onConditionalBlockInserted }: ConditionalOptions, given: NewConditional = {}): Command {
  return ({ state: { schema }, tr, commands, dispatch }) => {
    const { blockId = createBlockId(), operator = 'EQUALS', field = '' } = given
    // Only an undefined value gets the default: '' for the operators that compare with one text,
    // null for the others. A null that was passed stays null.
    const { value = operator === 'EQUALS' || operator === 'CONTAINS' ? '' : null } = given
    const blank = schema.nodes[name]!.createAndFill({ blockId, operator, field, value })!
    // `inline*` is satisfied by nothing, so filled inline branches are empty and each needs a
    // character to hold the cursor. Block branches are `block+` and already come with a block.
    const withRoom = (branch: DocumentNode) => branch.type.create(null, schema.text(ZERO_WIDTH_SPACE))
    const conditional = blank.isInline ? blank.type.create(blank.attrs, blank.children.map(withRoom)) : blank

    // Taken before the insertion, which moves the selection.
    const { from } = tr.selection
    if (!commands.insertContent(conditional)) return false
    // Without `dispatch` this is a dry run, as from `can()`: it must neither move the cursor nor
    // tell the host.
    if (!dispatch) return true

    // A block replaces a blank line and splits any other, so its place has to be looked up.
    let start: number | undefined
    // In an empty paragraph at 5 the cursor is at 6, and the block that replaces the paragraph
    // starts at 5, hence `from - 1`. Enclosing nodes are visited as well, but start earlier and
    // are passed over. The first match wins.
    tr.doc.nodesBetween(Math.max(from - 1, 0), tr.doc.content.size, (node, pos) => {
      if (node.attrs.blockId === blockId && pos >= from - 1) start ??= pos
    })
    // Steps over the opening of the conditional and of its first branch, and for a block also of
    // the block within: a start of 10 gives 12 or 13.
    if (start !== undefined) tr.setSelection(TextSelection.create(tr.doc, start + (conditional.isInline ? 2 : 3)))
    onConditionalBlockInserted?.({ operator, field })
    return true
  }
}

/** The white space between the branches of indented markup would be read as a branch of its own. */
function branchesOf(conditional: HTMLElement): HTMLElement {
  // Collects copies of the child elements only, which drops any text between them and leaves the
  // parsed markup untouched.
  const branches = document.createElement('span')
  branches.append(...[...conditional.children].map((branch) => branch.cloneNode(true)))
  return branches
}

/** One of two texts within a line, by a condition on a field. */
export const conditionalBlock = Node.create<ConditionalOptions>({
  name: 'conditionalBlock',
  group: 'inline',
  content: 'conditionalIfBranch conditionalElseBranch',
  inline: true,
  isolating: true,
  selectable: false,
  addOptions,
  addAttributes: conditionalBlockAttributes,
  // Both tags are read, but only `span` is written.
  parseHTML: () => ['span', 'div'].map((tag) => ({ tag: `${tag}[data-type="conditional-block"]`, contentElement: branchesOf })),
  renderHTML: ({ HTMLAttributes }) => ['span', mergeAttributes({ 'data-type': 'conditional-block' }, HTMLAttributes), 0],
  addNodeView: () => ReactNodeViewRenderer(ConditionalBlockNodeView, INLINE_VIEW),
  // Both plugins look after inline branches only, so they come with this node and not with the
  // block one.
  addProseMirrorPlugins: () => [branchBorders(), branchClipboard()],
  addCommands() {
    return { insertConditionalBlock: (given) => insertConditional(this.name, this.options, given) }
  }
})

/**
 * Since `inline*` admits `conditionalBlock`, conditionals can nest. The group is also how
 * `isInlineBranch` recognises a branch.
 */
const inlineBranch = (name: string) =>
  Node.create({
    name,
    group: 'conditionalBranch',
    content: 'inline*',
    inline: true,
    defining: true,
    selectable: false,
    // A span keeps its white space to the letter. A div may hold blocks, which do not fit
    // `inline*`, so it goes through `flattenBranchElement` first.
    parseHTML: () => [
      { tag: `span[data-type="${dataTypeOf(name)}"]`, preserveWhitespace: 'full' },
      { tag: `div[data-type="${dataTypeOf(name)}"]`, contentElement: flattenBranchElement }
    ],
    renderHTML: () => ['span', { 'data-type': dataTypeOf(name) }, 0],
    addNodeView: () => ReactNodeViewRenderer(ConditionalBranchNodeView, INLINE_VIEW)
  })

export const conditionalIfBranch = inlineBranch('conditionalIfBranch')
export const conditionalElseBranch = inlineBranch('conditionalElseBranch')

const blockPart = (name: string) => ({
  name,
  isolating: true,
  defining: true,
  selectable: false,
  parseHTML: () => [{ tag: `div[data-type="${dataTypeOf(name)}"]` }],
  renderHTML: ({ HTMLAttributes }: { HTMLAttributes: object }) => ['div', { 'data-type': dataTypeOf(name), ...HTMLAttributes }, 0] as const
})

/** One of two runs of blocks, by a condition on a field. */
export const conditionalBlockLevel = Node.create<ConditionalOptions>({
  ...blockPart('conditionalBlockLevel'),
  group: 'block',
  content: 'conditionalBlockLevelIfBranch conditionalBlockLevelElseBranch',
  addOptions,
  addAttributes: conditionalBlockAttributes,
  addNodeView: () => ReactNodeViewRenderer(ConditionalBlockNodeView),
  addCommands() {
    return {
      // The check comes first, so a refused call answers false before anything is built or
      // inserted.
      insertConditionalBlockLevel: (given) => (props) =>
        canInsertBlockConditional(props.state) && insertConditional(this.name, this.options, given)(props)
    }
  }
})

/**
 * `block+` means that a branch can never be without a block. Block conditionals are in the group
 * `block`, so they can nest here.
 */
const blockBranch = (name: string) =>
  Node.create({
    ...blockPart(name),
    group: 'conditionalBlockLevelBranch',
    content: 'block+',
    addNodeView: () => ReactNodeViewRenderer(ConditionalBranchNodeView)
  })

export const conditionalBlockLevelIfBranch = blockBranch('conditionalBlockLevelIfBranch')
export const conditionalBlockLevelElseBranch = blockBranch('conditionalBlockLevelElseBranch')
