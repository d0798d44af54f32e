/*
 * Shows a spinner with a label at places in the text where a picture is awaited, as widget
 * decorations held in plugin state. The host sends an 'add' with an id and a position, and later a
 * 'remove' with the same id. In between, each transaction first moves the existing placeholders
 * along and then applies its own meta.
 */
import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { translate } from '#packages/i18n/index.ts'

/** A transaction's meta under this key adds or removes a placeholder. */
export const inlineImageUploadPlaceholderKey = new PluginKey<DecorationSet>('inlineImageUploadPlaceholder')

/**
 * `pos` counts in the document as it is after the transaction's own steps, since a new placeholder
 * is added without being mapped through them.
 */
type PlaceholderMeta = { type: 'add'; id: string; pos: number } | { type: 'remove'; id: string }

const span = (className: string, textContent = '') => Object.assign(document.createElement('span'), { className, textContent })

function createSpinnerIcon(): Element {
  // Parsing the markup puts the icon into the SVG namespace, which `createElement` would not do.
  // The holder is only there for the parsing.
  const holder = span('')
  holder.innerHTML = `<svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"
    aria-hidden="true"><path d="M21 12a9 9 0 1 1-6.219-8.56"/></svg>`
  return holder.firstElementChild!
}

function createUploadPlaceholderWidget(): HTMLElement {
  const widget = span('inline-image-upload-placeholder')
  widget.contentEditable = 'false'
  const spinner = span('inline-image-upload-placeholder__spinner')
  spinner.append(createSpinnerIcon())
  widget.append(
    spinner,
    span('inline-image-upload-placeholder__label', translate('pkg-editor:inlineImageUploadPlaceholder.label', 'Uploading image…'))
  )
  return widget
}

/**
 * The key lets the view keep the drawn element although every transaction makes new decorations.
 * Side 1 draws the widget after a cursor at the same place, which agrees with the mapping: text
 * typed there ends up before it.
 */
const placeholderAt = (pos: number, id: string) => Decoration.widget(pos, createUploadPlaceholderWidget, { id, key: id, side: 1 })

/** The editor's own mapping drops a widget with whatever follows it, even with the end of a paragraph that only gets its id. */
function followChanges(placeholders: DecorationSet, { doc, mapping }: Transaction): DecorationSet {
  const kept = placeholders.find().flatMap(({ from, spec }) => {
    // Dropped only if content on both sides went in one deletion. A placeholder at the edge of a
    // deleted range stays.
    const { pos, deletedAcross } = mapping.mapResult(from)
    return deletedAcross ? [] : [placeholderAt(pos, spec.id)]
  })
  return DecorationSet.create(doc, kept)
}

/** For a host that uploads pasted pictures: holds their place in the text meanwhile, outside the document. */
export const inlineImageUploadPlaceholder = Extension.create({
  name: 'inlineImageUploadPlaceholder',

  addProseMirrorPlugins: () => [
    new Plugin({
      key: inlineImageUploadPlaceholderKey,
      state: {
        init: () => DecorationSet.empty,
        apply(tr, previous) {
          const placeholders = followChanges(previous, tr)
          const meta = tr.getMeta(inlineImageUploadPlaceholderKey) as PlaceholderMeta | undefined
          if (meta?.type !== 'add' && meta?.type !== 'remove') return placeholders
          const { id } = meta
          // Searches the whole set, so all placeholders with this id go. An unknown id changes
          // nothing.
          if (meta.type === 'remove') return placeholders.remove(placeholders.find(undefined, undefined, (spec) => spec.id === id))
          return placeholders.add(tr.doc, [placeholderAt(meta.pos, id)])
        }
      },
      props: { decorations: (state) => inlineImageUploadPlaceholderKey.getState(state) }
    })
  ]
})
