import type { AxNode } from '#native/meeting-ax/meeting-ax-module.ts'
import { collect, findFirst, subtreeHas } from './ax-tree.ts'
import { fold, foldedPrefixLength } from './fold.ts'
import { ZOOM_LABELS } from './zoom-labels.ts'

const ZOOM_MEETING_CONTROL_IDENTIFIERS = ['audio', 'video', 'participant', 'chat', 'share']
const MAX_PARTICIPANT_COUNT = 1000

export function isZoomMeetingWindowTitle(title: string): boolean {
  const folded = fold(title.trim())
  return (
    ZOOM_LABELS.titleParts.some((part) => folded.includes(part)) ||
    ZOOM_LABELS.titlePrefixes.some((prefix) => folded.startsWith(prefix) && folded.slice(prefix.length).trim() !== '') ||
    ZOOM_LABELS.titleSuffixes.some((suffix) => folded.endsWith(suffix) && folded.slice(0, -suffix.length).trim() !== '')
  )
}

/** The small window that is left of a minimised meeting. */
export function isZoomCompactWindow({ role, children }: AxNode): boolean {
  if (role !== 'AXWindow') return false
  const labels = children.flatMap(({ role, description }) => (role === 'AXButton' && description ? fold(description) : []))
  if (labels.some((label) => ZOOM_LABELS.compactControls.includes(label))) return true
  const hasLoneButton = labels.length === 1 && labels[0] === ZOOM_LABELS.showVideoRender
  return hasLoneButton && children.length === 2 && children.some(({ role }) => role === 'AXStaticText')
}

export function zoomCompactSpeaker(window: AxNode): string | undefined {
  if (!isZoomCompactWindow(window)) return undefined
  return collect([window], ({ role, value }) => (role === 'AXStaticText' && value ? talkingName(value.trim()) : undefined))[0]
}

function talkingName(line: string): string | undefined {
  const folded = fold(line)
  return ZOOM_LABELS.talkingPrefixes
    .filter((prefix) => folded.startsWith(prefix))
    .map((prefix) => line.slice(foldedPrefixLength(line, prefix) ?? line.length).trim())
    .find(Boolean)
}

/** The name in a row such as "Ann (Host, me)". */
export function zoomSelfNameFromParticipantsPanel(window: AxNode): string | undefined {
  const list = findFirst(window, (node) => node.role === 'AXOutline' && ZOOM_LABELS.participantsList.includes(fold(node.description ?? '')))
  const row = (list && findFirst(list, isSelfRow)?.value?.trim()) ?? ''
  const parenthesis = Math.max(row.lastIndexOf('('), row.lastIndexOf('（'), 0)
  return row.slice(0, parenthesis).trim() || undefined
}

function isSelfRow({ role, value }: AxNode): boolean {
  if (role !== 'AXStaticText' || !value) return false
  const row = fold(value.trim())
  return ZOOM_LABELS.selfMarkers.some((marker) => row.endsWith(marker) && /[^\p{L}\p{N}]$/u.test(row.slice(0, -marker.length)))
}

export function zoomParticipantCount(window: AxNode): number | undefined {
  const button = findFirst(window, ({ role, identifier }) => role === 'AXButton' && identifier === 'participant')
  const numbers = button?.description?.match(/\d+/g)
  const count = numbers?.length === 1 ? Number(numbers[0]) : Infinity
  return count <= MAX_PARTICIPANT_COUNT ? count : undefined
}

export function hasZoomMeetingControls(window: AxNode): boolean {
  return subtreeHas(window, ({ role, identifier = '' }) => role === 'AXButton' && ZOOM_MEETING_CONTROL_IDENTIFIERS.includes(identifier))
}
