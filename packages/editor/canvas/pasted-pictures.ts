import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { translate } from '#packages/i18n/index.ts'
import { toast } from '#packages/ui/index.ts'
import { fateOfPicture, OWN_PICTURE, type PictureRules } from './nodes/image-source.ts'
import { goOnBelowPicture, standBetweenLines } from './pictures-between-lines.ts'

/** Keeps pasted pictures that the note may load. Nothing stores any others: their description takes their place, and the user is told. */
export const pastedPictures = (rules: PictureRules) =>
  Extension.create({
    name: 'pastedPictures',
    addProseMirrorPlugins: () => [
      new Plugin({
        // What is written after a pasted link is no part of it.
        appendTransaction(transactions, _, { tr, schema, selection: { $from } }) {
          const link = schema.marks.link!
          const endsLink = link.isInSet($from.marks()) && !link.isInSet($from.nodeAfter?.marks ?? [])
          return endsLink && transactions.some((change) => change.getMeta('paste')) ? tr.removeStoredMark(link) : null
        },
        props: {
          transformPastedHTML(html) {
            const { body } = new DOMParser().parseFromString(html, 'text/html')
            const pictures = [...body.querySelectorAll('img')]
            if (pictures.length === 0) return html
            for (const picture of pictures) {
              if (picture.hasAttribute(OWN_PICTURE)) continue
              if (isOrnament(picture)) picture.remove()
              else if (isSign(picture)) picture.replaceWith(picture.alt)
              else if (isLinked(picture, rules)) standBetweenLines(picture)
              else {
                picture.replaceWith(` ${picture.alt} `)
                tellOfPictures()
              }
            }
            goOnBelowPicture(body)
            return body.innerHTML
          },
          handlePaste(_, { clipboardData }, { size }) {
            const isPicture = size === 0 && [...(clipboardData?.files ?? [])].some(({ type }) => type.startsWith('image/'))
            if (isPicture) tellOfPictures()
            return isPicture
          }
        }
      })
    ]
  })

/** Whether the note can load a picture from its address. A note has no room for one that comes as data. */
function isLinked(picture: HTMLImageElement, rules: PictureRules): boolean {
  const address = picture.getAttribute('src') ?? ''
  return !address.startsWith('data:') && fateOfPicture(address, rules) !== 'withheld'
}

/** Many programs draw an emoji as a picture of it. */
const isSign = ({ alt }: HTMLImageElement) => /^[^\p{L}\p{N}]+$/u.test(alt.trim())

/** What only decorates the words beside it, or counts the readers of a mail by a single pixel. */
function isOrnament(picture: HTMLImageElement): boolean {
  const { width, height } = picture.style
  const sides = [width, height, picture.getAttribute('width'), picture.getAttribute('height')]
  if (sides.some((side) => /^[01](px)?$/.test(side ?? ''))) return true
  if (picture.alt.trim() || picture.closest('figure')) return false
  const around = picture.closest('a') ?? (picture.hasAttribute('alt') ? picture.parentElement : null)
  return Boolean(around?.textContent.trim())
}

function tellOfPictures(): void {
  toast({
    id: 'pasted-pictures',
    title: translate('pkg-editor:pastedPictures.title', 'Some pictures cannot be kept here'),
    description: translate('pkg-editor:pastedPictures.description', 'Their description takes their place where there is one.'),
    variant: 'warning'
  })
}
