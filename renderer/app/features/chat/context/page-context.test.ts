/*
 * Runs each path through the same two steps as `useAppContext` and compares the page that comes
 * out.
 */
import { expect, test } from 'vitest'
import { getPageContextForTransport, resolveDesktopPageContext } from './page-context.ts'

const id = crypto.randomUUID()

// A detached meeting gives null, but a new note's id is no UUID: without an entity there is
// nothing to hide, and the type stays.
test.each([
  ['/', true, { type: 'home', entity: null }],
  [`/meetings/${id}/prep`, true, { type: 'meeting', entity: { id, display_name: 'Untitled meeting' } }],
  [`/meetings/${id}`, false, null],
  [`/meetings/new-note-${id}`, false, { type: 'meeting', entity: null }],
  [`/notes/${id}`, false, { type: 'note', entity: { id, display_name: '' } }],
  ['/settings/recording', false, { type: 'unknown', entity: null }]
])('what the assistant is told of %s (meeting attached: %s)', (path, isAttached, page) => {
  expect(getPageContextForTransport(resolveDesktopPageContext(path, null), isAttached)).toEqual(page)
})
