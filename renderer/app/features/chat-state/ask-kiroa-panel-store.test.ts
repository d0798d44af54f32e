/*
 * Runs the panel store against the real dock store, because opening and closing the chat changes
 * both. The stores are shared by the whole file and are not reset between tests.
 */
import { expect, it } from 'vitest'
import { getDockMode, GLOBAL_DOCK_SCOPE, useDockStore, type DockScope } from '../dock-state/dock-store.ts'
import { useAskKiroaPanelStore } from './ask-kiroa-panel-store.ts'
import { clearFastMeetingQAChatState } from './clear-fast-meeting-qa-chat-state.ts'

it('keeps a mode for each page, and opens the chat on the one that is shown', () => {
  // A meeting whose id equals the name of the global scope must still get a mode of its own.
  const meeting: DockScope = { kind: 'meeting', meetingId: 'global' }
  const [dock, panel] = [useDockStore.getState(), useAskKiroaPanelStore.getState()]
  const modes = () => [GLOBAL_DOCK_SCOPE, meeting].map((scope) => getDockMode(useDockStore.getState(), scope))

  dock.setExpanded('global', true)
  panel.open({ originPath: '/events', scope: meeting })
  expect(modes()).toEqual(['chat', 'recording'])
  dock.maximizeChat(meeting)
  panel.close()
  expect(modes()).toEqual(['chat', 'none'])

  panel.setHistoryOpen(true)
  // Without an origin, the path and scope of the last opening stay, but the history closes.
  panel.open()
  expect(useAskKiroaPanelStore.getState()).toMatchObject({ originPath: '/events', historyScope: meeting, isHistoryOpen: false })
})

it('leaves the next user nothing of what was typed for a chat that had not come yet', () => {
  useAskKiroaPanelStore.getState().open()
  // Opening the panel has already focused a text area, though no chat is drawn here.
  const field = document.activeElement
  expect(field).toBeInstanceOf(HTMLTextAreaElement)
  clearFastMeetingQAChatState()
  expect(field?.isConnected).toBe(false)
})
