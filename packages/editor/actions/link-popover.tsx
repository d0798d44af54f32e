/*
 * Lets the user set, edit and remove the link at the selection, through a toolbar button that
 * opens a form. `useLinkState` says whether a link can be set or is active, and `useLinkPopover`
 * adds the form's fields and its save and delete operations. `LinkEditorContent` binds these to
 * the form and reports through `onDone` when the work is over. `LinkPopover` owns the open state,
 * opens by itself when the selection enters a link, and closes and refocuses the editor on
 * `onDone`.
 */
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { schemaHasMark } from '../document/editor-abilities.ts'
import { canSetLink } from '../links/link-commands.ts'
import { LINK_POPOVER_WIDTH, LinkEditForm } from '../links/link-edit-form.tsx'
import { useLinkEditor, type LinkFields } from '../links/use-link-editor.ts'
import { escapeToEditor } from '../ui/floating/editor-focus.ts'
import { LinkIcon } from '../ui/icons.ts'
import { Button, type ButtonProps } from '../ui/primitives/button.tsx'
import { EditorPopover, EditorPopoverContent, EditorPopoverTrigger } from '../ui/primitives/popover.tsx'
import { useContextEditor } from '../ui/use-editor-instance.ts'
import { useActionState, type ActionOptions } from './action-unit.ts'

interface LinkOptions extends ActionOptions {
  onSetLink?: () => void
}

export function useLinkState(options: ActionOptions = {}) {
  const { isVisible, isAvailable, isActive } = useActionState(
    {
      showsWhenReadOnly: true,
      isInstalled: (editor) => schemaHasMark('link', editor),
      canRun: canSetLink,
      // A read-only editor can still show the button, but it never marks a link as active. That
      // also keeps the popover from opening by itself there.
      isActive: (editor) => editor.isEditable && editor.isActive('link')
    },
    options
  )
  return { isVisible, canSet: isAvailable, isActive }
}

function selectedLink(editor: Editor): LinkFields {
  const { selection, doc } = editor.state
  // The text is joined without a block separator: a selection over the end of "ab" and the start
  // of "cd" gives "abcd". A bare cursor gives an empty text, and a selection outside a link an
  // empty address.
  return { url: editor.getAttributes('link').href ?? '', text: doc.textBetween(selection.from, selection.to) }
}

/** The link unit, with the form's state for the selection. */
export function useLinkPopover({ onSetLink, ...options }: LinkOptions = {}) {
  const editor = useContextEditor(options.editor)
  // Without an editor the selector yields null, and the form falls back to empty fields.
  const link = useEditorState({ editor, selector: () => editor && selectedLink(editor) }) ?? { url: '', text: '' }
  const label = translate('pkg-editor:useLinkPopover.label', 'Link')
  return { ...useLinkState(options), ...useLinkEditor({ editor, link, onSave: onSetLink }), label, Icon: LinkIcon }
}

export function LinkButton({ children, ...props }: ButtonProps) {
  const label = translate('pkg-editor:linkPopover.label', 'Link')
  return (
    <Button data-style="ghost" tabIndex={-1} aria-label={label} tooltip={label} {...props}>
      {children ?? <LinkIcon className="editor-button-icon" />}
    </Button>
  )
}

/** The form for the selection. `onDone` follows all but a refused address, which stays to be corrected. */
export function LinkEditorContent({ editor, onSetLink, onDone }: LinkOptions & { onDone?: () => void }) {
  const { url, setUrl, text, setText, error, saveLink, deleteLink } = useLinkPopover({
    editor,
    // The caller's `onSetLink` runs before `onDone`, so it is called before the popover closes.
    onSetLink() {
      onSetLink?.()
      onDone?.()
    }
  })

  // A blank address, spaces included, finishes without calling `saveLink`. Deleting finishes only
  // if `deleteLink` reports success.
  return (
    <LinkEditForm
      {...{ url, text, error }}
      onUrlChange={setUrl}
      onTextChange={setText}
      onSave={() => (url.trim() ? saveLink() : onDone?.())}
      onDelete={() => deleteLink() && onDone?.()}
    />
  )
}

interface LinkPopoverProps extends LinkOptions, ButtonProps {
  onOpenChange?: (open: boolean) => void
  autoOpenOnLinkActive?: boolean
}

export function LinkPopover({
  editor: given,
  hideWhenUnavailable,
  onSetLink,
  onOpenChange,
  autoOpenOnLinkActive = true,
  ...props
}: LinkPopoverProps) {
  const editor = useContextEditor(given)
  const { isVisible, canSet, isActive } = useLinkState({ editor, hideWhenUnavailable })
  const [isOpen, setIsOpen] = useState(false)

  const opensItself = autoOpenOnLinkActive && isActive
  const [openedItself, setOpenedItself] = useState(false)
  // Compares with the last render, so that only a change of `opensItself` acts. Entering a link
  // turns false into true and opens the popover once. If the user then closes it, both values stay
  // true and it remains closed until the selection leaves the link and enters one again. Setting
  // the state during render, rather than in an effect, makes React render again before it paints,
  // and the comparison keeps this from looping.
  if (opensItself !== openedItself) {
    setOpenedItself(opensItself)
    if (opensItself) setIsOpen(true)
  }
  // Must stay below the hooks, which React needs to run in the same order on each render.
  if (!isVisible) return null

  function changeOpen(open: boolean) {
    setIsOpen(open)
    onOpenChange?.(open)
  }

  // Closes first and then returns the focus, so that typing goes on in the document.
  function finish() {
    changeOpen(false)
    editor?.commands.focus()
  }

  return (
    <EditorPopover open={isOpen} onOpenChange={changeOpen}>
      <EditorPopoverTrigger asChild>
        <LinkButton
          disabled={!canSet}
          data-disabled={!canSet}
          data-active-state={isActive ? 'on' : 'off'}
          aria-pressed={isActive}
          {...props}
        />
      </EditorPopoverTrigger>
      <EditorPopoverContent
        usePortal={false}
        style={{ width: LINK_POPOVER_WIDTH, padding: '1rem' }}
        onEscapeKeyDown={escapeToEditor(editor)}
      >
        <LinkEditorContent editor={editor} onSetLink={onSetLink} onDone={finish} />
      </EditorPopoverContent>
    </EditorPopover>
  )
}
