import { translate } from '#packages/i18n/index.ts'
import { toast } from '#packages/ui/index.ts'
import { openAddress, sanitizeUrl } from '../../links/link-address.ts'

export interface DownloadOptions {
  /** Turns the stored source into the address to fetch. */
  resolveFileUrl?: (src: string) => Promise<string>
  downloadMethod?: 'auto' | 'download' | 'open'
}

/** How the name of a picture's file ends. */
export const PICTURE_ENDING = /\.(jpe?g|png|gif|webp|svg|bmp|avif)$/i
const PICTURE_DATA = /^data:(image\/[\w.+-]+)/i

/** Name and address come from whoever wrote the note, so the file always ends as a picture does, never as a program. */
export function pictureFileName(hint: string | undefined, address: string, contentType = ''): string {
  const name = hint || `image-${Date.now()}`
  if (PICTURE_ENDING.test(name)) return name
  const endingOf = (text: string) => text.match(PICTURE_ENDING)?.[0].toLowerCase()
  const byType = contentType
    .toLowerCase()
    .replace('jpeg', 'jpg')
    .replace(/^image\/(\w+).*/, '.$1')
  return name + (endingOf(new URL(address).pathname) ?? endingOf(byType) ?? '.jpg')
}

/** Saves a picture as a file. One that cannot be fetched opens in the browser instead. */
export async function downloadImage(
  src: string,
  hint: string | undefined,
  { resolveFileUrl, downloadMethod }: DownloadOptions
): Promise<boolean> {
  let resolved: string
  try {
    resolved = (await resolveFileUrl?.(src)) ?? src
  } catch (error) {
    console.error('Failed to download image:', error)
    return openAddress(src)
  }

  const dataType = resolved.match(PICTURE_DATA)?.[1]
  if (dataType) return saveAs(resolved, pictureFileName(hint, resolved, dataType))

  const address = sanitizeUrl(resolved, location.href)
  if (address === '#') {
    console.error('Invalid or unsafe URL after sanitization')
    return false
  }
  if (downloadMethod === 'open') return openAddress(address)
  if (new URL(address).origin === location.origin) return saveAs(address, pictureFileName(hint, address))

  const body = await fetchBody(address)
  if (!body) return openAddress(address)
  if (!(await isPicture(body))) {
    toast({
      title: translate('pkg-editor:useImageDownload.noPicture', 'This address holds no picture, so nothing was saved'),
      variant: 'destructive'
    })
    return false
  }
  const temporary = URL.createObjectURL(body)
  saveAs(temporary, pictureFileName(hint, address, body.type))
  URL.revokeObjectURL(temporary)
  return true
}

async function fetchBody(address: string): Promise<Blob | undefined> {
  try {
    const response = await fetch(address)
    return response.ok ? await response.blob() : undefined
  } catch (error) {
    console.warn('Fetch download failed:', error)
    return undefined
  }
}

/** File stores often send pictures without naming their type. */
async function isPicture(body: Blob): Promise<boolean> {
  if (body.type.startsWith('image/')) return true
  try {
    const decoded = await createImageBitmap(body)
    decoded.close()
    return true
  } catch (error) {
    console.error('Failed to download image:', error)
    return false
  }
}

function saveAs(href: string, download: string): true {
  Object.assign(document.createElement('a'), { href, download }).click()
  // The app's window shows nothing of a download by itself.
  toast({ title: translate('pkg-editor:useImageDownload.started', 'Saving the image to your Downloads folder') })
  return true
}
