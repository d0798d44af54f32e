/*
 * Drives the real route tree on a memory history, without rendering, and checks where unknown
 * addresses end.
 */
import { createMemoryHistory, createRouter } from '@tanstack/react-router'
import { expect, it } from 'vitest'
import { routeTree } from './route-tree.tsx'

it('shows home for an address that leads nowhere, within the frame that listens to a recording', async () => {
  const history = createMemoryHistory({ initialEntries: ['/events'] })
  const context = { isAuthenticated: true, session: null, logout: () => Promise.resolve() }
  const router = createRouter({ routeTree, history, context })
  await router.load()
  // The first match is the root; the second is the signed-in layout, whose id must stay the same
  // after each redirect.
  const [, frame] = router.state.matches
  for (const address of ['/nowhere', '/settings/nothing', '/meetings/one/too/many', '/meetings/%']) {
    history.push(address)
    await router.load()
    expect([router.state.location.pathname, router.state.matches[1]?.id]).toEqual(['/events', frame!.id])
  }
})
