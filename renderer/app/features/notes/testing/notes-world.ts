/*
 * Builds the surroundings of the note tests. Its hooks set up fake timers, bridge, room and draft
 * store before each test and take the sessions, drafts and cached queries down afterwards. A test
 * steers the backend by changing the returned object, moves the clock with the time helper, and
 * writes or reads a document with the other two.
 */
import { act, cleanup } from '@testing-library/react'
import { afterEach, beforeEach, vi } from 'vitest'
import * as Y from 'yjs'
import { queryClient } from '#packages/openapi-client/index.ts'
import { pageSettings } from '../../../base/page-settings.ts'
import { answer, fakeDesktopBridge } from '../../../base/testing/fake-desktop-bridge.ts'
import { evictAllCollaborativeDocumentSessions } from '../documents/document-sessions.ts'
import { evictAllLocalNoteDrafts } from '../drafts/draft-registry.ts'
import { fakeDraftStore } from './fake-draft-store.ts'
import { room } from './fake-notes-room.ts'

/** Gives each test a device, a backend that hands out a new cookie every time, an empty room and a clock of its own. */
export function setUpNotesWorld() {
  // Empty until the first hook runs, then refilled in place, so the reference taken at set-up
  // stays good for each test.
  const world = {} as {
    store: ReturnType<typeof fakeDraftStore>
    isBackendDown: boolean
    isCookieRefused: boolean
    views: { id: string; is_default?: boolean }[] | 403
  }
  beforeEach(() => {
    vi.useFakeTimers()
    for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
    pageSettings.realtimeHost = 'localhost:4810'
    room.reset()
    let cookies = 0
    // The flags are read anew at each request, so a change in mid-test counts from the next one.
    // An unreachable backend takes precedence over a refused cookie.
    fakeDesktopBridge().apiFetch.mockImplementation(async (...[request]: { url: string }[]) => {
      if (world.isBackendDown) return answer(0, { error: 'network_error' }, true)
      if (request!.url.endsWith('/realtime-session') && world.isCookieRefused) return answer(403, { error: 'No access' })
      // Numbered c1, c2 and so on from each test's start, so a test can let the room refuse one
      // and accept its successor.
      if (request!.url.endsWith('/realtime-session')) return answer(200, { success: true, realtimeSessionCookie: `c${++cookies}` })
      // Any other address gets the views; a number in their place becomes the status of a refusal.
      return typeof world.views === 'number' ? answer(world.views, { detail: 'No access' }) : answer(200, world.views)
    })
    Object.assign(world, {
      store: fakeDraftStore(),
      isBackendDown: false,
      isCookieRefused: false,
      views: [{ id: 'view', is_default: true }]
    })
  })
  afterEach(async () => {
    cleanup()
    evictAllCollaborativeDocumentSessions()
    evictAllLocalNoteDrafts()
    queryClient.clear()
    // Delays still running, such as the 50 ms of a draft save, end here while the timers are fake,
    // not in the next test.
    await pass(100)
    vi.useRealTimers()
  })
  return world
}

/** Lets time go by, in steps between which React renders. */
export async function pass(milliseconds: number): Promise<void> {
  for (let step = 0; step < 10; step++) await act(() => vi.advanceTimersByTimeAsync(milliseconds / 10))
}

/** Adds a paragraph to a note. */
export function type(doc: Y.Doc, text: string): void {
  // Filled before it joins the document, so that paragraph and text go out as one update.
  const paragraph = new Y.XmlElement('paragraph')
  paragraph.insert(0, [new Y.XmlText(text)])
  doc.getXmlFragment('default').push([paragraph])
}

/** The paragraphs of a note that hold text. */
export function paragraphsOf(doc: Y.Doc): string[] {
  const markup = doc.getXmlFragment('default').toJSON()
  // Two paragraphs a and b split into '', a, '', b, '', and the filter leaves a and b. Formatted
  // text would come apart at its tags too.
  return markup.split(/<[^>]*>/).filter(Boolean)
}
