import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { translate } from '#packages/i18n/index.ts'

/** A transaction's meta under this key adds or removes a placeholder. */
export const inlineImageUploadPlaceholderKey = new PluginKey<DecorationSet>('inlineImageUploadPlaceholder')

type PlaceholderMeta = { type: 'add'; id: string; pos: number } | { type: 'remove'; id: string }

const span = (className: string, textContent = '') => Object.assign(document.createElement('span'), { className, textContent })

function createUploadPlaceholderWidget(): HTMLElement {
  const widget = span('inline-image-upload-placeholder')
  widget.contentEditable = 'false'
  widget.append(
    span('inline-image-upload-placeholder__spinner'),
    span('inline-image-upload-placeholder__label', translate('pkg-editor:inlineImageUploadPlaceholder.label', 'Uploading image…'))
  )
  return widget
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
          const placeholders = previous.map(tr.mapping, tr.doc)
          const meta = tr.getMeta(inlineImageUploadPlaceholderKey) as PlaceholderMeta | undefined
          if (meta?.type !== 'add' && meta?.type !== 'remove') return placeholders
          const { id } = meta
          if (meta.type === 'remove') return placeholders.remove(placeholders.find(undefined, undefined, (spec) => spec.id === id))
          return placeholders.add(tr.doc, [Decoration.widget(meta.pos, createUploadPlaceholderWidget, { id, key: id, side: 1 })])
        }
      },
      props: { decorations: (state) => inlineImageUploadPlaceholderKey.getState(state) }
    })
  ]
})
