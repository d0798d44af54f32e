/*
 * Opens the stage picker on a signed-in page with canned backend replies and compares the option
 * texts. With one pipeline the stages keep their bare names; with two, each name follows that of
 * its pipeline.
 */
import { screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it } from 'vitest'
import { standardObject } from '#packages/list-filter/index.ts'
import { answer } from '../../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../../base/testing/signed-in-page.tsx'
import { StageListFilterRenderer } from './list-pickers.tsx'

it.each([
  [['sales'], ['Demo']],
  [
    ['sales', 'unlisted'],
    ['New business: Demo', 'Pipeline: Demo']
  ]
])('offers the stages in use of the pipelines %j', async (pipeline_stage, labels) => {
  // 'Fax' is deleted and must not be offered. The ids differ between the pipelines, since joining
  // the lists would drop a second 'Demo' with the same value.
  const stages = (id: string) => () =>
    answer(200, {
      values: [
        { id, display_value: 'Demo', status: 'ACTIVE' },
        { id: 'old', display_value: 'Fax', status: 'DELETED' }
      ]
    })
  // 'unlisted' has stages but no summary, so its label falls back to 'Pipeline'.
  fakeReplies({
    'pipeline_stage_select_lists/_list_summary': () => answer(200, { list_data: [{ id: 'sales', display_name: 'New business' }] }),
    'pipeline_stage_select_lists/sales': stages('a'),
    'pipeline_stage_select_lists/unlisted': stages('b')
  })
  // account_stage is there to be passed over, as pipeline_stage comes earlier in the order of
  // kinds.
  const descriptor = {
    object_identifier: standardObject('pipeline'),
    field_identity: { kind: 'standard', path: ['stage_id'] },
    field_type: 'STAGE_LIST',
    select_list_ids: { account_stage: ['other'], pipeline_stage }
  }
  renderSignedIn(<StageListFilterRenderer descriptor={descriptor} value={[]} onChange={() => {}} />)
  await userEvent.click(await screen.findByRole('combobox'))
  expect(screen.getAllByRole('option').map(({ textContent }) => textContent)).toEqual(labels)
})
