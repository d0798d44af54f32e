/*
 * Draws one file of the upload queue as a row with its name, its size and a remove button. It
 * keeps no state: progress shows as a bar and a percentage while the status is 'uploading', and a
 * click on the button only calls `onRemove`.
 */
import { translate } from '#packages/i18n/index.ts'
import { CloseIcon, ImageUploadIcon } from '../ui/icons.ts'
import { Button } from '../ui/primitives/button.tsx'
import type { UploadItem } from './use-upload-queue.ts'

const UNITS = ['Bytes', 'KB', 'MB', 'GB']

function formatFileSize(bytes: number): string {
  // Finds the largest unit that the size reaches: 1536 gives power 1 and "1.5 KB". For 0 bytes no
  // unit matches, and the maximum turns the -1 into 0, so the text is "0 Bytes".
  const power = Math.max(
    0,
    UNITS.findLastIndex((_, power) => bytes >= 1024 ** power)
  )
  return `${Number((bytes / 1024 ** power).toFixed(2))} ${UNITS[power]}`
}

export function ImageUploadPreview({ item: { file, status, progress }, onRemove }: { item: UploadItem; onRemove: () => void }) {
  return (
    <div className="editor-image-upload-preview" data-status={status}>
      {status === 'uploading' && <div className="editor-image-upload-progress" style={{ width: `${progress}%` }} />}
      <ImageUploadIcon className="editor-image-upload-icon" />
      <div className="editor-image-upload-file-info">
        <span className="editor-image-upload-text">{file.name}</span>
        <span className="editor-image-upload-subtext">{formatFileSize(file.size)}</span>
      </div>
      {status === 'uploading' && <span className="editor-image-upload-progress-text">{progress}%</span>}
      <Button data-style="ghost" aria-label={translate('pkg-editor:imageUploadNode.removeFile', 'Remove file')} onClick={onRemove}>
        <CloseIcon className="editor-button-icon" />
      </Button>
    </div>
  )
}
