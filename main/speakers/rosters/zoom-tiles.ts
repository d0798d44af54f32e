import type { AxNode } from '#native/meeting-ax/meeting-ax-module.ts'
import { fold, foldedIndex } from './fold.ts'
import { trimName } from './trim-name.ts'
import { ZOOM_LABELS } from './zoom-labels.ts'

const FIELD_SEPARATOR = /[,，、]\s*/

export interface ZoomTile {
  name: string
  active: boolean
  unmuted: boolean
  /** Pinned or spotlighted. */
  fixedStage: boolean
}

/** Reads a description such as "Ana Pérez, Computer audio unmuted, Active speaker". Names have commas too, so the labels end them. */
export function parseZoomTile({ role, description }: AxNode): ZoomTile | undefined {
  if (role !== 'AXTabGroup' || !description) return undefined
  const folded = fold(description)
  const activeLabel = ZOOM_LABELS.activeSpeaker.find((label) => folded.endsWith(label))
  const phrases = ZOOM_LABELS.audio.filter((phrase) => folded.includes(phrase)).concat(activeLabel ?? [])
  if (phrases.length === 0) return undefined
  const cut = Math.min(...phrases.map((phrase) => foldedIndex(description, phrase) ?? description.length))
  const fields = description.slice(cut).split(FIELD_SEPARATOR)
  return {
    name: trimName(description.slice(0, cut)),
    active: activeLabel !== undefined,
    unmuted: ZOOM_LABELS.unmuted.some((phrase) => folded.includes(phrase)),
    fixedStage: fields.some((field) => ZOOM_LABELS.fixedStage.includes(fold(field.trim())))
  }
}

/** The speaker view marks no tile: whoever talks is on the stage, which comes first, and once more in the strip. */
export function zoomStageSpeaker(tiles: ZoomTile[]): string | undefined {
  const [stage, ...strip] = tiles
  if (!stage?.name || !stage.unmuted || tiles.some(({ active, fixedStage }) => active || fixedStage)) return undefined
  return strip.some(({ name }) => fold(name) === fold(stage.name)) ? stage.name : undefined
}
