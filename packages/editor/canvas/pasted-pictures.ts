import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { translate } from '#packages/i18n/index.ts'
import { toast } from '#packages/ui/index.ts'
import { PICTURE_ENDING } from '../actions/images/download-image.ts'
import { isSafeUri } from '../links/link-address.ts'
import { goOnBelowPicture } from './go-on-below-picture.ts'
import { fateOfPicture, OWN_PICTURE, type PictureRules } from './nodes/image-source.ts'
import { standBetweenLines, standsAlone } from './pictures-between-lines.ts'
import { stayInSight } from './stay-in-sight.ts'

/**
 * Keeps pasted pictures that the note may load. Nothing stores any others: their link or their description is pasted in their place, and
 * the user is told.
 */
export const pastedPictures = (rules: PictureRules) =>
  Extension.create({
    name: 'pastedPictures',
    dispatchTransaction({ transaction, next }) {
      const isPaste = transaction.getMeta('paste')
      if (isPaste) goOnBelowPicture(transaction, this.editor.state.selection)
      next(transaction)
      if (isPaste) stayInSight(this.editor.view)
    },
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
            const pictures = [...body.querySelectorAll<HTMLImageElement>(`img:not([${OWN_PICTURE}])`)]
            if (pictures.length === 0) return html
            const telling = pictures.filter((picture) => !isOrnament(picture, rules) || picture.remove())
            // The browser makes out a link's address anew each time it is asked, which adds up where pictures and links are many.
            const links = [...body.querySelectorAll('a')].map((link) => ({ link, href: link.href }))
            for (const picture of telling) {
              if (isSign(picture)) picture.replaceWith(picture.alt)
              else if (isLoadable(picture, rules)) {
                putLinkBelow(picture, links)
                standBetweenLines(picture)
              } else {
                putWords(picture)
                tellOfPictures()
              }
            }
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

/** Whether the note may load a picture from its address. It has no room for one that comes as data. */
function isLoadable(picture: HTMLImageElement, rules: PictureRules): boolean {
  const address = picture.getAttribute('src') ?? ''
  return !/^data:/i.test(address) && fateOfPicture(address, rules) !== 'withheld'
}

/** Many programs draw an emoji as a picture of it. Some give its name, as in ":tada:". */
const isSign = ({ alt }: HTMLImageElement) => /^([^\p{L}\p{N}]+|:[\w+-]+:)$/u.test(alt.trim())

/** What only decorates a page, or counts the readers of a mail, hidden or by a single pixel. */
function isOrnament(picture: HTMLImageElement, rules: PictureRules): boolean {
  if (picture.closest('[style*="display:none" i], [style*="display: none" i]')) return true
  const { width, height } = picture.style
  const sides = [width, height, picture.getAttribute('width'), picture.getAttribute('height')]
  if (sides.some((side) => /^[01](px)?$/.test(side ?? ''))) return true
  const link = picture.closest('a')
  const isNameless = !picture.alt.trim() && (link ? link.textContent.trim() !== '' : picture.hasAttribute('alt'))
  // Many pages describe none of their pictures.
  return isNameless && !(isLoadable(picture, rules) && standsAlone(picture))
}

/** A note's pictures are no links. What one leads to stays as words, unless the pasted text names it, or it is the same picture again. */
function putLinkBelow(picture: HTMLImageElement, links: { link: HTMLAnchorElement; href: string }[]): void {
  const link = picture.closest('a')
  const address = link?.getAttribute('href') ?? ''
  if (!link || !URL.canParse(address) || !isSafeUri(address)) return
  const { href, host, pathname } = link
  if (href.split('?')[0] === picture.src.split('?')[0] || PICTURE_ENDING.test(pathname)) return
  if (links.some((other) => other.href === href && other.link.textContent.trim())) return
  // The addresses behind the icons of a mail's signature would fill the note. A mail address has no host.
  picture.after(picture.alt.trim() || host || address)
  // A picture needed none, and browsers don't even copy one that stood there.
  if (!/^\p{P}/u.test(link.nextSibling?.textContent ?? '')) link.after(' ')
}

function putWords(picture: HTMLImageElement): void {
  // A picture needs no blank between itself and a word.
  const blank = (neighbour: Node | null, edge: RegExp) => (edge.test(neighbour?.textContent ?? '') ? [' '] : [])
  picture.replaceWith(
    ...blank(picture.previousSibling, /[\p{L}\p{N}]$/u),
    wordsFor(picture),
    ...blank(picture.nextSibling, /^[\p{L}\p{N}]/u)
  )
}

function wordsFor(picture: HTMLImageElement): Node | string {
  const address = picture.getAttribute('src') ?? ''
  const words = picture.alt.trim() || translate('pkg-editor:pastedPictures.picture', 'Picture')
  if (picture.closest('a')) return words
  if (!/^https?:/i.test(address)) return picture.alt
  const link = picture.ownerDocument.createElement('a')
  link.href = address
  link.textContent = words
  return link
}

function tellOfPictures(): void {
  toast({
    id: 'pasted-pictures',
    title: translate('pkg-editor:pastedPictures.title', 'Some pictures cannot be kept here'),
    description: translate('pkg-editor:pastedPictures.description', 'A link or a description takes their place where there is one.'),
    variant: 'warning'
  })
}
