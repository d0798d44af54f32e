import type { Attribute } from '@tiptap/core'
import { PLACEHOLDER_IMAGE_PATH } from '../../upload/simulate-image-upload.ts'

export interface PictureRules {
  /** Where the team's own pictures come from. */
  webAppUrl?: string
  /** For a text that a model wrote: the address of a picture can carry words out, so a foreign one waits for a click. */
  asksFirst?: boolean
}

/** Names that only this machine or its network knows. */
const LOCAL_NAME = /^[^.]*$|\.(localhost|local|internal|intranet|lan|home|corp|private|home\.arpa)$/
const LOCAL_ADDRESS = /^(0|10|127|169\.254|192\.168|172\.(1[6-9]|2\d|3[01])|100\.(6[4-9]|[7-9]\d|1[01]\d|12[0-7]))\./

function isPublicHost(hostname: string): boolean {
  const name = hostname.replace(/\.$/, '')
  // In brackets: few pictures are linked by such a number, and many of these lead back to this machine.
  return !name.startsWith('[') && !LOCAL_NAME.test(name) && !LOCAL_ADDRESS.test(name)
}

/** What becomes of a stored source. It comes from anybody and would load by itself, from a service on this machine too. */
export function fateOfPicture(src: unknown, { webAppUrl, asksFirst }: PictureRules): 'shown' | 'asked' | 'withheld' {
  if (typeof src !== 'string') return 'withheld'
  if (/^data:image\//i.test(src) || src === PLACEHOLDER_IMAGE_PATH) return 'shown'
  const url = URL.canParse(src) ? new URL(src) : undefined
  if (webAppUrl && url?.origin === new URL(webAppUrl).origin) return 'shown'
  if (url?.protocol !== 'https:' || !isPublicHost(url.hostname)) return 'withheld'
  return asksFirst ? 'asked' : 'shown'
}

/** Marks a note's own pictures in what is copied. */
export const OWN_PICTURE = 'data-note-picture'

/** In HTML, a source that may not load by itself goes where no browser loads it, and still survives a cut and a paste. */
export const guardedSourceAttribute = (rules: PictureRules): Attribute => ({
  default: null,
  parseHTML: (element) => element.getAttribute('data-withheld-src') ?? element.getAttribute('src'),
  renderHTML: ({ src }) => ({
    [OWN_PICTURE]: '',
    ...(fateOfPicture(src, rules) === 'shown' ? { src } : { src: '', 'data-withheld-src': src })
  })
})
