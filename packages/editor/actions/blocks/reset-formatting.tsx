/*
 * Strips marks from the selected inline content, except for the types it is told to preserve. One
 * function collects the mark occurrences within the selection; canRun checks that there are some,
 * and run removes them in a single transaction. With just a cursor there is nothing to collect, so
 * the action can't run.
 */
import type { Editor } from '@tiptap/core'
import type { Mark } from '@tiptap/pm/model'
import { translate } from '#packages/i18n/index.ts'
import { RotateCcwIcon } from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from '../action-unit.ts'

/** A comment thread of another client is no formatting. */
export const PRESERVED_MARKS = ['inlineThread']

interface ResetOptions {
  preserveMarks?: string[]
  onResetAllFormatting?: () => void
}

function removableMarks({ state: { selection, doc } }: Editor, preserveMarks: string[]) {
  const found: { from: number; to: number; mark: Mark }[] = []
  if (selection.empty) return found
  // A selection of table cells has a range for each cell, and going by ranges leaves out
  // unselected cells between them.
  for (const { $from, $to } of selection.ranges) {
    doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      // Clips the node to the range. For bold abc at 1 to 4 with b selected at 2 to 3, this gives
      // 2 to 3, and a and c stay bold.
      const selected = { from: Math.max(pos, $from.pos), to: Math.min(pos + node.nodeSize, $to.pos) }
      for (const mark of node.marks) if (node.isInline && !preserveMarks.includes(mark.type.name)) found.push({ ...selected, mark })
    })
  }
  return found
}

export const resetFormattingAction = (preserveMarks: string[] = []): ActionDefinition => ({
  label: translate('pkg-editor:useResetAllFormatting.label', 'Reset formatting'),
  tooltip: translate('pkg-editor:resetAllFormattingButton.tooltip', 'Reset formatting'),
  Icon: RotateCcwIcon,
  shortcutKeys: 'mod+r',
  bindsShortcut: true,
  canRun: (editor) => removableMarks(editor, preserveMarks).length > 0,
  run(editor) {
    const { tr } = editor.state
    // Removing a mark shifts no positions, so the ranges collected beforehand stay valid
    // throughout the loop.
    for (const { from, to, mark } of removableMarks(editor, preserveMarks)) tr.removeMark(from, to, mark)
    editor.view.dispatch(tr)
    return editor.commands.focus()
  }
})

export function useResetAllFormatting({ preserveMarks, onResetAllFormatting, ...options }: ActionOptions & ResetOptions = {}) {
  // Without preserveMarks the action's own default applies and no mark is spared; the button below
  // defaults to PRESERVED_MARKS instead.
  const unit = useActionUnit(resetFormattingAction(preserveMarks), { ...options, onDone: onResetAllFormatting })
  return { ...unit, canReset: unit.isAvailable, handleResetFormatting: unit.handleAction }
}

export function ResetAllFormattingButton({
  preserveMarks = PRESERVED_MARKS,
  onResetAllFormatting,
  ...props
}: ActionButtonProps & ResetOptions) {
  return <ActionButton action={resetFormattingAction(preserveMarks)} onDone={onResetAllFormatting} data-active-state="off" {...props} />
}
