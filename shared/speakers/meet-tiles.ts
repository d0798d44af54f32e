import type { RosterParticipant } from './meeting-ax-roster.ts'
import { normalizeDisplayName } from './normalize-display-name.ts'

/** The classes by which the tiles of Meet's page are found, and how to take them. */
export interface MeetAxSelectors {
  galleryTileRoot: string
  selfPreviewRoot: string
  speaking: string
  /** If not, the class `speaking` marks those who are silent. */
  speakingMeansActive: boolean
  /** Whether the name on the user's marked tile makes other tiles of that name the user's too. */
  latchSelfByName: boolean
}

export const MEET_AX_BUILT_IN_SELECTORS: MeetAxSelectors = {
  galleryTileRoot: 'dkjMxf',
  selfPreviewRoot: 'aGWPv',
  speaking: 'kssMZb',
  speakingMeansActive: true,
  latchSelfByName: true
}

const YOU_TOKEN = '(you)'
const TRAILING_YOU = /\s*\(you\)\s*$/i
const SELF_ONLY_CONTROLS = ['backgrounds and effects', 'your background', 'reframe']

/** What a tile shows, whether it was read from the browser's window or from the page itself. */
export interface MeetTileContent {
  texts: string[]
  buttonLabels: string[]
  hasSpeakingClass: boolean
  selfPreview: boolean
}

/** Remembers that the user's own tile has been seen, and under which name: Meet shows its marks only now and then. */
export class MeetSelfLatch {
  #name: string | undefined
  #confirmed = false

  get name(): string | undefined {
    return this.#name
  }

  get confirmed(): boolean {
    return this.#confirmed
  }

  confirm({ name, latchByName }: { name: string | undefined; latchByName: boolean }): void {
    this.#confirmed = true
    if (latchByName && name) this.#name ??= name
  }

  matches(name: string): boolean {
    return this.#name !== undefined && normalizeDisplayName(name) === normalizeDisplayName(this.#name)
  }
}

/** Who is in the tiles of a Meet call, each person once, and who of them is talking. */
export function readMeetTiles(
  contents: MeetTileContent[],
  { speakingMeansActive, latchSelfByName }: MeetAxSelectors,
  latch: MeetSelfLatch
) {
  const read = contents.map((content) => ({
    name: (content.texts.find((text) => text.trim()) ?? '').replace(TRAILING_YOU, '').trim(),
    active: content.hasSpeakingClass === speakingMeansActive,
    selfPreview: content.selfPreview,
    selfMarked: isSelfMarked(content)
  }))
  for (const { name, selfMarked } of read) if (selfMarked) latch.confirm({ name, latchByName: latchSelfByName })
  const tiles = read.map(({ name, active, selfPreview, selfMarked }) => {
    return { name, active, isSelf: selfPreview || selfMarked || (latchSelfByName && latch.matches(name)) }
  })

  const participants = new Map<string, RosterParticipant>()
  for (const tile of tiles.filter(({ name }) => name)) {
    const key = `${tile.isSelf ? 'self' : 'remote'}:${normalizeDisplayName(tile.name)}`
    const first = participants.get(key) ?? tile
    participants.set(key, { ...first, active: first.active || tile.active })
  }
  return {
    participants: [...participants.values()],
    unnamedTiles: tiles.filter(({ name, isSelf }) => !name && !isSelf).length,
    participantName: [...participants.values()].find(({ active, isSelf }) => active && !isSelf)?.name ?? null,
    selfDisplayName: latch.name ?? read.find(({ name, selfMarked }) => name && selfMarked)?.name ?? null,
    selfActive: tiles.some(({ active, isSelf }) => active && isSelf),
    selfConfirmed: latch.confirmed
  }
}

function isSelfMarked({ texts, buttonLabels }: MeetTileContent): boolean {
  return (
    texts.some((text) => text.toLowerCase().includes(YOU_TOKEN)) ||
    buttonLabels.some((label) => SELF_ONLY_CONTROLS.some((control) => label.toLowerCase().includes(control)))
  )
}
