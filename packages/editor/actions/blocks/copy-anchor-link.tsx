/*
 * Copies a link to the selected block to the clipboard. The action looks up the block's id, tells
 * the callbacks whether there was one, and writes the link built from it. The hook and the button
 * wrap the same action and hand onCopied on as its completion callback.
 */
import type { Editor } from '@tiptap/core'
import { translate } from '#packages/i18n/index.ts'
import { anchorLinkTo, canLinkToBlocks, getNodeIdAttributeName } from '../../document/anchor-link.ts'
import { getSelectedBlockNode } from '../../document/read-selection.ts'
import { LinkIcon } from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from '../action-unit.ts'

interface AnchorLinkOptions {
  onExtractedNodeId?: (nodeId: string | null) => void
  onNodeIdNotFound?: (isMissing: boolean) => void
  onCopied?: () => void
}

/**
 * A missing block and a missing or falsy id all become null, so callers have one case to test.
 */
const getSelectedNodeId = (editor: Editor): string | null =>
  getSelectedBlockNode(editor)?.node.attrs[getNodeIdAttributeName(editor)] || null

const copyAnchorLinkAction = ({ onExtractedNodeId, onNodeIdNotFound }: AnchorLinkOptions): ActionDefinition<Promise<boolean>> => ({
  label: translate('pkg-editor:useCopyAnchorLink.label', 'Copy anchor link'),
  tooltip: translate('pkg-editor:copyAnchorLinkButton.tooltip', 'Copy anchor link'),
  Icon: LinkIcon,
  shortcutKeys: 'mod+ctrl+l',
  bindsShortcut: true,
  hidesInInlineCode: true,
  isNeverDisabled: true,
  failureText: 'Failed to copy node ID to clipboard:',
  // Being installed asks for linkable blocks and a selected block, while canRun further asks that
  // this block carries an id.
  isInstalled: (editor) => canLinkToBlocks() && getSelectedBlockNode(editor) !== null,
  canRun: (editor) => getSelectedNodeId(editor) !== null,
  async run(editor) {
    const nodeId = getSelectedNodeId(editor)
    onExtractedNodeId?.(nodeId)
    // Called on each run, with false when an id was found, so a caller can store the value
    // directly as its state.
    onNodeIdNotFound?.(nodeId === null)
    if (nodeId === null) return false
    // A refused write rejects the promise, whereas a missing id resolves to false.
    await navigator.clipboard.writeText(anchorLinkTo(nodeId))
    return true
  }
})

export function useCopyAnchorLink(options: ActionOptions & AnchorLinkOptions = {}) {
  const unit = useActionUnit(copyAnchorLinkAction(options), { ...options, onDone: options.onCopied })
  return { ...unit, canCopyAnchorLink: unit.isAvailable, handleCopyAnchorLink: unit.handleAction }
}

export function CopyAnchorLinkButton({ onExtractedNodeId, onNodeIdNotFound, onCopied, ...props }: ActionButtonProps & AnchorLinkOptions) {
  return <ActionButton action={copyAnchorLinkAction({ onExtractedNodeId, onNodeIdNotFound })} onDone={onCopied} {...props} />
}
