/*
 * Shows the recordable screens and windows as a grid that behaves like one group of radio buttons.
 * The selection belongs to the parent: a click or a key only reports a source, and the mark moves
 * when the parent passes a new selected id. Pointer and keys go through the same check of whether
 * a source may be chosen. Focus is moved by element id, so the tiles and the key handler must
 * build their ids alike.
 */
import { Check } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { portalNote } from '#packages/transcript-view/index.ts'
import { cn } from '#packages/ui/index.ts'
import type { MeetingMediaSource } from '#shared/media/capture-source.ts'
import { SourceIcon } from './source-icon.tsx'

/**
 * An arrow key that is not listed here moves backwards.
 */
const NEXT_OPTION_KEYS = ['ArrowDown', 'ArrowRight']
const OPTION_NAVIGATION_KEYS = [...NEXT_OPTION_KEYS, 'ArrowUp', 'ArrowLeft', 'Home', 'End']

interface SourceOptionsProps {
  label: string
  sources: MeetingMediaSource[]
  selectedId: string | undefined
  /**
   * Stops choosing, but the keys still move the focus.
   */
  disabled: boolean
  onSelect: (source: MeetingMediaSource) => void
}

/** The sources as tiles with their pictures, of which the pointer or the keys choose one. */
export function SourceOptions({ label, sources, selectedId, disabled, onSelect }: SourceOptionsProps) {
  // Tab reaches a single tile, and the arrows lead on from there. It is the first tile when
  // nothing is selected or the selected source is no longer listed.
  const tabStop = sources.find(({ id }) => id === selectedId) ?? sources[0]
  const isOffered = ({ portal }: MeetingMediaSource) => !disabled && portal !== 'missing'
  // A tile is a div, for which aria-disabled does not hold back clicks or keys, so the check is
  // made here.
  const select = (source: MeetingMediaSource) => isOffered(source) && onSelect(source)

  function selectWithKeyboard(event: KeyboardEvent, index: number): void {
    const isNavigation = OPTION_NAVIGATION_KEYS.includes(event.key)
    // Other keys, Tab among them, keep their usual effect.
    if (!isNavigation && event.key !== ' ' && event.key !== 'Enter') return
    // Otherwise the arrows and the space bar would scroll the page too.
    event.preventDefault()
    // Wraps round at both ends. With three tiles, going on from index 2 gives 3 % 3 = 0, and going
    // back from 0 gives -1, which at() takes as the last. Space and Enter stay on the tile itself.
    const target = sources.at(isNavigation ? positionAfter(event.key, index) % sources.length : index)!
    select(target)
    // The focus moves even to a tile that cannot be chosen, so the keys can get past it.
    document.getElementById(optionId(target))?.focus()
  }

  return (
    <div role="radiogroup" aria-label={label} className="grid grid-cols-3 gap-2">
      {sources.map((source, index) => (
        <div
          key={source.id}
          id={optionId(source)}
          // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a tile with a picture
          role="radio"
          aria-checked={source.id === selectedId}
          aria-disabled={!isOffered(source) || undefined}
          tabIndex={source === tabStop ? 0 : -1}
          onClick={() => select(source)}
          onKeyDown={(event) => selectWithKeyboard(event, index)}
          className={cn(
            'flex min-w-0 cursor-pointer flex-col gap-1.5 rounded-container border border-transparent p-1.5 outline-none',
            'hover:bg-toggle-hover focus-visible:border-focus aria-disabled:cursor-not-allowed aria-disabled:opacity-60'
          )}
        >
          <SourceTile source={source} isSelected={source.id === selectedId} />
        </div>
      ))}
    </div>
  )
}

function SourceTile({ source, isSelected }: { source: MeetingMediaSource; isSelected: boolean }) {
  // A screen's resolution takes precedence over the note about the portal.
  const note = displayResolution(source) ?? portalNote(source.portal)
  return (
    <>
      <div
        className={cn(
          'relative flex aspect-video items-center justify-center overflow-hidden rounded-control bg-tertiary',
          isSelected ? 'ring-2 ring-button-default-default' : 'ring ring-(--border-default)'
        )}
      >
        {source.thumbnailDataUrl ? (
          <img alt="" src={source.thumbnailDataUrl} draggable={false} className="size-full object-contain" />
        ) : (
          <span className="text-x-small text-secondary">
            {source.portal ? (
              <SourceIcon source={source} className="size-6" />
            ) : (
              translate('desktop:windowCapture.noPreview', 'No preview available')
            )}
          </span>
        )}
        {isSelected && (
          <span className="absolute top-1.5 right-1.5 flex size-5 items-center justify-center rounded-full bg-button-default-default text-inverse ring-2 ring-(--text-inverse)">
            <Check aria-hidden className="size-3" />
          </span>
        )}
      </div>
      <div className="flex gap-1.5 text-table-cell">
        <SourceIcon source={source} className="mt-0.5" />
        {/* Two windows of one program often begin alike. */}
        <span title={source.name} className="line-clamp-3 min-w-0 break-words">
          {source.name}
        </span>
      </div>
      {note && <p className="-mt-1 pl-5.5 text-x-small text-secondary">{note}</p>}
    </>
  )
}

/** The last tile is -1. */
function positionAfter(key: string, index: number): number {
  // The answer may lie one step outside the list, and the caller brings it back in.
  if (key === 'Home') return 0
  if (key === 'End') return -1
  return NEXT_OPTION_KEYS.includes(key) ? index + 1 : index - 1
}

function displayResolution({ kind, resolution }: MeetingMediaSource): string | undefined {
  // A screen of 1920 by 1080 reads "1920 × 1080" by default. Windows, and screens without a known
  // resolution, answer undefined, which lets the other note take the place.
  return kind === 'screen' && resolution
    ? translate('desktop:windowCapture.displayResolution', '{{width}} × {{height}}', resolution)
    : undefined
}

function optionId({ kind, id }: MeetingMediaSource): string {
  // The kind is part of the id, so a screen and a window with equal ids stay apart.
  return `meeting-${kind}-option-${id}`
}
