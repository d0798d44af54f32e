import { mergeAttributes, Node } from '@tiptap/core'
import { omittedFromMarkdown } from './omitted-from-markdown.ts'

/** The largest picture that a note takes, in bytes. */
export const IMAGE_UPLOAD_SIZE_LIMIT = 5 * 1024 * 1024

/** Stores a picture and answers its address. Progress is a percentage. */
export type UploadFunction = (file: File, onProgress?: (event: { progress: number }) => void, signal?: AbortSignal) => Promise<string>

export interface ImageUploadOptions {
  /** The node type that each uploaded file becomes. */
  type: string
  accept: string
  /** The most files of one batch. */
  limit: number
  maxSize: number
  upload?: UploadFunction
  onError?: (error: Error) => void
  onSuccess?: (url: string) => void
  HTMLAttributes: Record<string, unknown>
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    imageUpload: { setImageUploadNode: (attributes?: Partial<Pick<ImageUploadOptions, 'accept' | 'limit' | 'maxSize'>>) => ReturnType }
  }
}

/** A drop zone that stands in the document until pictures have been uploaded through it. */
export const imageUpload = Node.create<ImageUploadOptions>({
  name: 'imageUpload',
  group: 'block',
  atom: true,
  draggable: true,
  selectable: true,

  addOptions: () => ({ type: 'image', accept: 'image/*', limit: 1, maxSize: 0, HTMLAttributes: {} }),

  addAttributes() {
    const { accept, limit, maxSize } = this.options
    return { accept: { default: accept }, limit: { default: limit }, maxSize: { default: maxSize } }
  },

  parseHTML: () => [{ tag: 'div[data-type="image-upload"]' }],
  renderHTML({ HTMLAttributes }) {
    return ['div', mergeAttributes({ 'data-type': 'image-upload' }, HTMLAttributes, this.options.HTMLAttributes)]
  },
  renderMarkdown: omittedFromMarkdown('Image upload'),

  addCommands() {
    return {
      setImageUploadNode:
        (attrs) =>
        ({ commands }) =>
          commands.insertContent({ type: this.name, attrs })
    }
  }
})
