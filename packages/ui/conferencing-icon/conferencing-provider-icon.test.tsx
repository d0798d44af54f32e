/*
 * Looks for the icon by role and accessible name, as assistive technology does, and not by its
 * shape.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { ConferencingProviderIcon } from './conferencing-provider-icon.tsx'

// Two rows below share the name "Video conference". An icon left from the earlier one would make
// getByRole find two and throw.
afterEach(cleanup)

it.each([
  ['gmeet', 'Google Meet'],
  ['Microsoft Teams meeting', 'Microsoft Teams'],
  ['generic', 'Video conference'],
  [undefined, 'Video conference']
])('names the service of %j', (provider, name) => {
  render(<ConferencingProviderIcon provider={provider} />)
  expect(screen.getByRole('img', { name })).toBeTruthy()
})

// queryByRole gives null where getByRole would throw, so absence can be tested.
it('says nothing where the service is named beside it', () => {
  const { container } = render(<ConferencingProviderIcon provider="zoom" decorative />)
  expect(screen.queryByRole('img')).toBeNull()
  expect(container.querySelector('svg')?.getAttribute('aria-hidden')).toBe('true')
})
