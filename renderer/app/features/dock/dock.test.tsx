/*
 * Tests the dock with its stores, router and recording code against a fake recorder, fake replies
 * from the backend and a small fake chat. Before each test the shared variables go back to their
 * defaults, and the replies read them as each request comes, so a test may change them before or
 * after it opens a page. The open helper draws the frame at a path and answers a function that
 * moves to another one. The press and after helpers act and then let half a second pass, which the
 * tests that count time reckon with.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen } from '@testing-library/react'
import { MotionGlobalConfig } from 'motion/react'
import { createPortal } from 'react-dom'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { LiveRegion } from '#packages/ui/index.ts'
import { answer } from '../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../base/testing/signed-in-page.tsx'
import { TopBarProvider } from '../../base/top-bar/top-bar-provider.tsx'
import { useAskKiroaPanelStore } from '../chat-state/ask-kiroa-panel-store.ts'
import { DOCK_KEEP_OPEN_PROPS } from '../dock-state/dock-keep-open.ts'
import { useDockSlot } from '../dock-state/dock-slot-context.ts'
import { GLOBAL_DOCK_SCOPE, useDockStore } from '../dock-state/dock-store.ts'
import { activeRealCaptureOwners } from '../media/capture/capture-owners.ts'
import { DEFAULT_SUMMARY_TEMPLATE_ID } from '../meeting-records/summary-view.ts'
import { useRecordingIpcListeners } from '../recording/listening/use-recording-ipc-listeners.ts'
import { beginPress } from '../recording/starting/presses.ts'
import { useStaleSummaryStore } from '../recording/summaries/stale-summary-store.ts'
import { FakeRecorder, never, pass } from '../recording/testing/fake-recorder.tsx'
import { clearLiveEntries } from '../recording/live-entries/live-entry-cache.ts'
import { WaitingRecordingBanner } from '../recording/waiting-recording-banner.tsx'
import { Dock } from './dock.tsx'
import { RecordingNubSync } from './island/recording-nub-sync.tsx'
import { RecordingReplacementDialog } from './island/recording-replacement-dialog.tsx'
import { TopActiveRecordingBanner } from './island/top-active-recording-banner.tsx'
import './widget/recording-widget.tsx'

// Resolves at once, so nothing that waits for the page to be shown holds a test up.
vi.mock('../../base/time/page-shown.ts', () => ({ pageShown: async () => {} }))
// The composer appears only for the active chat and once the dock has lent its node. Its label
// tells which meeting the chat is for, and its placeholder which shortcut has reached it through
// the dock's context.
vi.mock('../chat/chat-instance.tsx', () => ({
  ChatInstance({ isActive, meetingId }: { isActive: boolean; meetingId: string | null }) {
    const { composerNode, composerShortcut } = useDockSlot()
    const composer = <textarea aria-label={`Ask about ${meetingId ?? 'anything'}`} placeholder={composerShortcut?.label} />
    return isActive && composerNode && createPortal(composer, composerNode)
  }
}))

MotionGlobalConfig.skipAnimations = true

const SUMMARIZED_AT = '2027-01-05T11:00:00Z'

let recorder: FakeRecorder
let meetings: Record<string, Partial<Meeting>>
let summary: string
let microphone: string
let isTranscriptDown: boolean

beforeEach(() => {
  recorder = new FakeRecorder()
  // The first has a recording to resume or to make notes from, the second has one to start.
  meetings = { m1: { title: 'Prices', is_recorded: true }, m2: { title: 'Demo', starts_at: new Date().toISOString() } }
  summary = ''
  microphone = 'granted'
  isTranscriptDown = false
  // These stores and the cache outlive a test, so an open panel or a stale mark would pass into
  // the next one.
  clearLiveEntries()
  useDockStore.setState({ modeByScope: {} })
  useStaleSummaryStore.setState({ entryByMeetingId: {} })

  const bridge = window.desktopBridge
  const related_records = { dca__note__to__meeting: [{ data: { id: 'n1' } }] }
  fakeReplies({
    // The recorder's open session is that of "m1".
    'm2/active_local_session': () => answer(200, null),
    '/meetings/_list': ({ record_id: id }) =>
      answer(200, { list_data: [{ data: { id, owner_user_id: 'ann', ...meetings[id] }, related_records }] }),
    '/views/_list': () => answer(200, [{ template_id: DEFAULT_SUMMARY_TEMPLATE_ID, content: summary, content_updated_at: SUMMARIZED_AT }]),
    '/transcripts': () =>
      answer(isTranscriptDown ? 500 : 200, { transcript_sentences: [{ speaker: 'Bo', text: 'Hello.', start_timestamp: SUMMARIZED_AT }] })
  })
  // Read again after fakeReplies. URLs that end in _list, transcripts or m2's active_local_session
  // go to this function, and the rest, m1's session among them, to the apiFetch of the bridge
  // taken before.
  const { apiFetch } = window.desktopBridge
  vi.stubGlobal('desktopBridge', {
    ...bridge,
    settings: { getPermissionsStatus: async () => ({ microphone }) },
    meetingMediaPoc: { setFeatureEnabled: async () => {}, isAvailable: async () => false },
    apiFetch: ((request) =>
      (/_list$|transcripts$|m2.active_local_session$/.test(request.url) ? apiFetch : bridge.apiFetch)(request)) satisfies typeof apiFetch
  })
})

/**
 * Two paragraphs are there to be pressed: the first is plain page, the second carries the
 * attribute that keeps the dock open.
 */
function Frame() {
  useRecordingIpcListeners(vi.fn())
  return (
    <TopBarProvider>
      <p>The page</p>
      <p {...DOCK_KEEP_OPEN_PROPS}>The chats</p>
      <Dock onBottomInsetChange={() => {}} />
      <TopActiveRecordingBanner />
      <RecordingReplacementDialog />
      <WaitingRecordingBanner />
      <RecordingNubSync />
    </TopBarProvider>
  )
}

/** Answers with what opens another page. */
async function open(path: string) {
  // Frame is the root route's own component and there are no other routes, so the same dock stays
  // mounted while the path changes.
  const history = createMemoryHistory({ initialEntries: [path] })
  const routeTree = createRootRoute({ component: Frame, notFoundComponent: () => null })
  renderSignedIn(<RouterProvider router={createRouter({ routeTree, history }) as never} />)
  await settle()
  return (next: string) => after(() => history.push(next))
}

/** One answer leads to the next question, and a toast takes its time to go. */
async function settle(): Promise<void> {
  for (let round = 0; round < 5; round++) await pass(100)
}

async function after(action: () => unknown): Promise<void> {
  // What the action returns is dropped, so a recorder that never answers cannot hold the test up.
  act(() => void action())
  await settle()
}

/**
 * Null when there is none, and an error when two match, so finding a button also proves that it
 * stands there once.
 */
const button = (name: string | RegExp) => screen.queryByRole<HTMLButtonElement>('button', { name })
const press = (name: string | RegExp) => after(() => button(name)!.click())
/**
 * Read from the page and not from the store: undefined where no dock is drawn, and possibly
 * chat-full, which is no DockMode.
 */
const mode = () => screen.queryByTestId('dock-shell')?.dataset.dockMode

describe('the widget', () => {
  it.each([
    ['denied', 'Microphone permission is required to record. Enable it in settings.'],
    ['unavailable', 'Connect a microphone to record']
  ])('does not start without the microphone, and says why: %s', async (state, reason) => {
    microphone = state
    await open('/meetings/m2')
    await press('Expand recording widget')
    expect(button('Start recording')?.disabled).toBe(true)
    screen.getByText(reason)
  })

  it('can be stopped while it resumes, since somebody is heard already', async () => {
    // The start stays unanswered, so the sign that somebody is heard is the level sent below.
    recorder.main.startRecording.mockImplementation(never)
    await open('/meetings/m1')
    await press('Open transcripts')
    await press('Resume')
    await after(() => recorder.send('onAudioLevel', { level: 0.5 }))
    expect([button('Resume'), button('Generate notes'), mode()]).toEqual([null, null, 'recording'])
    // A control whose label has just changed ignores presses for a while, so Stop has to wait.
    await pass(1000)
    await press('Stop')
    expect(recorder.main.stopRecording).toHaveBeenCalledOnce()
  })

  it('tells a screen reader that the recording has begun, whichever page is open', async () => {
    render(<LiveRegion />)
    await open('/events')
    await after(() => recorder.record('Prices'))
    // A search by text passes over the mark, which has these words only as its aria-label, so it
    // cannot answer for the live region.
    expect(screen.queryByText('Recording live')).not.toBeNull()
  })

  it('shows on every page, with one Stop, that a recording which only lacks its connection is heard', async () => {
    // Takes in all buttons with Stop in their names, so a second one on the same page would show.
    const stops = () => screen.getAllByRole('button', { name: /Stop/ }).map(({ title, textContent }) => title || textContent)
    const go = await open('/meetings/m1')
    await after(() =>
      recorder.send('onInterruption', [{ meetingId: 'm1', meetingTitle: 'Prices', waitsFor: 'connection', recorded: 'text' }])
    )
    screen.getByRole('img', { name: 'Recording live' })
    expect([stops(), button('Resume')]).toEqual([['Stop'], null])
    await go('/events')
    expect(stops()).toEqual(['Stop recording: Prices'])
  })

  it('shows on every page that Stop was taken while the last words are awaited', async () => {
    recorder.main.stopRecording.mockImplementation(never)
    const go = await open('/meetings/m1')
    await after(() => recorder.record('Prices'))
    await press('Stop')
    // Stop is still there to be pressed again, but the recorder hears of it once in all.
    await press('Stop')
    screen.getByRole('img', { name: 'Recording paused' })
    await go('/events')
    expect(button('Stop recording: Prices')?.disabled).toBe(true)
    await go('/meetings/m1')
    screen.getByRole('img', { name: 'Recording paused' })
    expect(recorder.main.stopRecording).toHaveBeenCalledOnce()
  })

  it('films nothing more once Stop was pressed in the top bar, however long the last words take', async () => {
    recorder.main.stopRecording.mockImplementation(never)
    const film = { stop: vi.fn(async () => {}) }
    activeRealCaptureOwners.add(film)
    onTestFinished(() => void activeRealCaptureOwners.delete(film))
    await open('/events')
    await after(() => recorder.record('Prices'))
    expect(film.stop).not.toHaveBeenCalled()
    await press('Stop recording: Prices')
    // The recorder never answers the stop in this test, so filming has to end without waiting for
    // it.
    expect(film.stop).toHaveBeenCalledOnce()
  })

  it('takes a press on Stop for no Resume when the recording has just ended by itself', async () => {
    await open('/meetings/m1')
    await after(() => recorder.record('Prices'))
    await pass(1000)
    // Stop becomes Resume here, and without a settle the first press follows at once.
    act(() => recorder.end('onRecordingEnded'))
    // Three presses, the last of them a second later.
    for (let presses = 0; presses < 3; presses++) {
      // A click() sends no pointerdown, so that is fired first, as in a real press. The presses
      // fall at 0, 500 and 1000 ms, and none starts a recording; the one that counts comes 1500 ms
      // after the last of them.
      fireEvent.pointerDown(button('Resume')!)
      await press('Resume')
    }
    expect(recorder.main.startRecording).not.toHaveBeenCalled()
    await pass(1000)
    await press('Resume')
    expect(recorder.main.startRecording).toHaveBeenCalledOnce()
  })

  it('keeps two people’s lines in their places as each one ends', async () => {
    // Without a layout there would be room for no row.
    vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(300)
    vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(50)
    await open('/meetings/m1')
    await after(() => recorder.record('Prices'))
    await press('Expand recording widget')
    const shown: string[] = []
    for (const [text, track] of [
      ['One…', 0],
      ['Two…', 1],
      ['One.', 0],
      ['Two.', 1]
    ] as const) {
      // A partial line and its final form have different ids here, and what they share is the
      // window with its track. The track also gives the start, 0 or 1000, so One stands before
      // Two.
      const segment = { id: text, speaker: 'Bo', text, startTime: track * 1000, endTime: 5000, isHost: false, words: [] }
      const window = { streamId: 's', providerEpoch: 0, track, windowSequence: 1 }
      await after(() => recorder.send('onRealtimeTranscript', { segment, window, isPartial: text.endsWith('…') }))
      shown.push(
        screen
          .getAllByText(/^(One|Two)/)
          .map((line) => line.textContent)
          .join(' ')
      )
    }
    expect(shown).toEqual(['One…', 'One… Two…', 'One. Two…', 'One. Two.'])
  })

  it('does not call a transcript empty that could not be read', async () => {
    isTranscriptDown = true
    await open('/meetings/m1')
    await press('Expand recording widget')
    expect(screen.queryByText('The saved transcript could not be loaded')).not.toBeNull()
  })

  it('looks for no saved transcript of a new note that has no meeting yet', async () => {
    isTranscriptDown = true
    await open('/meetings/new-note-1')
    const press = { meetingId: 'new-note-1', meetingTitle: 'Untitled meeting', mode: 'adhoc', action: 'start' } as const
    await after(() => beginPress(press))
    await after(() => button('Expand recording widget')!.click())
    expect(screen.queryByText('Starting recording…')).not.toBeNull()
  })

  it('goes on showing a recording whose stop was refused, here and in the top bar', async () => {
    recorder.main.stopRecording.mockResolvedValue({ success: false, error: 'The device is busy' })
    const go = await open('/meetings/m1')
    await after(() => recorder.record('Prices'))
    await pass(1000)
    await press('Stop')
    screen.getByText('The device is busy')
    screen.getByRole('img', { name: 'Recording live' })
    await go('/events')
    await press('Stop recording: Prices')
    expect([button('Stop recording: Prices')?.disabled, recorder.done]).toEqual([false, []])
  })
})

describe('a start while another meeting is being recorded', () => {
  // Leaves m1 with a sentence still to be saved, and Start just pressed on m2.
  async function startDemo(): Promise<void> {
    await open('/meetings/m2')
    await after(() => recorder.record())
    expect(button('Return to recording: Prices')).not.toBeNull()
    recorder.say('Goodbye.')
    await press('Start recording')
  }

  it('comes after that one’s last words and the end of its session', async () => {
    await startDemo()
    // One list takes all the steps, so it shows their order too: m1's words are saved before its
    // session ends, and the new start comes last.
    expect([recorder.done, recorder.state.currentMeetingId]).toEqual([['save Goodbye.', 'end', 'start'], 'm2'])
    expect(button(/Return to recording/)).toBeNull()
  })

  it('can be stopped from the press on, and says what it waits for when that takes long', async () => {
    const { stopRecording } = recorder.main
    // Taken before the mock is replaced, or the new one would end up calling itself.
    const stop = stopRecording.getMockImplementation()!
    stopRecording.mockImplementation(() => new Promise((resolve) => setTimeout(() => resolve(stop()), 5000)))
    await startDemo()
    const notice = () => screen.queryByText('The last recording is still finishing')
    // The stop takes 5000 ms. Half a second after the press there is no notice, at 2500 ms there
    // is, and after 4000 more the stop is through and m2 has begun.
    expect([notice(), button('Stop')?.disabled]).toEqual([null, false])
    await pass(2000)
    expect(notice()).not.toBeNull()
    await pass(4000)
    await settle()
    expect([notice(), recorder.state.currentMeetingId]).toEqual([null, 'm2'])
  })

  it('is dropped when that one does not stop, and can be asked for again', async () => {
    recorder.main.stopRecording.mockResolvedValueOnce({ success: false, error: 'The device is busy' })
    await startDemo()
    screen.getByText('Could not switch notes')
    expect(recorder.state.currentMeetingId).toBe('m1')
    await press('Start recording')
    expect(recorder.state.currentMeetingId).toBe('m2')
  })
})

describe('generating notes', () => {
  // An open session is ended first when it is the user's own; somebody else's is left alone.
  it.each([
    ['ann', ['end', 'complete']],
    ['bo', ['complete']]
  ])('as ann, with an open session of %s, does: %j', async (user_id, done) => {
    recorder.openSession = { session_id: `of ${user_id}`, user_id }
    await open('/meetings/m1')
    const generate = button('Generate notes')!
    // Both clicks come before the page can draw the button as busy, yet complete stands once in
    // the list.
    await after(() => [generate.click(), generate.click()])
    expect([recorder.done, button('Generate notes')]).toEqual([done, null])
  })

  it('allows no resuming meanwhile, and after a refusal says so and is offered again', async () => {
    let refuse = () => {}
    recorder.backend.complete.mockReturnValue(new Promise((resolve) => (refuse = () => resolve(answer(500, {})))))
    await open('/meetings/m1')
    await press('Generate notes')
    expect([button('Summarizing')?.disabled, button('Resume')]).toEqual([true, null])
    await after(refuse)
    screen.getByText('Failed to generate notes')
    expect([button('Generate notes')?.disabled, button('Resume')?.disabled]).toEqual([false, false])
  })

  it('is offered again only when all that was said is saved', async () => {
    summary = 'They talked.'
    useStaleSummaryStore.getState().markStale('m1', SUMMARIZED_AT)
    // The first attach is refused, and while Left is unsaved there is no offer. Within the minute
    // below it is saved after all, and Regenerate appears.
    recorder.backend.attach.mockReturnValueOnce(answer(403, {}))
    recorder.say('Left', { windowId: 'earlier', meetingId: 'm1', sessionId: 'ended' })
    await open('/meetings/m1')
    expect(button('Regenerate')).toBe(null)
    await pass(60_000)
    await settle()
    expect(recorder.done).toContain('save Left')
    expect(button('Regenerate')).not.toBe(null)
  })

  it.each([
    ['takes a writer out of the note, in whose place the new summary comes', 'div', 'H1'],
    ['leaves the keyboard with whoever writes a title or a question', 'textarea', 'TEXTAREA']
  ])('%s', async (_, field, next) => {
    summary = 'They talked.'
    useStaleSummaryStore.getState().markStale('m1', SUMMARIZED_AT)
    await open('/meetings/m1')
    const page = document.body.appendChild(document.createElement('main'))
    page.append(document.createElement('h1'))
    // The tabIndex lets the div take the focus. For the textarea the second argument is false,
    // which Object.assign passes over.
    const writer = page.appendChild(
      Object.assign(document.createElement(field), field === 'div' && { contentEditable: 'true', tabIndex: 0 })
    )
    writer.focus()
    await press('Regenerate')
    expect([recorder.done, document.activeElement?.tagName]).toEqual([['complete'], next])
    page.remove()
  })

  it('is offered for notes that are out of date, once they are written, until the user closes the offer', async () => {
    summary = 'They talked.'
    meetings.m1!.meeting_status = 'analyzing'
    useStaleSummaryStore.getState().markStale('m1', SUMMARIZED_AT)
    const go = await open('/meetings/m1')
    const isOffered = () => button('Regenerate') !== null
    expect(isOffered()).toBe(false)
    // The replies spread this object anew, so the next request for the meeting brings the new
    // status.
    meetings.m1!.meeting_status = 'completed'
    await pass(3000)
    await settle()
    expect([isOffered(), button('Generate notes')]).toEqual([true, null])
    await go('/events')
    expect(isOffered()).toBe(false)
    await go('/meetings/m1')
    await press(/close/i)
    await go('/events')
    await go('/meetings/m1')
    expect(isOffered()).toBe(false)
  })
})

describe('the dock', () => {
  it('opens at the nub’s word, stays as each page left it, and closes at a press on the page', async () => {
    const go = await open('/events')
    await after(() => recorder.send('onNubOpenMeeting', { meetingId: 'm1' }))
    // Collects what the dock shows after the nub, on four pages and after three presses.
    // /settings/general has no dock, and m1 is found open again. The presses on the panel and on
    // the chats leave it open, and the one on the page closes it.
    const modes = [mode()]
    for (const path of ['/meetings/m2', '/settings/general', '/conversations', '/meetings/m1']) {
      await go(path)
      modes.push(mode())
    }
    for (const target of [button('Search transcript')!, screen.getByText('The chats'), screen.getByText('The page')]) {
      fireEvent.pointerDown(target)
      modes.push(mode())
    }
    expect(modes).toEqual(['recording', 'none', undefined, 'chat-full', 'recording', 'recording', 'recording', 'none'])
  })

  it('gives the transcript’s place to the meeting’s chat', async () => {
    const go = await open('/meetings/m1')
    await press('Open transcripts')
    fireEvent.keyDown(document.body, { key: 'Escape' })
    await press('Ask Kiroa')
    expect([mode(), document.activeElement]).toEqual(['chat', screen.getByRole('textbox', { name: 'Ask about m1' })])

    // Sent to the body, not to the composer. Escape closes, and the full stop opens or closes with
    // either modifier.
    const modes = [{ key: 'Escape' }, { key: '.', metaKey: true }, { key: '.', ctrlKey: true }].map((key) => {
      fireEvent.keyDown(document.body, key)
      return mode()
    })
    expect(modes).toEqual(['none', 'chat', 'none'])

    await go('/meetings/m2')
    const composer = screen.getByPlaceholderText('Help prepare for this meeting')
    // Tab, a shortcut and an Enter with nothing written leave the chat closed; the first letter
    // opens it.
    const opened = [{ key: 'Tab' }, { key: 'k', ctrlKey: true }, { key: 'Enter' }, { key: 'w' }].map((key) => {
      fireEvent.keyDown(composer, key)
      return mode()
    })
    expect(opened).toEqual(['none', 'none', 'none', 'chat'])
    await after(() => useDockStore.getState().closeChat())
    fireEvent.click(composer)
    expect(mode()).toBe('chat')
  })

  it('has the question that was typed before its script had come', async () => {
    // An earlier test may have left a meeting as the active scope, and openChat takes the active
    // one unless told otherwise.
    useDockStore.getState().setActiveScope(GLOBAL_DOCK_SCOPE)
    useAskKiroaPanelStore.getState().open()
    // Before the dock is drawn, the focus is in a text field that takes the typing. Once the
    // composer is there, it has the text and the focus, and the field is gone.
    const typist = document.activeElement as HTMLTextAreaElement
    typist.value = 'Who'
    await open('/events')
    const composer = screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Ask about anything' })
    expect(document.activeElement).toBe(composer)
    expect([composer.value, typist.isConnected]).toEqual(['Who', false])
  })
})
