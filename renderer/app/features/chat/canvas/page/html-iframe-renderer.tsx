/*
 * Shows a generated HTML page inside a sandboxed iframe. A query first prepares the page text,
 * then a frame is mounted that loads a fixed document and trades messages with it. The inner
 * document says that it is ready, gets the page by message, and says later that it is shown; until
 * then, or until a timer runs out, dots stand over an invisible frame. Links pressed in the page
 * come back as messages too and are opened outside the app.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { cn } from '#packages/ui/index.ts'
import { useOptionalDockSlot } from '../../../dock-state/dock-slot-context.ts'
import { openOutside } from '../../../../base/navigation/web-address.ts'
import { LoadFailure } from '../../surface/load-failure.tsx'
import { fieldsOf } from '../../tools/tool-input.ts'
import { finishCanvasPage } from './prepare-page.ts'

/**
 * The least time between two links opened from one frame. A link message 400 ms after an opened
 * one is dropped, and it does not start the pause again.
 */
const LINK_PAUSE_MS = 1000
const LONGEST_HIDDEN_MS = 3000

/** A generated page, in a frame from which it reaches neither the app nor another site. */
export function HtmlIframeRenderer({ html }: { html: string }) {
  const { data, isError, refetch } = useQuery({
    queryKey: ['canvas-page', html],
    // The whole page text is the key, so a page already prepared comes from the cache, and any
    // change in the text is prepared anew.
    queryFn: () => finishCanvasPage(html),
    staleTime: 'static',
    networkMode: 'always',
    retry: false
  })
  // In the closed dock its scripts would go on unseen, beside a call.
  if (useOptionalDockSlot()?.isChatExpanded === false) return null
  if (isError) return <LoadFailure text="Failed to load page" action="Try again" retry={refetch} />
  // The key makes a changed page mount a new frame, so that the hidden state and the hand-over
  // both start from the beginning.
  return <div className="relative min-h-0 flex-1">{data ? <Frame key={html} page={data} /> : <BouncingDots />}</div>
}

function Frame({ page }: { page: string }) {
  const frame = useRef<HTMLIFrameElement>(null)
  const [isShown, setIsShown] = useState(false)

  useEffect(() => {
    let isHandedOver = false
    let lastLinkAt = -Infinity
    const listen = ({ source, data, userActivation }: MessageEvent & { userActivation?: UserActivation | null }) => {
      const inner = frame.current?.contentWindow
      // Any window may post here. A frame sandboxed without its own origin has no origin to check,
      // so the sender is known by its window object.
      if (!inner || source !== inner) return
      const { type, url } = fieldsOf(data)
      if (type === 'kiroa:shown') setIsShown(true)
      if (type === 'kiroa:ready' && !isHandedOver) {
        isHandedOver = true
        // The frame's origin is opaque and cannot be named as a target, hence the star. The flag
        // above keeps a repeated ready message from sending the page twice.
        inner.postMessage(page, '*')
      }
      if (type !== 'kiroa:navigate' || typeof url !== 'string' || !URL.canParse(url, WEBAPP_URL)) return
      // The page can send this by itself. Only the browser's word that the user has just acted in that very frame counts.
      if (!userActivation?.isActive || performance.now() - lastLinkAt < LINK_PAUSE_MS) return
      lastLinkAt = performance.now()
      openOutside(new URL(url, WEBAPP_URL).href)
    }
    window.addEventListener('message', listen)
    // Should the shown message not arrive, the frame is revealed after three seconds anyway, so a
    // silent page does not leave the dots up for good.
    const reveal = setTimeout(() => setIsShown(true), LONGEST_HIDDEN_MS)
    return () => {
      window.removeEventListener('message', listen)
      clearTimeout(reveal)
    }
  }, [page])

  return (
    <>
      <iframe
        ref={frame}
        src="canvas-frame.html"
        sandbox="allow-scripts"
        title="HTML Canvas Preview"
        className={cn('absolute inset-0 size-full transition-opacity duration-300', !isShown && 'opacity-0')}
      />
      {!isShown && <BouncingDots />}
    </>
  )
}

function BouncingDots() {
  return (
    <div role="status" aria-label="Loading" className="absolute inset-0 flex items-center justify-center gap-1">
      {[0, 0.16, 0.32].map((delay) => (
        <span
          key={delay}
          style={{ animationDelay: `${delay}s` }}
          className="size-1.5 rounded-full bg-(--text-secondary) motion-safe:animate-bounce"
        />
      ))}
    </div>
  )
}
