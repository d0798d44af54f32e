import { ExternalLink } from 'lucide-react'
import type { MouseEvent, ReactNode } from 'react'
import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { classifyLink } from './classify-link.ts'
import { openOutside } from '../../../base/navigation/web-address.ts'
import { useFollowLink } from './use-follow-link.ts'

/** Every link that the assistant writes, wherever it stands. */
export function ChatMarkdownLink({ href, children }: { href?: string; children?: ReactNode }) {
  const follow = useFollowLink()
  if (!href) return <span>{children}</span>
  const route = classifyLink(href, WEBAPP_URL)

  const onClick = (event: MouseEvent) => {
    // No link is left to the window, which would read a path or a "#" as one of its own.
    event.preventDefault()
    if (event.button === 0 && !event.metaKey && !event.ctrlKey && !event.shiftKey) follow(route)
    else if (event.button < 2 && route.kind !== 'inert') openOutside(route.kind === 'remote' ? route.url : new URL(href, WEBAPP_URL).href)
  }
  return (
    <a
      href={href}
      title={route.kind === 'remote' ? route.url : undefined}
      onClick={onClick}
      onAuxClick={onClick}
      className="text-link underline decoration-current/40 underline-offset-2 hover:decoration-current"
    >
      {children}
      {route.kind === 'remote' && (
        <ExternalLink role="img" aria-label="Opens in browser" className="ml-0.5 inline size-3 align-[-0.0625em]" />
      )}
    </a>
  )
}
