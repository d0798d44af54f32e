/*
 * Gives the upload block of the note schema its React view, lets Enter open it, and sets an
 * uploader that rejects every file with a translated message.
 */
import { ReactNodeViewRenderer } from '@tiptap/react'
import { translate } from '#packages/i18n/index.ts'
import { isNodeSelectionOfTypes } from '../document/read-selection.ts'
import { noteImageUpload } from '../schema/note-schema.ts'
import { ImageUploadNodeView } from './image-upload-node-view.tsx'

/** The upload block of notes. The backend has no place for their pictures, and the block says so. */
export const imageUploadWithView = noteImageUpload
  .extend({
    addNodeView: () => ReactNodeViewRenderer(ImageUploadNodeView),

    addKeyboardShortcuts() {
      return {
        // Passes Enter on as a click to the first child of the selected block's element. Without
        // such a selection or element it answers false, so that other handlers of Enter get their
        // turn.
        Enter: ({ editor }) => {
          const block = isNodeSelectionOfTypes(editor, [this.name]) && editor.view.nodeDOM(editor.state.selection.from)?.firstChild
          if (block instanceof HTMLElement) block.click()
          return block instanceof HTMLElement
        }
      }
    }
  })
  .configure({
    ...noteImageUpload.options,
    upload: () =>
      Promise.reject(new Error(translate('pkg-editor:imageUploadNode.unavailable', 'Pictures can’t be uploaded to notes yet.'))),
    onError: (error) => console.error('Upload failed:', error)
  })
