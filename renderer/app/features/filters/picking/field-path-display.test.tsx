/*
 * Checks which form of a path is shown at widths that fit all of it, a shortened form or none.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { FieldPathDisplay } from './field-path-display.tsx'

it.each([
  [22, 'Account > Owner > Name'],
  [21, '... > Owner >Name'],
  [16, '... > ... >Name'],
  [3, '>>Name']
])('shows as much of a path as fits into %i letters', (letters, shown) => {
  // Layout is faked so that each letter is one unit wide: "... > Owner > Name" measures 18 and so
  // fits into 21.
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(letters)
  vi.spyOn(HTMLElement.prototype, 'offsetWidth', 'get').mockImplementation(function (this: HTMLElement) {
    return this.textContent.length
  })
  onTestFinished(() => void vi.restoreAllMocks())
  renderSignedIn(<FieldPathDisplay parentPath={['Account', 'Owner']} fieldLabel="Name" />)
  expect(document.body.textContent).toBe(shown)
})
