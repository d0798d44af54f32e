/*
 * Puts together the list of extensions from which a note's editor is built. The stored schema
 * comes first, with some entries swapped for versions that have views, then the binding to the
 * shared document and the carets of colleagues, then what handles typing, pasting and keys. The
 * same picture rules go to the image view and to the paste filter, so both judge an address alike.
 */
import type { Extensions } from '@tiptap/core'
import { Placeholder, Selection } from '@tiptap/extensions'
import type { Doc } from 'yjs'
import { translate } from '#packages/i18n/index.ts'
import { linksToPlaces } from '../links/open-link.ts'
import { noteSchemaExtensions } from '../schema/note-schema.ts'
import { tableHandleExtension } from '../tables/handles/table-handle-extension.ts'
import { tableKit } from '../tables/table-kit.ts'
import { imageUploadWithView } from '../upload/image-upload-with-view.ts'
import { clickBetweenBlocks } from './click-between-blocks.ts'
import type { CollabUser } from './collaboration/collab-user.tsx'
import type { CollaborationProvider } from './collaboration/collaboration-provider.ts'
import { colleagueCarets } from './collaboration/colleague-carets.ts'
import { noteBinding } from './collaboration/note-binding.ts'
import { copiedText } from './copied-text.ts'
import { disableRtlShortcut } from './disable-rtl-shortcut.ts'
import { keepTab } from './keep-tab.ts'
import { citationRefWithView } from './nodes/citation-ref-view.tsx'
import { emojiWithView } from './nodes/emoji-view.ts'
import type { PictureRules } from './nodes/image-source.ts'
import { blockMathWithView, inlineMathWithView } from './nodes/math-view.ts'
import { imageWithView } from './nodes/resizable-image-view.tsx'
import { pastedColors } from './pasted-colors.ts'
import { pastedLayout } from './pasted-layout.ts'
import { pastedPictures } from './pasted-pictures.ts'
import { stayInBounds } from './stay-in-bounds.ts'
import { pastedCode, underscoredWords, withMarkingSigns } from './typing/marking-signs.ts'
import { repeatedMarkers } from './typing/repeated-markers.ts'
import { takeBackEnter } from './typing/take-back-enter.ts'
import { typography } from './typing/typography.ts'
import { uiState } from './ui-state.ts'

/** Extensions with views and keys, each in place of the schema's one of the same name. They store nothing more. */
const withViews = (pictures: PictureRules): Extensions => [
  emojiWithView,
  tableKit.configure({ table: { resizable: true } }),
  blockMathWithView,
  inlineMathWithView,
  imageWithView.configure({ pictures }),
  imageUploadWithView,
  citationRefWithView
]

/**
 * `NoteCanvasEditor` reads these when it opens a note, and opens again only for another `ydoc` or
 * awareness. A new user, placeholder or set of picture rules alone does not reach an editor that
 * is already open.
 */
interface NoteExtensionOptions {
  ydoc: Doc
  provider: CollaborationProvider
  user: CollabUser
  /**
   * An empty string counts as left out and gives the translated default.
   */
  placeholder?: string
  pictures?: PictureRules
}

/** All that the editor of a note is made of. */
export function noteExtensions({
  ydoc,
  provider,
  user: { id, name, color },
  placeholder,
  pictures = {}
}: NoteExtensionOptions): Extensions {
  // Looked up by the names in the schema's list, which also sets the order. A view whose name is
  // not in that list would be dropped without an error, so a renamed node must change in both
  // places.
  const shownBy = new Map(withViews(pictures).map((extension) => [extension.name, extension]))
  // Tiptap sorts extensions by priority, and their place in this list matters only among equals.
  // `pastedColors` has priority 1, far below the default of 100, so it works on pasted content
  // after those with the default, wherever it stands here.
  return [
    ...noteSchemaExtensions.map((stored) => withMarkingSigns(shownBy.get(stored.name) ?? stored)),
    noteBinding(ydoc),
    colleagueCarets.configure({ provider, user: { id, name, color } }),
    Placeholder.configure({
      placeholder: placeholder || translate('pkg-editor:noteCanvasEditor.placeholder', "Write, or type '/' for commands…")
    }),
    Selection,
    typography,
    underscoredWords,
    pastedCode,
    repeatedMarkers,
    takeBackEnter,
    tableHandleExtension,
    clickBetweenBlocks,
    linksToPlaces,
    uiState,
    stayInBounds,
    pastedLayout,
    pastedPictures(pictures),
    pastedColors,
    copiedText,
    disableRtlShortcut,
    keepTab
  ]
}
