import type { Attribute } from '@tiptap/core'
import { PLACEHOLDER_IMAGE_PATH } from '../../upload/simulate-image-upload.ts'

/** A stored source comes from anybody. One that names a file or a network share would make the machine log on to it. */
export function isShowableImageSource(src: unknown): src is string {
  return typeof src === 'string' && (/^(https?:\/\/|data:image\/)/i.test(src) || src === PLACEHOLDER_IMAGE_PATH)
}

/** In HTML, a source that may not be shown goes where no browser loads it, and still survives a cut and a paste. */
export const guardedSourceAttribute: Attribute = {
  default: null,
  parseHTML: (element) => element.getAttribute('data-withheld-src') ?? element.getAttribute('src'),
  renderHTML: ({ src }) => (isShowableImageSource(src) ? { src } : { src: '', 'data-withheld-src': src })
}
