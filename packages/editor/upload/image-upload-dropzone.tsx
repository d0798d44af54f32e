/*
 * Takes dropped files and draws the invitation to upload. The drag area handles its four drag
 * events in one function, remembers whether something is held over it and hands dropped files to
 * its caller. The dropzone is only picture and text, with no handlers of its own.
 */
import { useState, type DragEvent, type ReactNode } from 'react'
import { translate, translatePlural } from '#packages/i18n/index.ts'
import { ImageUploadIcon } from '../ui/icons.ts'
import { joinClassNames } from '../ui/join-class-names.ts'

export function ImageUploadDragArea({ onFiles, children }: { onFiles: (files: File[]) => void; children: ReactNode }) {
  const [isActive, setIsActive] = useState(false)

  function follow(event: DragEvent) {
    // Without this the browser refuses the drop during `dragover`, and may open the file itself at
    // `drop`.
    event.preventDefault()
    event.stopPropagation()
    const { type, currentTarget, relatedTarget, dataTransfer } = event
    // Moving onto a child also fires `dragleave`, but then `relatedTarget` lies inside the area
    // and it stays active. When the pointer leaves the window, `relatedTarget` is null, `contains`
    // answers false and the area is switched off.
    setIsActive(type === 'dragleave' ? currentTarget.contains(relatedTarget as Node) : type !== 'drop')
    if (type === 'drop' && dataTransfer.files.length > 0) onFiles(Array.from(dataTransfer.files))
  }

  return (
    <div
      className={joinClassNames('editor-image-upload-drag-area', isActive && 'drag-active drag-over')}
      onDragEnter={follow}
      onDragOver={follow}
      onDragLeave={follow}
      onDrop={follow}
    >
      {children}
    </div>
  )
}

/**
 * `maxSize` is in bytes, and 5242880 is shown as 5MB. `limit` is shown as the count and also picks
 * the singular or the plural.
 */
export function ImageUploadDropzone({ maxSize, limit }: { maxSize: number; limit: number }) {
  // Expects one pair of `em` tags in the translation. The default text gives nothing before,
  // `Click to upload` as emphasised, and the rest after.
  const [before, emphasised, after] = translate(
    'pkg-editor:imageUploadNode.dropzoneText',
    '<em>Click to upload</em> or drag and drop'
  ).split(/<\/?em>/)

  return (
    <>
      <div className="editor-image-upload-dropzone">
        <svg width={43} height={57} fill="currentColor" stroke="currentColor" strokeWidth={1.5} strokeLinejoin="round" aria-hidden>
          <path
            className="editor-image-upload-dropzone-rect-primary"
            fillOpacity={0.11}
            d="M7 1h25l10 10v39a6 6 0 0 1-6 6H7a6 6 0 0 1-6-6V7a6 6 0 0 1 6-6Z"
          />
          <path className="editor-image-upload-dropzone-rect-secondary" d="M32 1v10h10Z" />
        </svg>
        <div className="editor-image-upload-icon-container">
          <ImageUploadIcon className="editor-image-upload-icon" />
        </div>
      </div>
      <span className="editor-image-upload-text">
        {before}
        <em>{emphasised}</em>
        {after}
      </span>
      <span className="editor-image-upload-subtext">
        {translatePlural(
          'pkg-editor:imageUploadNode.maxFiles',
          limit,
          { one: 'Maximum {{count}} file, {{size}}MB each.', other: 'Maximum {{count}} files, {{size}}MB each.' },
          { size: maxSize / 1024 / 1024 }
        )}
      </span>
    </>
  )
}
