/*
 * Renders the real provider and fillers together and reads the header's children by position,
 * since the portals put the content there and not where the page declares it.
 */
import { cleanup, render } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { TopBarProvider } from './top-bar-provider.tsx'
import { TopBarCenter, TopBarLeft, TopBarRight } from './top-bar-slots.tsx'

afterEach(cleanup)

it.each([
  ['win32', '12px'],
  ['darwin', '84px']
])('holds what pages put into it, beside the room for the window’s own buttons on %s', (platform, reserve) => {
  vi.stubGlobal('desktopBridge', { platform })
  const bar = (page: ReactNode) => <TopBarProvider>{page}</TopBarProvider>
  const { container, rerender } = render(
    bar(
      <>
        <TopBarCenter>center</TopBarCenter>
        <TopBarRight>right</TopBarRight>
        <TopBarLeft>left</TopBarLeft>
      </>
    )
  )
  // The order is reserve, left slot, stretching gap, right slot, center slot, whatever the order
  // of the fillers above.
  const parts = [...container.querySelector('header')!.children] as HTMLElement[]
  expect(parts[0]!.style.width).toBe(reserve)
  expect(parts.map(({ textContent }) => textContent)).toEqual(['', 'left', '', 'right', 'center'])

  // The provider stays mounted, so `parts` are still the live elements. They must be wholly empty
  // for `empty:hidden` to apply.
  rerender(bar(null))
  expect(parts.filter((part) => part.hasChildNodes())).toEqual([])
})
