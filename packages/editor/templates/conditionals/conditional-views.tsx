/*
 * Renders conditionals and their branches in React, for the inline and the block shape alike.
 * `useFrame` derives from the node what differs: the tag, the translation scope and the chip
 * colour, which follows the nesting depth. The conditional draws the "If" chip and its branches
 * draw the rest, so the parts agree in colour only because both count depth in the same way. The
 * chips lie outside `NodeViewContent` and are no part of the document.
 */
import type { Editor, NodeViewProps } from '@tiptap/core'
import { NodeViewContent, NodeViewWrapper, useEditorState } from '@tiptap/react'
import { useState, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { BranchIcon } from '../../ui/icons.ts'
import { joinClassNames } from '../../ui/join-class-names.ts'
import '../templates.css'
import { ConditionalChipSummary, type Condition, type ConditionalOptions } from './condition.ts'
import { useConditionalChipPopover } from './use-conditional-chip-popover.ts'
import { useConditionalSummaryRefresh } from './use-conditional-summary-refresh.ts'

/**
 * Colours repeat after the last: depth 3 is rose, depth 4 purple again.
 */
const CONDITIONAL_CHIP_COLOURS = ['purple', 'teal', 'amber', 'rose']

/** "conditionalIfBranch" as its element names it: "conditional-if-branch". */
export const dataTypeOf = (nodeName: string) => nodeName.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)

/** The node's own parent is not counted, so that a conditional and its branches are equally deep. */
function conditionalNestingDepth({ state: { doc } }: Editor, pos: number | undefined): number {
  // `resolve` throws for a position outside the document, and `getPos` may have none to give, so
  // both cases count as the outermost level.
  if (pos === undefined || pos > doc.content.size) return 0
  const $pos = doc.resolve(pos)
  // The length stops one short of the parent, which sits at `$pos.depth`. For a conditional in a
  // paragraph only the document is looked at, giving 0. For its branch it is document and
  // paragraph, again 0. For a conditional inside that branch the outer conditional is included,
  // giving 1.
  const ancestors = Array.from({ length: $pos.depth }, (_, depth) => $pos.node(depth).type.name)
  return ancestors.filter((name) => name === 'conditionalBlock' || name === 'conditionalBlockLevel').length
}

/** What the views of a line's conditional and of a block's differ in, and the colour of their chips. */
function useFrame({ editor, getPos, node }: NodeViewProps) {
  // The initialiser runs once, at mounting, so a mounted chip keeps its colour even if its depth
  // changes later.
  const [depth] = useState(() => conditionalNestingDepth(editor, getPos()))
  return {
    Tag: node.isInline ? ('span' as const) : ('div' as const),
    scope: node.isInline ? 'conditional' : 'conditionalBlockLevel',
    colour: CONDITIONAL_CHIP_COLOURS[depth % CONDITIONAL_CHIP_COLOURS.length]
  }
}

const ChipText = ({ children }: { children: ReactNode }) => (
  <>
    <BranchIcon aria-hidden />
    {children}
  </>
)

/** The "If" chip with the condition, and the branches behind it. */
export function ConditionalBlockNodeView(props: NodeViewProps) {
  const { editor, node, extension } = props
  const { isAdvPersonalizationEnabled, formatConditionalSummary }: ConditionalOptions = extension.options
  const { Tag, colour } = useFrame(props)
  const openPopover = useConditionalChipPopover(props)
  // Subscribes to the editor, so the chip follows when editing is switched on or off. The host's
  // option has to allow it as well.
  const isClickable = useEditorState({ editor, selector: () => editor.isEditable }) && isAdvPersonalizationEnabled
  useConditionalSummaryRefresh(editor)

  const { blockId, field, operator, value, values } = node.attrs
  // The host's formatter and the default summary get the same object, with no null field or
  // operator. Below, only null or undefined leads to the default summary: an empty text from the
  // host is shown as it is.
  const condition: Condition = { field: field ?? '', operator: operator ?? 'EQUALS', value, values }

  return (
    <NodeViewWrapper
      as={Tag}
      className="conditional-block-node"
      data-type={dataTypeOf(node.type.name)}
      data-block-id={blockId ?? undefined}
    >
      <Tag contentEditable={false} className="conditional-chip-holder">
        <button
          type="button"
          className={joinClassNames('conditional-chip', isClickable ? 'cursor-pointer hover:opacity-80' : 'cursor-default')}
          data-colour={colour}
          onClick={({ currentTarget }) => isClickable && openPopover(currentTarget)}
        >
          <ChipText>
            {translate(`pkg-editor:${node.type.name}NodeView.ifPrefix`, 'If')}{' '}
            {formatConditionalSummary?.(condition) ?? ConditionalChipSummary(condition)}
          </ChipText>
        </button>
      </Tag>
      <NodeViewContent<typeof Tag> as={Tag} />
    </NodeViewWrapper>
  )
}

/** A branch. The second stands between the chips "Otherwise" and "End". */
export function ConditionalBranchNodeView(props: NodeViewProps) {
  const { name } = props.node.type
  const { Tag, scope, colour } = useFrame(props)
  // Gives false for an "if" branch, for which React renders nothing. The ending matches both
  // `conditionalElseBranch` and `conditionalBlockLevelElseBranch`, while `scope` keeps their
  // translations apart.
  const chip = (key: string, english: string) =>
    name.endsWith('ElseBranch') && (
      <Tag contentEditable={false} className="conditional-chip-holder">
        <span className="conditional-chip" data-colour={colour}>
          <ChipText>{translate(`pkg-editor:${scope}BranchNodeView.${key}`, english)}</ChipText>
        </span>
      </Tag>
    )

  // The order makes the chips enclose the text: "Otherwise" also marks where the first branch
  // stops, and "End" closes the whole conditional.
  return (
    <NodeViewWrapper as={Tag} className="conditional-branch-node" data-type={dataTypeOf(name)}>
      {chip('otherwise', 'Otherwise')}
      <NodeViewContent<typeof Tag> as={Tag} />
      {chip('end', 'End')}
    </NodeViewWrapper>
  )
}
