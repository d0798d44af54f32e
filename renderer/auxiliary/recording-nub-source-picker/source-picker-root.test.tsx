/*
 * Renders the picker on a stubbed bridge that offers two windows with the same label. Clicking the
 * second must choose its id and nothing else.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { SourcePickerRoot } from './source-picker-root.tsx'

it('tells two windows of one program apart by what a click chooses, and heads no empty group', async () => {
  const sources = ['window:1', 'window:2'].map((id) => ({ id, kind: 'window', appName: 'Zoom', thumbnailDataUrl: null }))
  const choose = vi.fn()
  vi.stubGlobal('recordingNubSourcePickerAPI', { getState: async () => ({ status: 'ready', sources }), onState: () => () => {}, choose })
  // `usePushedState` reads this global when it asks for the state, so it has to exist even though
  // nothing fails here.
  vi.stubGlobal('reportError', vi.fn())
  render(<SourcePickerRoot />)
  fireEvent.click((await screen.findAllByRole('button', { name: 'Record Zoom' }))[1]!)
  expect(choose.mock.calls).toEqual([['window:2']])
  expect(screen.queryByText('Screens')).toBeNull()
})
