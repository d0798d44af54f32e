/*
 * Lists the sources it is given under one heading, a row for each. A click passes the source's id
 * to the picker's bridge, and no selection is kept here. Pictures fall back in steps: the
 * thumbnail, then the app's icon, then a plain glyph.
 */
import { AppWindow, Monitor } from 'lucide-react'
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { portalNote } from '#packages/transcript-view/index.ts'
import type { PickerSource } from '#shared/windows/source-picker.ts'

export function SourceGroup({ title, sources }: { title: string; sources: PickerSource[] }) {
  // Without sources the heading goes too, so a caller can pass a filtered list without checking
  // it.
  if (sources.length === 0) return null
  return (
    <section aria-label={title}>
      <h2 className="px-2 py-1 text-x-small font-medium text-secondary">{title}</h2>
      {sources.map((source) => (
        <SourceRow key={source.id} source={source} />
      ))}
    </section>
  )
}

/**
 * A row whose portal is missing stays in the list but is disabled. The click sends the id because
 * labels need not be unique: two windows of one program read the same.
 */
function SourceRow({ source }: { source: PickerSource }) {
  const name = sourceLabel(source)
  const note = portalNote(source.portal)
  return (
    <button
      type="button"
      disabled={source.portal === 'missing'}
      aria-label={translate('desktop:recordingNub.recordSource', 'Record {{name}}', { name })}
      className="flex w-full items-center gap-2 rounded-container p-2 text-left enabled:hover:bg-secondary disabled:opacity-60"
      onClick={() => window.recordingNubSourcePickerAPI.choose(source.id)}
    >
      <span className="mr-1 flex aspect-video w-20 shrink-0 items-center justify-center overflow-hidden rounded-control bg-tertiary">
        {source.thumbnailDataUrl ? (
          <img alt="" draggable={false} src={source.thumbnailDataUrl} className="size-full object-cover" />
        ) : (
          <AppIcon source={source} />
        )}
      </span>
      <AppIcon source={source} />
      <span className="min-w-0">
        <span className="block truncate">{name}</span>
        {note && <span className="block text-x-small text-secondary">{note}</span>}
      </span>
    </button>
  )
}

/**
 * The portal test comes first, so such a window reads "Any window" even when it has an `appName`;
 * a portal's screen still goes by its `displayName`. `||` makes an empty name fall back to the
 * general word as well.
 */
function sourceLabel(source: PickerSource): string {
  if (source.portal && source.kind === 'window') return translate('desktop:recordingNub.anyWindow', 'Any window')
  return source.kind === 'screen'
    ? source.displayName || translate('desktop:recordingNub.sourceScreen', 'Screen')
    : source.appName || translate('desktop:recordingNub.sourceWindow', 'Window')
}

function AppIcon({ source }: { source: PickerSource }) {
  // Set when the icon fails to load, so that the next render draws the glyph in place of a broken
  // picture.
  const [isBroken, setBroken] = useState(false)
  if (source.kind === 'window' && source.appIconDataUrl && !isBroken)
    return <img alt="" src={source.appIconDataUrl} className="size-4 shrink-0 object-contain" onError={() => setBroken(true)} />
  // Screens come here whether or not they have an icon address, as the image is for windows alone.
  const Icon = source.kind === 'screen' ? Monitor : AppWindow
  return <Icon aria-hidden className="size-4 shrink-0 text-secondary" />
}
