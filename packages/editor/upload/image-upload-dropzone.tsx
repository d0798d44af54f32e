import { useState, type DragEvent, type ReactNode } from 'react'
import { translate, translatePlural } from '#packages/i18n/index.ts'
import { ImageUploadIcon } from '../ui/icons.ts'
import { joinClassNames } from '../ui/join-class-names.ts'

export function ImageUploadDragArea({ onFiles, children }: { onFiles: (files: File[]) => void; children: ReactNode }) {
  const [isActive, setIsActive] = useState(false)

  function follow(event: DragEvent) {
    event.preventDefault()
    event.stopPropagation()
    const { type, currentTarget, relatedTarget, dataTransfer } = event
    setIsActive(type === 'dragleave' ? currentTarget.contains(relatedTarget as Node) : type !== 'drop')
    if (type === 'drop' && dataTransfer.files.length > 0) onFiles(Array.from(dataTransfer.files))
  }

  return (
    <div
      className={joinClassNames('editor-image-upload-drag-area', isActive && 'drag-active')}
      onDragEnter={follow}
      onDragOver={follow}
      onDragLeave={follow}
      onDrop={follow}
    >
      {children}
    </div>
  )
}

export function ImageUploadDropzone({ maxSize, limit }: { maxSize: number; limit: number }) {
  const [before, emphasised, after] = translate(
    'pkg-editor:imageUploadNode.dropzoneText',
    '<em>Click to upload</em> or drag and drop'
  ).split(/<\/?em>/)

  return (
    <>
      <ImageUploadIcon className="editor-image-upload-icon" />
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
