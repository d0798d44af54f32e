import { useState } from 'react'
import { PageContainer } from '#packages/ui/index.ts'
import { ImessageSetupPrompt, SyncChatPromptCards } from '../texts/text-sync-slots.tsx'
import { PastMeetingsSection } from './past/past-meetings-section.tsx'
import { UpcomingSection } from './upcoming/upcoming-section.tsx'

/** The home page with today's, upcoming and past meetings. */
export function UpcomingEventsPage() {
  const [mountedAt] = useState(() => performance.now())
  const prompts = (
    <>
      <ImessageSetupPrompt />
      <SyncChatPromptCards />
    </>
  )
  return (
    <PageContainer showHeader={false} scrollRestorationId="meetings-home" contentClassName="px-6 [scrollbar-gutter:stable_both-edges]">
      {/* A click that closes an open panel, such as a filter's, opens no meeting beneath. */}
      <div className="mx-auto flex max-w-3xl flex-col gap-8 pt-4 pb-[calc(var(--desktop-dock-inset,0px)+2rem)] [&:has([aria-haspopup=dialog][aria-expanded=true])_li]:pointer-events-none">
        <UpcomingSection mountedAt={mountedAt} prompts={prompts} />
        <PastMeetingsSection stableRenderMarkStartedAt={mountedAt} />
      </div>
    </PageContainer>
  )
}
