/*
 * Shows whole page frames in several states: filled, with a loading breadcrumb, with a very long
 * title, loading and offline. The samples are not rendered directly. The exported component mounts
 * a router, whose root route renders them, which puts the router's context around every sample.
 * The router is built once when the module loads and is shared by each mount.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { Archive, FileText, Trash2 } from 'lucide-react'
import { Avatar, Button, OfflineErrorState, PageContainer, Skeleton } from '../../index.ts'
import { Specimen } from '../specimen.tsx'

/** Breadcrumbs are links of the router, so there has to be one. */
const router = createRouter({ routeTree: createRootRoute({ component: Pages }), history: createMemoryHistory() })

/**
 * Goes through RouterProvider instead of returning Pages itself, because links of the router fail
 * to work without that context. The memory history keeps the current location out of the browser's
 * address bar, so following a sample link leaves the gallery's own address alone.
 */
export default function Page() {
  return <RouterProvider router={router} />
}

/**
 * Has to remain a function declaration: the router above names it while the module is still
 * loading, which works because declarations are hoisted. As a const it would throw at that point.
 */
function Pages() {
  // Each breadcrumb carries a key, and the last one in a trail has no url because it stands for
  // the page itself. The loading one has no label either, just isLoading. Fixed heights with
  // overflow-hidden confine the first three frames, so twenty lines of notes can't stretch the
  // gallery. Empty handlers fill the callback props without doing anything.
  return (
    <>
      <Specimen title="A page">
        <div className="h-96 w-full overflow-hidden rounded-container border">
          <PageContainer
            title="Discovery call with Northwind"
            beforeTitle={<Avatar type="company" display_name="Northwind" size="md" showName={false} />}
            description="They want to know how the notes reach their CRM, and what a trial would look like."
            breadcrumbs={[
              { key: 'meetings', label: 'Meetings', url: '/meetings' },
              { key: 'week', label: 'This week', url: '/meetings/week' },
              { key: 'meeting', label: 'Discovery call with Northwind' }
            ]}
            actions={
              <>
                <Button variant="outline">Share</Button>
                <Button>Generate notes</Button>
              </>
            }
            ellipsisMenuItems={[
              { label: 'Copy transcript', icon: <FileText />, onClick: () => {} },
              { label: 'Archive', icon: <Archive />, onClick: () => {}, disabled: true, tooltipMessage: 'Its summary is being written' },
              { label: 'Delete', icon: <Trash2 />, onClick: () => {}, className: 'text-error' }
            ]}
          >
            {Array.from({ length: 20 }, (_, line) => (
              <p key={line} className="py-1">
                Line {line + 1} of the notes
              </p>
            ))}
          </PageContainer>
        </div>
      </Specimen>
      <Specimen title="Its title still loads">
        <div className="h-40 w-full overflow-hidden rounded-container border">
          <PageContainer
            breadcrumbs={[
              { key: 'meetings', label: 'Meetings', url: '/meetings' },
              { key: 'meeting', isLoading: true }
            ]}
          />
        </div>
      </Specimen>
      <Specimen title="A long name">
        <div className="h-44 w-full max-w-lg overflow-hidden rounded-container border">
          <PageContainer
            title="Quarterly review of the renewal with everyone from Northwind and their new partners"
            breadcrumbs={[
              { key: 'meetings', label: 'Meetings', url: '/meetings' },
              { key: 'meeting', label: 'Quarterly review of the renewal with everyone from Northwind and their new partners' }
            ]}
            actions={<Button variant="outline">Share</Button>}
            ellipsisMenuItems={[{ label: 'Copy transcript', onClick: () => {} }]}
          />
        </div>
      </Specimen>
      <Specimen title="Loading">
        <div className="w-full rounded-container border">
          <PageContainer isLoading />
        </div>
        <Skeleton className="h-10 w-40" />
      </Specimen>
      <Specimen title="Offline" className="justify-evenly">
        <OfflineErrorState onRetry={() => {}} />
        <OfflineErrorState onRetry={() => {}} isRetrying />
      </Specimen>
    </>
  )
}
