/*
 * Keeps the list of files being uploaded, with progress and outcome, for a component to show.
 * `uploadFiles` checks the batch, then each file is checked, listed and uploaded on its own. An
 * item's abort signal does two jobs: it tells the uploader to stop, and it marks the item as
 * removed, which every later step looks at.
 */
import { useState } from 'react'
import type { ImageUploadOptions } from '../schema/nodes/image-upload.ts'

export interface UploadItem {
  id: string
  file: File
  progress: number
  status: 'uploading' | 'success' | 'error'
  url?: string
  abortController: AbortController
}

type QueueOptions = Pick<ImageUploadOptions, 'maxSize' | 'limit' | 'accept' | 'upload' | 'onSuccess' | 'onError'>

/** The file picker's own filter, such as "image/*,.pdf", which a drop does not go through. */
function isAccepted({ name, type }: File, accept: string): boolean {
  return accept
    .toLowerCase()
    .split(',')
    .map((entry) => entry.trim())
    .some((entry) => (entry.startsWith('.') ? name.toLowerCase().endsWith(entry) : type.startsWith(entry.replace(/\*.*/, ''))))
}

/** Uploads files side by side. Every failure goes to `onError`. */
export function useUploadQueue({ maxSize, limit, accept, upload, onSuccess, onError }: QueueOptions) {
  const [fileItems, setFileItems] = useState<UploadItem[]>([])

  // The empty list lets a caller report a refusal and answer "nothing stored" in one step.
  function refuse(message: string): [] {
    onError?.(new Error(message))
    return []
  }

  // Answers a list of one stored file or of none. Failures of the uploader are caught here, so one
  // of them does not reject the whole batch.
  async function uploadFile(file: File) {
    if (!isAccepted(file, accept)) return refuse(`File type not accepted (${file.name})`)
    if (file.size > maxSize) return refuse(`File size exceeds maximum allowed (${maxSize / 1024 / 1024}MB)`)

    const item: UploadItem = { id: crypto.randomUUID(), file, progress: 0, status: 'uploading', abortController: new AbortController() }
    const { signal } = item.abortController
    // Works on the latest list, since several uploads change it at once. For an item already
    // removed it changes nothing.
    const update = (change: Partial<UploadItem>) =>
      setFileItems((items) => items.map((other) => (other.id === item.id ? { ...other, ...change } : other)))
    setFileItems((items) => [...items, item])

    try {
      if (!upload) throw new Error('Upload function is not defined')
      const url = await upload(file, ({ progress }) => update({ progress }), signal)
      if (!url) throw new Error('Upload failed: No URL returned')
      // An uploader may finish in spite of the signal. A removed file then counts neither as a
      // success nor, below, as a failure.
      if (signal.aborted) return []
      update({ status: 'success', url, progress: 100 })
      onSuccess?.(url)
      return [{ file, url, signal }]
    } catch (error) {
      if (signal.aborted) return []
      update({ status: 'error', progress: 0 })
      onError?.(error instanceof Error ? error : new Error('Upload failed'))
      return []
    }
  }

  /** Answers, once all have settled, the files that were stored and that the user has not removed since. */
  async function uploadFiles(files: File[]): Promise<{ file: File; url: string }[]> {
    if (files.length === 0) return refuse('No files to upload')
    // A limit of 0 or none lets any number through. Too many files refuse the whole batch.
    if (limit && files.length > limit) return refuse(`Maximum ${limit} file${limit === 1 ? '' : 's'} allowed`)
    const stored = await Promise.all(files.map(uploadFile))
    // Checked again because a file stored early can be removed while slower ones are still
    // running.
    return stored.flat().filter(({ signal }) => !signal.aborted)
  }

  function removeItems(removed: UploadItem[]) {
    for (const { abortController, url } of removed) {
      // Must come before the list is filtered, which goes by the aborted signals.
      abortController.abort()
      // Has no effect on a URL that is not an object URL.
      if (url) URL.revokeObjectURL(url)
    }
    setFileItems((items) => items.filter(({ abortController }) => !abortController.signal.aborted))
  }

  return {
    fileItems,
    uploadFiles,
    removeFileItem: (id: string) => removeItems(fileItems.filter((item) => item.id === id)),
    clearAllFiles: () => removeItems(fileItems)
  }
}
