/*
 * Groups the toolbar buttons for a selected image: three alignments, download and delete. One
 * availability check decides for the whole group, so nothing renders while no image is selected.
 */
import { isImageSelected } from '../../document/read-selection.ts'
import { Separator } from '../../ui/primitives/separator.tsx'
import { useActionState, type ActionOptions } from '../action-unit.ts'
import { DeleteNodeButton } from '../blocks/delete-node.tsx'
import { ImageAlignButton } from './image-align.tsx'
import { ImageDownloadButton } from './image-download.tsx'

/** The buttons of a selected image. */
export function ImageNodeToolbarGroup({ editor }: Pick<ActionOptions, 'editor'>) {
  // The check carries no `run`. It borrows the action state only to follow the selection.
  if (!useActionState({ canRun: isImageSelected }, { editor }).isAvailable) return null

  return (
    <>
      <ImageAlignButton editor={editor} align="left" />
      <ImageAlignButton editor={editor} align="center" />
      <ImageAlignButton editor={editor} align="right" />
      <Separator />
      <ImageDownloadButton editor={editor} />
      <Separator />
      <DeleteNodeButton editor={editor} />
    </>
  )
}
