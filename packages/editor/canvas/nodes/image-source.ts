import { PLACEHOLDER_IMAGE_PATH } from '../../upload/simulate-image-upload.ts'

/** A stored source comes from anybody. One that names a file or a network share would make the machine log on to it. */
export function isShowableImageSource(src: unknown): src is string {
  return typeof src === 'string' && (/^(https?:\/\/|data:image\/)/i.test(src) || src === PLACEHOLDER_IMAGE_PATH)
}
