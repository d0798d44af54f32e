import type { AppSnapshot, AxNode } from '#native/meeting-ax/meeting-ax-module.ts'
import type { MeetingAxRoster, RosterParticipant } from '#shared/speakers/meeting-ax-roster.ts'
import { collect } from './ax-tree.ts'
import { fold } from './fold.ts'
import { parseZoomTile, zoomStageSpeaker, type ZoomTile } from './zoom-tiles.ts'
import {
  hasZoomMeetingControls,
  isZoomMeetingWindowTitle,
  zoomCompactSpeaker,
  zoomParticipantCount,
  zoomSelfNameFromParticipantsPanel
} from './zoom-windows.ts'

interface ZoomView {
  layout: MeetingAxRoster['layoutRegime']
  tiles?: ZoomTile[]
  compactSpeaker?: string
}

export function parseZoomRoster({ snapshot, observedAtMs }: { snapshot: AppSnapshot; observedAtMs: number }): MeetingAxRoster {
  const { windows, appVersion = null, truncated } = snapshot
  const meetingWindows = windows.filter(({ title }) => isZoomMeetingWindowTitle(title ?? ''))
  const { layout, tiles = [], compactSpeaker } = readView(snapshot, meetingWindows)
  const selfName = firstOf(windows, zoomSelfNameFromParticipantsPanel)
  const isSelf = (name: string) => selfName !== undefined && fold(name) === fold(selfName)
  const participants = participantsOf(tiles, isSelf)
  const talking = compactSpeaker ? [compactSpeaker] : participants.filter(({ active }) => active).map(({ name }) => name)
  return {
    app: 'zoom',
    meetingWindowPresent: layout !== 'pre-meeting',
    participants,
    unnamedTiles: tiles.filter(({ name }) => !name).length,
    participantName: talking.find((name) => !isSelf(name)) ?? null,
    selfDisplayName: selfName ?? null,
    selfActive: talking.some(isSelf),
    participantCount: firstOf(meetingWindows.length > 0 ? meetingWindows : windows, zoomParticipantCount) ?? null,
    layoutRegime: layout,
    appVersion,
    truncated,
    blindReason: blindReasonOf(layout, truncated),
    observedAtMs
  }
}

function readView({ windows, truncated }: AppSnapshot, meetingWindows: AxNode[]): ZoomView {
  const gallery = collect(meetingWindows, parseZoomTile)
  if (gallery.length > 0) return { layout: 'gallery', tiles: gallery }
  const otherWindows = windows.filter((window) => !meetingWindows.includes(window))
  const floating = collect(otherWindows, parseZoomTile)
  if (floating.length > 0) return { layout: 'floating', tiles: floating }
  const compactSpeaker = truncated ? undefined : firstOf(windows, zoomCompactSpeaker)
  if (compactSpeaker) return { layout: 'compact', compactSpeaker }
  if (windows.some(hasZoomMeetingControls)) return { layout: 'controls-only' }
  return { layout: meetingWindows.length > 0 ? 'unknown' : 'pre-meeting' }
}

function participantsOf(tiles: ZoomTile[], isSelf: (name: string) => boolean): RosterParticipant[] {
  const onStage = fold(zoomStageSpeaker(tiles) ?? '')
  const participants = new Map<string, RosterParticipant>()
  for (const { name, active } of tiles.filter((tile) => tile.name)) {
    const key = fold(name)
    const participant = participants.get(key) ?? { name, active: key === onStage, isSelf: isSelf(name) }
    participant.active ||= active
    participants.set(key, participant)
  }
  return [...participants.values()]
}

function blindReasonOf(layout: ZoomView['layout'], truncated: boolean): MeetingAxRoster['blindReason'] {
  if (layout !== 'unknown' && layout !== 'controls-only') return null
  if (truncated) return 'truncated-walk'
  return layout === 'controls-only' ? layout : 'empty-roster'
}

function firstOf<Found>(windows: AxNode[], read: (window: AxNode) => Found | undefined): Found | undefined {
  return windows.map(read).find((found) => found !== undefined)
}
