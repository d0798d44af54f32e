/*
 * Draws the bar above a recording, with its title, its length and size, the controls passed as
 * children, and a button to fold it where the caller can handle that. The title's text is exported
 * so that cards and chips call a recording by the same word.
 */
import { ChevronUp, Video } from 'lucide-react'
import type { ReactNode, Ref } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { IconButton } from '#packages/ui/index.ts'
import { formatStorageBytes } from '../storage/format-storage-bytes.ts'
import { formatDuration } from './time-texts.ts'

interface RecordingCardHeaderProps {
  durationSeconds: number | undefined
  bytes: number | undefined
  onCollapse?: () => void
  collapseRef?: Ref<HTMLButtonElement>
  children?: ReactNode
}

export function RecordingCardHeader({ durationSeconds, bytes, onCollapse, collapseRef, children }: RecordingCardHeaderProps) {
  // A value that is missing or 0 drops out, and the dot stands only between two that remain: 65
  // seconds without a size gives just "1:05".
  const details = [durationSeconds && formatDuration(durationSeconds), bytes && formatStorageBytes(bytes)].filter(Boolean)
  return (
    <header className="flex h-10 items-center gap-2 border-b pr-2 pl-3 text-table-cell">
      <Video aria-hidden className="size-4 shrink-0 text-secondary" />
      <h2 className="font-medium">{recordingText()}</h2>
      <span className="min-w-0 flex-1 truncate text-secondary tabular-nums">{details.join(' · ')}</span>
      {children}
      {onCollapse && (
        <IconButton
          ref={collapseRef}
          icon={ChevronUp}
          variant="ghost"
          size="sm"
          aria-expanded
          aria-label={translate('desktop:meetingMediaPreview.collapse', 'Hide recording')}
          onClick={onCollapse}
        />
      )}
    </header>
  )
}

/**
 * A function and not a constant, so that the translation is looked up at each render.
 */
export function recordingText(): string {
  return translate('desktop:meetingMediaPreview.recording', 'Recording')
}
