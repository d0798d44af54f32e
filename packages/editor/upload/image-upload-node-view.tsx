/*
 * Runs the block that takes pictures into a note. Files from the picker and from the drop area
 * both go through `takeFiles`, which waits for the upload queue and then replaces the block with
 * the stored pictures. The queue's items decide what is drawn: the drop area while there are none,
 * the previews otherwise. Failures are kept apart from the queue and stay until the next files are
 * taken.
 */
import { isNodeSelection } from '@tiptap/core'
import { NodeViewWrapper, type ReactNodeViewProps } from '@tiptap/react'
import { useRef, useState, type KeyboardEvent } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { focusNextOrAppendParagraph } from '../document/move-selection.ts'
import type { ImageUploadOptions } from '../schema/nodes/image-upload.ts'
import { Button } from '../ui/primitives/button.tsx'
import { ImageUploadDragArea, ImageUploadDropzone } from './image-upload-dropzone.tsx'
import { ImageUploadPreview } from './image-upload-preview.tsx'
import { useUploadQueue } from './use-upload-queue.ts'

/** The drop zone, then the files on their way, until their pictures take the block's place. */
export function ImageUploadNodeView({ editor, node, extension, getPos }: ReactNodeViewProps) {
  const options = extension.options as ImageUploadOptions
  // These limits belong to the single block, and are passed to the queue after the extension's
  // options, so they win over them.
  const { accept, limit, maxSize } = node.attrs as ImageUploadOptions
  const input = useRef<HTMLInputElement>(null)
  const [failures, setFailures] = useState<string[]>([])

  function onError(error: Error) {
    // The `Set` shows a repeated message once, which also keeps the messages unique as keys of the
    // list below.
    setFailures((shown) => [...new Set([...shown, error.message])])
    options.onError?.(error)
  }

  const { fileItems, uploadFiles, removeFileItem, clearAllFiles } = useUploadQueue({ ...options, accept, limit, maxSize, onError })

  async function takeFiles(files: File[]) {
    if (!editor.isEditable) return
    setFailures([])
    const stored = await uploadFiles(files)
    // The document may have changed during the upload, so the block's position is asked for only
    // now.
    const pos = editor.isDestroyed ? undefined : getPos()
    // Nothing is inserted when no file was stored, the block is gone, the editor has become
    // read-only, or another type of node stands at the position.
    if (stored.length === 0 || pos === undefined || !editor.isEditable || editor.state.doc.nodeAt(pos)?.type !== node.type) return

    // The selection is taken before the dispatch, since it must tell whether the block itself was
    // selected, and afterwards the block is gone.
    const { tr, schema, selection } = editor.state
    const images = stored.map(({ file, url }) => {
      // Only the last ending is cut: `b.final.png` gives `b.final`. A name like `.png` leaves
      // nothing and becomes `unknown`.
      const name = file.name.replace(/\.[^./]+$/, '') || 'unknown'
      return schema.node(options.type, { src: url, alt: name, title: name })
    })
    editor.view.dispatch(tr.replaceWith(pos, pos + node.nodeSize, images))
    // A caret that has gone on elsewhere stays there.
    if (isNodeSelection(selection) && selection.from === pos) focusNextOrAppendParagraph(editor)
  }

  function openPicker() {
    // While files are listed, a click on the block does not open the picker.
    if (!input.current || fileItems.length > 0 || !editor.isEditable) return
    // The browser fires no `change` when the same file is chosen again, unless the field has been
    // emptied first.
    input.current.value = ''
    input.current.click()
  }

  // Enter counts only on the block itself, so pressing it on a button inside does not open the
  // picker. The file field stops its own click, which would otherwise bubble up to `openPicker`
  // and click the field again.
  return (
    <NodeViewWrapper
      className="editor-image-upload"
      tabIndex={0}
      onClick={openPicker}
      onKeyDown={({ key, target, currentTarget }: KeyboardEvent) => key === 'Enter' && target === currentTarget && openPicker()}
    >
      {fileItems.length === 0 ? (
        <ImageUploadDragArea onFiles={(files) => void takeFiles(files)}>
          <ImageUploadDropzone maxSize={maxSize} limit={limit} />
        </ImageUploadDragArea>
      ) : (
        <div className="editor-image-upload-previews">
          {fileItems.length > 1 && (
            <div className="editor-image-upload-header">
              {translate('pkg-editor:imageUploadNode.uploadingCount', 'Uploading {{count}} files', { count: fileItems.length })}
              <Button data-style="ghost" onClick={clearAllFiles}>
                {translate('pkg-editor:imageUploadNode.clearAll', 'Clear All')}
              </Button>
            </div>
          )}
          {fileItems.map((item) => (
            <ImageUploadPreview key={item.id} item={item} onRemove={() => removeFileItem(item.id)} />
          ))}
        </div>
      )}
      {failures.map((message) => (
        <div key={message} role="alert" className="editor-error">
          {message}
        </div>
      ))}
      <input
        ref={input}
        hidden
        type="file"
        name="file"
        aria-label={translate('pkg-editor:imageUploadNode.uploadImage', 'Upload image')}
        accept={accept}
        multiple={limit > 1}
        onClick={(event) => event.stopPropagation()}
        onChange={({ target: { files } }) => (files?.length ? void takeFiles(Array.from(files)) : onError(new Error('No file selected')))}
      />
    </NodeViewWrapper>
  )
}
