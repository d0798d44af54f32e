import { IMAGE_UPLOAD_SIZE_LIMIT, type UploadFunction } from '../schema/nodes/image-upload.ts'

export const PLACEHOLDER_IMAGE_PATH = '/images/editor-ui-placeholder-image.jpg'

const STEP_MS = 500

/** Plays an upload for trying out the upload block. It never reads the file, so no note may be given it as its uploader. */
export const simulateImageUpload: UploadFunction = async (file, onProgress, signal) => {
  if (!file) throw new Error('No file provided')
  if (file.size > IMAGE_UPLOAD_SIZE_LIMIT) throw new Error(`File size exceeds maximum allowed (${IMAGE_UPLOAD_SIZE_LIMIT / 1024 / 1024}MB)`)

  for (let progress = 0; progress <= 100; progress += 10) {
    if (signal?.aborted) throw new Error('Upload cancelled')
    await new Promise((resolve) => setTimeout(resolve, STEP_MS))
    onProgress?.({ progress })
  }
  return PLACEHOLDER_IMAGE_PATH
}
