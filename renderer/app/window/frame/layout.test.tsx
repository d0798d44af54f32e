/*
 * Mounts the whole `Layout` in a memory router and checks what the user sees of the sidebar, the
 * recent notes, signing out and requests from outside the window. A partial bridge answers the few
 * calls that matter here, and a silent proxy takes the rest. `open` has to come first in a test,
 * after its storage and answers are set, because the layout subscribes and loads on mount.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider, type RouterHistory } from '@tanstack/react-router'
import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { Toaster, TooltipProvider } from '#packages/ui/index.ts'
import type { ApiFetchRequest } from '#packages/openapi-client/operations/index.ts'
import { useChatInstanceStore } from '../../features/chat-state/chat-instance-store.ts'
import { SessionProvider } from '../../base/session/session-provider.tsx'
import { useRecentlyViewedMeetingsStore } from '../../features/meeting-records/recently-viewed/recently-viewed-meetings-store.ts'
import { answer } from '../../base/testing/fake-desktop-bridge.ts'
import { Layout } from './layout.tsx'

/**
 * The empty first name leaves 'Lee' as the name to look for in the account menu.
 */
const session = { user: { id: 'ann', first_name: '', last_name: 'Lee', email: 'ann@acme.test' }, organization_id: 'acme' }
/**
 * Organization and user, in this order, are part of the key; they have to match `session`, or the
 * layout won't find the stored meetings.
 */
const RECENTS_KEY = 'kiroa-desktop.recently-viewed-meetings:acme:ann'

const onLogout = vi.fn(async () => {})
/** Answers the question which meetings there are still. */
const listMeetings = vi.fn<() => unknown>()
/**
 * The layout hands its handlers to the fake bridge, which keeps them here. A test calls them to
 * play the main process.
 */
let openSettings: () => void
let openChat: (request: { chatId: string }) => void
let history: RouterHistory

beforeEach(() => {
  localStorage.clear()
  queryClient.clear()
  listMeetings.mockReturnValue({})
  const bridge = {
    platform: 'win32',
    // `listMeetings` is called for each request, so a test can change the answer halfway. Other
    // requests get an empty object with status 200.
    apiFetch: async ({ url }: ApiFetchRequest) => answer(200, url.endsWith('/meetings/_list') ? listMeetings() : {}),
    settings: { onOpen: (callback: typeof openSettings) => ((openSettings = callback), () => {}), getPermissionsStatus: async () => ({}) },
    chat: { onFocusAndOpenPanel: (callback: typeof openChat) => ((openChat = callback), () => {}) }
  }
  vi.stubGlobal('desktopBridge', silentBeyond(bridge))
})
afterEach(cleanup)

/** The frame holds listeners of every feature. What a test has no use for never answers and sends nothing. */
const silence: unknown = new Proxy(() => silence, { get: () => silence })

/**
 * Lays a proxy over the given part, so that a test names only the members it needs and the others
 * fall silent.
 */
function silentBeyond<Part extends object>(part: Part): Part {
  return new Proxy(part, {
    get(target, name) {
      // Awaiting `silence` stays pending: its `then` can be called but never calls back.
      if (!(name in target)) return silence
      const member: unknown = Reflect.get(target, name)
      // Nested groups are wrapped as well, so `settings.onOpen` is the fake one while other
      // members of `settings` are silent. Functions pass unchanged.
      return typeof member === 'object' && member !== null ? silentBeyond(member) : member
    }
  })
}

async function open(path: string, width = 1200) {
  // The width is set before the render, so the layout starts out in the state the test wants.
  resize(width)
  const rootRoute = createRootRoute({
    component: () => (
      <QueryClientProvider client={queryClient}>
        <TooltipProvider>
          <SessionProvider session={session}>
            <Layout onLogout={onLogout}>The page</Layout>
          </SessionProvider>
          <Toaster />
        </TooltipProvider>
      </QueryClientProvider>
    ),
    // The root route has no children, so no path matches; the layout still renders around this
    // empty result.
    notFoundComponent: () => null
  })
  history = createMemoryHistory({ initialEntries: [path] })
  render(<RouterProvider router={createRouter({ routeTree: rootRoute, history }) as never} />)
  // The router loads before it renders, so the page's text is the sign that the layout is there.
  await screen.findByText('The page')
}

/**
 * `innerWidth` doesn't change by itself in a simulated window, so it is assigned first and the
 * event then makes listeners read it.
 */
function resize(width: number) {
  Object.assign(window, { innerWidth: width })
  act(() => void window.dispatchEvent(new Event('resize')))
}

const button = (name: string | RegExp) => screen.getByRole('button', { name })

describe('the sidebar', () => {
  it('makes way for the page in a narrow window, and comes back as it was', async () => {
    await open('/events', 1000)
    expect(button('Hide sidebar')).toBeTruthy()
    // 959 and 960 are the two sides of the limit: one pixel below, the docked sidebar gives way to
    // an overlay.
    resize(959)
    await userEvent.click(button('Show sidebar'))
    const overlay = screen.getByRole('dialog', { name: 'Navigation' })
    await userEvent.keyboard('{Escape}')
    await waitFor(() => expect(overlay.isConnected).toBe(false))
    // Escape closes the overlay and has to give the focus back to the button that opened it.
    expect(document.activeElement).toBe(button('Show sidebar'))
    resize(960)
    expect(button('Hide sidebar')).toBeTruthy()
  })

  // On a meeting's page the sidebar starts hidden even at 1200 pixels, and the button opens it as
  // an overlay.
  it('lies over a meeting, and leaves when it has led on', async () => {
    await open('/meetings/m')
    await userEvent.click(button('Show sidebar'))
    await userEvent.click(screen.getByRole('link', { name: 'Home' }))
    await waitFor(() => expect(history.location.pathname).toBe('/events'))
    await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
    // After a link the focus must not jump back to the button, unlike after Escape.
    expect(document.activeElement).toBe(document.body)
  })
})

describe('recent notes', () => {
  // Eleven meetings, one more than the list shows at first, with `viewedAt` falling from 100 to
  // 90, so Meeting 0 is the newest.
  const recents = Array.from({ length: 11 }, (_, index) => ({ id: `m${index}`, title: `Meeting ${index}`, viewedAt: 100 - index }))
  const shown = () => screen.queryAllByRole('link', { name: /^Meeting/ }).length
  // Runs after the outer `beforeEach`, which clears localStorage; the other way round the meetings
  // would be lost.
  beforeEach(() => localStorage.setItem(RECENTS_KEY, JSON.stringify(recents)))

  it('show ten, and the rest when asked', async () => {
    await open('/events')
    expect(shown()).toBe(10)
    await userEvent.click(button('Show more'))
    expect(shown()).toBe(11)
    await userEvent.click(button('Remove Meeting 3 from recently viewed meetings'))
    // With ten left everything fits, so no button for more or fewer remains. /Show/ doesn't meet
    // the sidebar's button, which reads 'Hide sidebar' here.
    expect([shown(), screen.queryByRole('button', { name: /Show/ })]).toEqual([10, null])
    // The removed row took the focused button with it, so the focus moves to the next row.
    expect(document.activeElement).toBe(button('Remove Meeting 4 from recently viewed meetings'))
  })

  it('lose the meetings that are gone, but none to an answer without a list', async () => {
    await open('/events')
    await waitFor(() => expect(listMeetings).toHaveBeenCalled())
    // The first answer is `{}`, without `list_data`. It says nothing about what is gone, so all
    // eleven stay.
    expect(useRecentlyViewedMeetingsStore.getState().meetings).toHaveLength(11)

    // Now there is a list: m1 and m2 are kept, the entry without an id counts for nothing, and the
    // other nine go.
    listMeetings.mockReturnValue({ list_data: [{ data: { id: 'm1' } }, { data: {} }, { data: { id: 'm2' } }] })
    act(() => void queryClient.invalidateQueries())
    await waitFor(() => expect(shown()).toBe(2))
  })

  it('take the title that a meeting got while nobody looked, but no older one than they know', async () => {
    // The first is stored under the placeholder title, the second as 'Meeting 1'. The answer below
    // offers a new title for both.
    const [first, second] = [{ ...recents[0]!, title: 'Untitled meeting' }, recents[1]!]
    localStorage.setItem(RECENTS_KEY, JSON.stringify([first, second]))
    listMeetings.mockReturnValue({ list_data: [{ data: { id: 'm0', title: 'Warehouse' } }, { data: { id: 'm1', title: 'Old' } }] })
    await open('/events')
    await screen.findByRole('link', { name: /^Warehouse/ })
    // 'Warehouse' no longer matches /^Meeting/, so the one link counted is 'Meeting 1', which
    // didn't become 'Old'.
    expect(shown()).toBe(1)
  })
})

it('says when signing out has failed', async () => {
  // Keeps the error that this test provokes out of the output.
  vi.spyOn(console, 'error').mockReturnValue()
  // The rejection passes through the account menu's `signOut`, which catches it and has the user
  // told.
  onLogout.mockRejectedValue(new Error('disk full'))
  await open('/events')
  await userEvent.click(button('Open account menu'))
  expect(screen.getByRole('menu').textContent).toContain('Lee')
  await userEvent.click(screen.getByRole('menuitem', { name: 'Log out' }))
  await screen.findByText('Could not log out')
})

it('opens what was chosen outside the window', async () => {
  await open('/meetings/m')
  // `false` stands for a chat that got no place, which the layout has to answer with a notice.
  useChatInstanceStore.setState({ openChatInInstance: () => false })
  act(() => openChat({ chatId: 'c' }))
  await screen.findByText('Too many active chats')
  act(() => openSettings())
  await screen.findByTestId('settings-back-button')
  await userEvent.click(screen.getByTestId('settings-back-button'))
  // The way out of the settings leads to the page they were opened from, not to the home page.
  await waitFor(() => expect(history.location.pathname).toBe('/meetings/m'))
})
