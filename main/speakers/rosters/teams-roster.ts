/*
 * Turns one snapshot of Teams' windows into a roster. Tiles are gathered first; the named ones
 * that aren't the user's go to the floor, which remembers over the polls how long each was lit and
 * picks the speaker. Only when there are no tiles does the text of a small window answer instead.
 * The same floor must be passed in on every poll of a call, or a tile that is always lit would
 * never be found out.
 */
import type { AppSnapshot, AxNode } from '#native/meeting-ax/meeting-ax-module.ts'
import type { MeetingAxRoster, RosterParticipant } from '#shared/speakers/meeting-ax-roster.ts'
import { collect, findFirst, hasClass, subtreeHas } from './ax-tree.ts'
import type { TeamsFloor } from './teams-floor.ts'
import { trimName } from './trim-name.ts'

const TEAMS_NAME_CLASS = 'vdi-occlusion'
const TEAMS_ACTIVE_CLASS = 'vdi-frame-occlusion'
const TEAMS_TILE_CLASSES = [TEAMS_NAME_CLASS, TEAMS_ACTIVE_CLASS]
const TEAMS_HAND_RAISED_CLASS_PREFIX = 'raisehand'
const TEAMS_SELF_PREFIX = 'Myself video, '
const TEAMS_SELF_SUFFIX = 'Has context menu'
const TEAMS_CONTEXT_MENU = 'Context menu is available'
const TEAMS_YOU_ARE_SPEAKING = 'You are speaking'

export function parseTeamsRoster(poll: { snapshot: AppSnapshot; observedAtMs: number; floor: TeamsFloor }): MeetingAxRoster {
  const { snapshot, observedAtMs, floor } = poll
  const tiles = collect(snapshot.windows, parseTeamsTile)
  // An empty text is passed over like a missing one, so compactText is never an empty string.
  const compactText = tiles.length > 0 ? undefined : snapshot.windows.map(compactTextOf).find(Boolean)
  // This sentence stands where a name would, so it has to be told apart or it would be reported as
  // a participant.
  const youAreSpeaking = compactText === TEAMS_YOU_ARE_SPEAKING
  const participants = tiles.filter(({ name }) => name)
  const remotes = { tiles: participants.filter(({ isSelf }) => !isSelf), nowMs: observedAtMs }
  // Must come before resolve below, so that the duty includes this poll. The user's own tile is
  // left out and can't take the floor.
  floor.observe(remotes)
  return {
    app: 'teams',
    meetingWindowPresent: tiles.length > 0 || compactText !== undefined,
    participants,
    unnamedTiles: tiles.filter(({ name, isSelf }) => !name && !isSelf).length,
    participantName: youAreSpeaking ? null : (compactText ?? floor.resolve(remotes) ?? null),
    selfDisplayName: participants.find(({ isSelf }) => isSelf)?.name ?? null,
    selfActive: youAreSpeaking || participants.some(({ isSelf, active }) => isSelf && active),
    participantCount: null,
    layoutRegime: tiles.length > 0 ? 'gallery' : compactText ? 'compact' : 'pre-meeting',
    appVersion: snapshot.appVersion ?? null,
    truncated: snapshot.truncated,
    blindReason: null,
    observedAtMs
  }
}

function parseTeamsTile(tile: AxNode): RosterParticipant | undefined {
  if (tile.role !== 'AXMenuItem' && tile.role !== 'AXImage') return undefined
  // Either class makes a tile, so one whose frame is lit but which has no label is still found and
  // gets its name from the description.
  if (!subtreeHas(tile, (node) => TEAMS_TILE_CLASSES.some((name) => hasClass(node, name)))) return undefined
  const nameHost = findFirst(tile, (node) => hasClass(node, TEAMS_NAME_CLASS))
  // Passes over blank texts, so a label without a name falls back to the description instead of
  // giving an empty one.
  const nameText = nameHost && findFirst(nameHost, ({ role, value }) => role === 'AXStaticText' && value?.trim())
  return {
    name: nameText?.value?.trim() ?? teamsNameFromDescription(tile),
    active: subtreeHas(tile, (node) => hasClass(node, TEAMS_ACTIVE_CLASS)),
    isSelf: isSelfTile(tile),
    handRaised: subtreeHas(tile, ({ classes }) => classes?.some((name) => name.startsWith(TEAMS_HAND_RAISED_CLASS_PREFIX)))
  }
}

function isSelfTile({ role, description = '' }: AxNode): boolean {
  return role === 'AXImage' && description.startsWith(TEAMS_SELF_PREFIX) && description.endsWith(TEAMS_SELF_SUFFIX)
}

function teamsNameFromDescription(tile: AxNode): string {
  const description = tile.description?.trim() ?? ''
  if (isSelfTile(tile)) {
    const parts = description.split(', ')
    // "Myself video, Ana Ruiz, Has context menu" has three parts and the name is the second. With
    // two parts there is no name between the marks.
    return parts.length >= 3 ? parts[1]!.trim() : ''
  }
  if (tile.role !== 'AXMenuItem') return ''
  // "Bo Lee, Context menu is available" loses the label, and the part before the first comma is
  // "Bo Lee". The label alone leaves an empty name, which makes the tile an unnamed one.
  return trimName(description.replace('Myself video', '').replace(TEAMS_CONTEXT_MENU, '').split(', ')[0]!)
}

/** What the small window of a minimised call says. */
function compactTextOf(window: AxNode): string | undefined {
  return window.subrole === 'AXSystemDialog' ? findFirst(window, ({ role }) => role === 'AXDocumentNote')?.value?.trim() : undefined
}
