/*
 * Gives a conditional chip an id when it has none, and hands back a function that opens the host's
 * editor beside a given element. The host answers through `onSave`, which writes the condition to
 * the node's attributes first and then, for an inline conditional, the branch texts that changed.
 * One ref keeps the function that closes the open editor, and saving, cancelling, deleting,
 * reopening and unmounting all go through it.
 */
import type { NodeViewProps } from '@tiptap/core'
import { useEffect, useRef } from 'react'
import { readBranchText, writeBranchText } from './branch-text.ts'
import { createBlockId, type ConditionalOptions, type ConditionalPopoverRequest } from './condition.ts'

/** Opens the host's editor at a conditional's chip. It finds its conditional by its place, since a pasted copy has the same id. */
export function useConditionalChipPopover({ editor, node, getPos, extension, updateAttributes, deleteNode }: NodeViewProps) {
  const { openConditionalPopover }: ConditionalOptions = extension.options
  const closePopover = useRef<() => void>(undefined)
  const { blockId } = node.attrs

  useEffect(() => {
    if (blockId) return
    // The view is drawn in the middle of the editor's own update.
    const timer = setTimeout(() => {
      // By the time the timer runs, the editor may be destroyed or the node may have no place any
      // more, and then nothing is dispatched.
      const pos = editor.isDestroyed ? undefined : getPos()
      if (pos !== undefined)
        editor.view.dispatch(editor.state.tr.setNodeAttribute(pos, 'blockId', createBlockId()).setMeta('addToHistory', false))
    })
    return () => clearTimeout(timer)
  }, [editor, getPos, blockId])

  useEffect(() => () => closePopover.current?.(), [])

  function close() {
    closePopover.current?.()
    closePopover.current = undefined
  }

  function open(targetElement: HTMLElement) {
    close()
    const [initialIfContent = '', initialElseContent = ''] = node.isInline ? node.children.map(readBranchText) : []

    const onSave: ConditionalPopoverRequest['onSave'] = ({ field, operator, value, values, ifContent, elseContent }) => {
      updateAttributes({ field, operator, value, values })
      const pos = getPos()
      if (node.isInline && pos !== undefined) {
        // `updateAttributes` has dispatched by now, so the transaction must start from the
        // editor's present state.
        const { tr } = editor.state
        if (ifContent !== undefined && ifContent !== initialIfContent) writeBranchText(tr, pos + 1, ifContent)
        // Measured in `tr.doc` after the first write, because a longer or shorter first branch
        // moves the second. For a conditional at 5 whose first branch has size 4, the branches
        // start at 6 and 10.
        const elsePos = pos + 1 + tr.doc.nodeAt(pos + 1)!.nodeSize
        if (elseContent !== undefined && elseContent !== initialElseContent) writeBranchText(tr, elsePos, elseContent)
        editor.view.dispatch(tr)
      }
      close()
    }

    closePopover.current = openConditionalPopover?.({
      targetElement,
      initialField: node.attrs.field,
      initialOperator: node.attrs.operator,
      initialValue: node.attrs.value,
      initialValues: node.attrs.values,
      initialIfContent,
      initialElseContent,
      ...(!node.isInline && { showBranchInputs: false }),
      onSave,
      onCancel: close,
      onDelete() {
        close()
        deleteNode()
      }
    })
  }

  return open
}
