import { AppWindow, Monitor } from 'lucide-react'
import { useState } from 'react'
import { cn } from '#packages/ui/index.ts'
import type { MeetingMediaSource } from '#shared/media/capture-source.ts'

/** The icon of a window's app, or a glyph where there is none that loads. */
export function SourceIcon({ source, className }: { source: MeetingMediaSource; className?: string }) {
  const [failedUrl, setFailedUrl] = useState<string>()
  const url = source.kind === 'window' && source.appIconDataUrl
  const classes = cn('size-4 shrink-0', className)
  if (url && url !== failedUrl) return <img alt="" src={url} className={classes} onError={() => setFailedUrl(url)} />
  const Glyph = source.kind === 'window' ? AppWindow : Monitor
  return <Glyph aria-hidden className={cn('text-secondary', classes)} />
}
