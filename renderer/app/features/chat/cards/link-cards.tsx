/*
 * Cards that lead from an answer to a place in the web app. Most of them only work out a title and
 * a path from the tool's arguments and leave the rest to one shared card, which opens the path or
 * is disabled without one. The card for a page named by the assistant goes through the link
 * classifier instead, as links in messages do.
 */
import type { ComponentProps } from 'react'
import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { classifyLink } from '../markdown/classify-link.ts'
import { openInWebApp } from '../../../base/navigation/web-address.ts'
import { useFollowLink } from '../markdown/use-follow-link.ts'
import { readGenUIString } from '../tools/tool-input.ts'
import { ChatLinkCard } from './chat-link-card.tsx'
import { buildOpenDashboardUrl, buildOpenReportUrl } from './web-app-paths.ts'

const PROSPECTING_TITLES = { PERSON: 'View people results', COMPANY: 'View company results' }

/** Opens a page of the web app. Without a path, as when a tool's id is unusable, it cannot be pressed. */
export function WebAppCard({ path, ...props }: ComponentProps<typeof ChatLinkCard> & { path: string | undefined }) {
  // The caller's props are spread first, so the disabled state and the press always follow from
  // the path, whatever else was passed.
  return <ChatLinkCard {...props} disabled={!path} onClick={() => path && openInWebApp(path)} />
}

export function OpenReportCard({ args }: { args: unknown }) {
  return (
    <WebAppCard
      title={readGenUIString(args, 'report_name') ?? 'Report'}
      description="Open report in web app"
      path={buildOpenReportUrl(args)}
    />
  )
}

export function OpenDashboardCard({ args }: { args: unknown }) {
  return (
    <WebAppCard
      title={readGenUIString(args, 'dashboard_name') ?? 'Dashboard'}
      description="Open dashboard in web app"
      path={buildOpenDashboardUrl(args)}
    />
  )
}

/**
 * The search type chooses only the title; both types open the same page.
 */
export function ApplyProspectingFiltersCard({ searchType }: { searchType: keyof typeof PROSPECTING_TITLES }) {
  return (
    <WebAppCard title={PROSPECTING_TITLES[searchType]} description="Click to open prospecting with filters applied" path="/prospecting" />
  )
}

export function NavigateToPageCard({ args }: { args: unknown }) {
  const follow = useFollowLink()
  // An empty string stands for a missing path. It disables the card, and a path that is there also
  // serves as the title when none was given.
  const path = readGenUIString(args, 'route_path') ?? ''
  return (
    <ChatLinkCard
      title={readGenUIString(args, 'route_title') ?? path}
      description="Click to navigate"
      disabled={!path}
      onClick={() => follow(classifyLink(path, WEBAPP_URL))}
    />
  )
}
