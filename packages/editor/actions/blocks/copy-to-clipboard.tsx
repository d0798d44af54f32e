/*
 * Copies the selection, or the block around selected text, to the system clipboard. The action
 * first turns the editor's content into plain text and HTML, then writes both flavours or just the
 * text, depending on the formatting option. The hook and the button differ only in how they expose
 * that action.
 */
import { isTextSelection, type Editor } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import { translate } from '#packages/i18n/index.ts'
import { getSelectedBlockNode } from '../../document/read-selection.ts'
import { ClipboardIcon } from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from '../action-unit.ts'

interface CopyOptions {
  copyWithFormatting?: boolean
  onCopied?: () => void
}

/** Selected nodes and cells count as they are. Selected text stands for its whole top-level block. */
function extractSelectionContent(editor: Editor) {
  const { selection } = editor.state
  const block = selection.empty || isTextSelection(selection) ? getSelectedBlockNode(editor) : null
  // Open depths of zero make a closed slice, so the block is copied with its own type and
  // attributes and not as loose text.
  const slice = block ? new Slice(Fragment.from(block.node), 0, 0) : selection.content()
  // Blocks are separated by a newline. A leaf adds what its type's toText returns, or nothing if
  // the type has none.
  const text = slice.content.textBetween(0, slice.content.size, '\n', (leaf) => leaf.type.spec.toText?.({ node: leaf }) ?? '')
  return { text, html: editor.view.serializeForClipboard(slice).dom.innerHTML }
}

/** The text always goes along, or a plain field would have nothing to paste. */
async function writeClipboardContent(text: string, html?: string): Promise<void> {
  if (!html) return navigator.clipboard.writeText(text)
  try {
    const flavour = (type: string, content: string) => ({ [type]: new Blob([content], { type }) })
    // Both flavours sit in one clipboard item, which leaves the choice to the place of pasting.
    await navigator.clipboard.write([new ClipboardItem({ ...flavour('text/html', html), ...flavour('text/plain', text) })])
  } catch {
    // Reached when the item can't be built or the rich write is refused. If this write fails too,
    // the rejection goes on to the caller.
    await navigator.clipboard.writeText(text)
  }
}

/**
 * An undefined copyWithFormatting from the hook or the button triggers the default here, so
 * formatting is left out only on an explicit false.
 */
const copyToClipboardAction = (withFormatting = true): ActionDefinition<Promise<boolean>> => ({
  label: translate('pkg-editor:useCopyToClipboard.label', 'Copy to clipboard'),
  tooltip: translate('pkg-editor:copyToClipboardButton.tooltip', 'Copy to clipboard'),
  Icon: ClipboardIcon,
  shortcutKeys: 'mod+c',
  bindsShortcut: true,
  isNeverDisabled: true,
  canRun: ({ state }) => !state.selection.empty,
  async run(editor) {
    const { text, html } = extractSelectionContent(editor)
    await writeClipboardContent(text, withFormatting ? html : undefined)
    return true
  }
})

export function useCopyToClipboard({ copyWithFormatting, onCopied, ...options }: ActionOptions & CopyOptions = {}) {
  const unit = useActionUnit(copyToClipboardAction(copyWithFormatting), { ...options, onDone: onCopied })
  return { ...unit, canCopyToClipboard: unit.isAvailable, handleCopyToClipboard: unit.handleAction }
}

export function CopyToClipboardButton({ copyWithFormatting, onCopied, ...props }: ActionButtonProps & CopyOptions) {
  return <ActionButton action={copyToClipboardAction(copyWithFormatting)} onDone={onCopied} {...props} />
}
