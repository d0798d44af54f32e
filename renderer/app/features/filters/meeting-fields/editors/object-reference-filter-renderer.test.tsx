/*
 * Takes the contact picker through a failed load, a retry and a choice against a faked backend,
 * then checks the order of the options and what the callbacks received.
 */
import { screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { standardObject } from '#packages/list-filter/index.ts'
import { answer } from '../../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../../base/testing/signed-in-page.tsx'
import { ObjectReferenceFilterRenderer } from './object-reference-filter-renderer.tsx'

it('loads again after a failure, and names a chosen record that the first page lacks', async () => {
  let isDown = true
  // Contacts have no fixed conditions, so the first page is asked for without filter_spec, and its
  // presence marks the request for the chosen 'z'. The entry with null data must be skipped.
  const contact = (id: string, display_name: string) => answer(200, { list_data: [{ data: { id, display_name } }, { data: null }] })
  fakeReplies({
    'contacts/_list': ({ filter_spec }) => (isDown ? answer(500, {}) : filter_spec ? contact('z', 'Zoe') : contact('a', 'Ann'))
  })
  const [onChange, onValueLabelsLoaded] = [vi.fn(), vi.fn()]
  renderSignedIn(
    <ObjectReferenceFilterRenderer objectIdentifier={standardObject('contact')} value={['z']} {...{ onChange, onValueLabelsLoaded }} />
  )
  await screen.findByText('Could not load values')
  isDown = false
  await userEvent.click(screen.getByRole('button', { name: 'Retry' }))
  await userEvent.click(await screen.findByRole('combobox'))
  // The chosen record is joined ahead of the page, so Zoe precedes Ann.
  expect(screen.getAllByRole('option').map(({ textContent }) => textContent)).toEqual(['Zoe', 'Ann'])
  await userEvent.click(screen.getByRole('option', { name: 'Ann' }))
  expect(onChange.mock.calls).toEqual([[['z', 'a'], { z: 'Zoe', a: 'Ann' }]])
  // Neither the failed load nor the choice of Ann may report labels here.
  expect(onValueLabelsLoaded.mock.calls).toEqual([[{ z: 'Zoe' }]])
})
