import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { translate } from '#packages/i18n/index.ts'
import { toast } from '#packages/ui/index.ts'
import { OWN_PICTURE } from './nodes/image-source.ts'

/** Nothing stores pictures from elsewhere. Their link or their description is pasted in their place, and the user is told. */
export const pastedPictures = Extension.create({
  name: 'pastedPictures',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPastedHTML(html) {
          const { body } = new DOMParser().parseFromString(html, 'text/html')
          const pictures = [...body.querySelectorAll<HTMLImageElement>(`img:not([${OWN_PICTURE}])`)]
          if (pictures.length === 0) return html
          if (!pictures.every(isSign)) tellOfPictures()
          for (const picture of pictures) picture.replaceWith(wordsFor(picture))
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

/** Many programs draw an emoji as a picture of it. */
const isSign = ({ alt }: HTMLImageElement) => /^[^\p{L}\p{N}]+$/u.test(alt.trim())

function wordsFor(picture: HTMLImageElement): Node | string {
  const address = picture.getAttribute('src') ?? ''
  if (isSign(picture) || !/^https?:/i.test(address)) return picture.alt
  const words = picture.alt || address
  if (picture.closest('a')) return words
  const link = picture.ownerDocument.createElement('a')
  link.href = address
  link.textContent = words
  return link
}

function tellOfPictures(): void {
  toast({
    id: 'pasted-pictures',
    title: translate('pkg-editor:pastedPictures.title', 'Pictures cannot be kept here'),
    description: translate('pkg-editor:pastedPictures.description', 'A link or a description takes their place where there is one.'),
    variant: 'warning'
  })
}
