/*
 * Renders whole pages inside a real router and checks the trail, the menu and the scrolling body
 * as a user would find them. Each test goes through `show`, which returns the router so that a
 * test can ask where a click has led.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { TooltipProvider } from '../tooltip/tooltip.tsx'
import { PageContainer, type PageContainerProps } from './page-container.tsx'

const user = userEvent.setup()
afterEach(cleanup)

async function show(props: PageContainerProps) {
  const Page = () => <PageContainer {...props}>The page</PageContainer>
  // The page is the root route's component, so it needs no route of its own, and the history lives
  // in memory.
  const router = createRouter({ routeTree: createRootRoute({ component: Page }), history: createMemoryHistory() })
  render(<RouterProvider router={router} />, { wrapper: TooltipProvider })
  // The router may not have drawn the page yet when `render` returns.
  await vi.waitFor(() => expect(document.body.textContent).toContain(props.title ?? 'The page'))
  return router
}

it('leads to the pages above it, but not to itself', async () => {
  const router = await show({
    title: 'Call',
    breadcrumbs: [
      { key: 'lost' },
      { key: 'meetings', label: 'Meetings', url: '/meetings' },
      { key: 'call', label: 'Call', url: '/meetings/1' },
      { key: 'gone', url: '/gone' }
    ]
  })
  const trail = screen.getByRole('navigation')
  // Of the four items, "lost" and "gone" have no label and drop out. That makes "Call" the last
  // one shown, so it is no link although it has a `url`.
  expect([...trail.querySelectorAll('a')].map((link) => link.textContent)).toEqual(['Meetings'])
  expect(trail.querySelector('[aria-current="page"]')?.textContent).toBe('Call')
  await user.click(screen.getByRole('link', { name: 'Meetings' }))
  expect(router.state.location.pathname).toBe('/meetings')
})

it('offers further actions in a menu', async () => {
  const onClick = vi.fn()
  await show({
    title: 'Call',
    ellipsisMenuItems: [
      { label: 'Archive', onClick },
      { label: 'Delete', onClick, disabled: true }
    ]
  })
  await user.click(screen.getByRole('button', { name: 'More actions' }))
  await user.click(screen.getByRole('menuitem', { name: 'Archive' }))
  expect(onClick).toHaveBeenCalledOnce()
})

it('has no row for a way that leads nowhere', async () => {
  await show({ title: 'Call', breadcrumbs: [{ key: 'lost' }], scrollRestorationId: 'call' })
  expect(screen.queryByRole('navigation')).toBeNull()
  // The scroll id sits on the body alone, so the title is not part of its text.
  expect(document.querySelector('[data-scroll-restoration-id="call"]')?.textContent).toBe('The page')
})
