/*
 * Finds the tiles in a Meet page and reduces each to its texts, button labels and class marks. The
 * shared tile reader then makes names and speakers of these, with the latch as its memory between
 * polls; the rest of the roster is filled in here.
 */
import type { AxNode } from '#native/meeting-ax/meeting-ax-module.ts'
import { readMeetTiles, type MeetAxSelectors, type MeetSelfLatch, type MeetTileContent } from '#shared/speakers/meet-tiles.ts'
import type { MeetingAxRoster } from '#shared/speakers/meeting-ax-roster.ts'
import { collect, hasClass, walk } from './ax-tree.ts'

export interface MeetReading {
  root: AxNode
  observedAtMs: number
  selectors: MeetAxSelectors
  latch: MeetSelfLatch
  truncated: boolean
  appVersion: string | null
}

export function parseMeetAxRoster({ root, observedAtMs, selectors, latch, truncated, appVersion }: MeetReading): MeetingAxRoster {
  const tiles = collectTiles(root, selectors).map((tile) => contentOf(tile, selectors))
  // Without tiles the roster is blind, and a walk that was cut short is given as the reason before
  // an empty page is. A cut walk that still found tiles isn't blind.
  const hasTiles = tiles.length > 0
  return {
    app: 'meet',
    meetingWindowPresent: true,
    ...readMeetTiles(tiles, selectors, latch),
    participantCount: null,
    layoutRegime: hasTiles ? 'gallery' : 'unknown',
    appVersion,
    truncated,
    blindReason: hasTiles ? null : truncated ? 'truncated-walk' : 'empty-roster',
    observedAtMs,
    countRequired: true
  }
}

/**
 * The search stops at a tile, so a tile inside another belongs to the outer one and isn't counted
 * twice.
 */
export function collectTiles(root: AxNode, { galleryTileRoot, selfPreviewRoot }: MeetAxSelectors): AxNode[] {
  const isTile = (node: AxNode) => node.role === 'AXGroup' && (hasClass(node, galleryTileRoot) || hasClass(node, selfPreviewRoot))
  return collect([root], (node) => (isTile(node) ? node : undefined))
}

function contentOf(tile: AxNode, { speaking, selfPreviewRoot }: MeetAxSelectors): MeetTileContent {
  const content: MeetTileContent = { texts: [], buttonLabels: [], hasSpeakingClass: false, selfPreview: hasClass(tile, selfPreviewRoot) }
  // The visitor returns nothing, so the walk reaches every node below the tile.
  walk([tile], (node) => {
    const { role, value, description = '', title = '' } = node
    if (role === 'AXStaticText' && value) content.texts.push(value)
    if (role === 'AXButton' || role === 'AXPopUpButton') content.buttonLabels.push(`${description} ${title}`)
    content.hasSpeakingClass ||= hasClass(node, speaking)
  })
  return content
}
