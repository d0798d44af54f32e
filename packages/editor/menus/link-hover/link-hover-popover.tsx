/*
 * Draws the card for the state that the controller holds, in a portal on the document body so that
 * no container of the editor clips it. In hover mode it shows the address with buttons to open and
 * edit; in edit mode it shows a form. The form works on the link as it was when hovered, so each
 * save or delete first looks up where that link is now.
 */
import type { Editor, Range } from '@tiptap/core'
import { useMemo, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import { translate } from '#packages/i18n/index.ts'
import { LINK_POPOVER_WIDTH, LinkEditForm } from '../../links/link-edit-form.tsx'
import { openLink } from '../../links/open-link.ts'
import { useLinkEditor } from '../../links/use-link-editor.ts'
import { ExternalLinkIcon, PencilIcon } from '../../ui/icons.ts'
import { Button } from '../../ui/primitives/button.tsx'
import { findLinkRange, type HoveredLink } from './hovered-link.ts'
import { LinkHoverController } from './link-hover-controller.ts'

/** The card that opens or edits the link under the pointer. */
export function LinkHoverPopover({ editor, hoverDelay = 300 }: { editor: Editor; hoverDelay?: number }) {
  // The controller holds timers and state, so it must outlive a render. A new editor or delay
  // brings a new one, and React then unsubscribes from the old, which closes its card.
  const { subscribe, getState, popoverRef, edit, close } = useMemo(() => new LinkHoverController(editor, hoverDelay), [editor, hoverDelay])
  const state = useSyncExternalStore(subscribe, getState)
  if (!state) return null

  const { hoveredLink, mode, position } = state
  return createPortal(
    <div
      ref={popoverRef}
      className="editor-card editor-link-card"
      data-mode={mode}
      data-popover-child=""
      style={{ ...position, width: LINK_POPOVER_WIDTH }}
    >
      {mode === 'edit' ? (
        <HoveredLinkForm editor={editor} link={hoveredLink} onDone={close} />
      ) : (
        <LinkHoverContent
          url={hoveredLink.url}
          onOpenLink={() => openLink(editor, hoveredLink.url)}
          onEdit={editor.isEditable ? edit : undefined}
        />
      )}
    </div>,
    document.body
  )
}

/**
 * Without onEdit, which is the case in a read-only editor, the edit button is left out.
 */
function LinkHoverContent({ url, onOpenLink, onEdit }: { url: string; onOpenLink: () => void; onEdit?: () => void }) {
  const editLabel = translate('pkg-editor:linkHoverContent.editLink', 'Edit link')
  return (
    <>
      <span className="link-hover-url" title={url}>
        {url}
      </span>
      <div className="link-hover-actions">
        <Button
          data-style="outline"
          tooltip={translate('pkg-editor:linkHoverContent.openLink', 'Open link')}
          aria-label={translate('pkg-editor:linkHoverContent.openLinkAriaLabel', 'Open link in new tab')}
          onClick={onOpenLink}
        >
          <ExternalLinkIcon className="editor-button-icon" />
        </Button>
        {onEdit && (
          <Button data-style="outline" tooltip={editLabel} aria-label={editLabel} onClick={onEdit}>
            <PencilIcon className="editor-button-icon" />
          </Button>
        )}
      </div>
    </>
  )
}

/**
 * Saving reports its success through onSave, while deleting answers with a value, so the card
 * closes after a deletion only if that value is truthy.
 */
function HoveredLinkForm({ editor, link, onDone }: { editor: Editor; link: HoveredLink; onDone: () => void }) {
  const { url, setUrl, text, setText, error, setError, saveLink, deleteLink } = useLinkEditor({ editor, link, onSave: onDone })

  // Positions shift when the document changes, so the range is looked up at the click and not kept
  // from the hover. If the address or text differs by then, nothing is changed and the form stays
  // open with a message.
  const onLink = (act: (range: Range) => unknown) => () => {
    const range = findLinkRange(editor, link)
    if (range) act(range)
    else setError(translate('pkg-editor:linkHoverContent.linkChanged', 'Someone has changed this link meanwhile.'))
  }

  return (
    <LinkEditForm
      {...{ url, text, error }}
      onUrlChange={setUrl}
      onTextChange={setText}
      onSave={onLink(saveLink)}
      onDelete={onLink((range) => deleteLink(range) && onDone())}
    />
  )
}
