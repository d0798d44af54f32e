import { useState } from 'react'
import { PageContainer } from '#packages/ui/index.ts'
import { ImessageSetupPrompt, SyncChatPromptCards } from '../texts/text-sync-slots.tsx'
import { useImessageSettingsVisibility } from '../texts/use-imessage-settings-visibility.ts'
import { PastMeetingsSection } from './past/past-meetings-section.tsx'
import { UpcomingSection } from './upcoming/upcoming-section.tsx'

/** The home page with today's, upcoming and past meetings. */
export function UpcomingEventsPage() {
  const [mountedAt] = useState(() => performance.now())
  // On a first look it turns out late whether the text sync shows. Then it is below, and the meetings stay where they are.
  const { isVisible } = useImessageSettingsVisibility()
  const [isAbove] = useState(isVisible)
  const prompts = isAbove && (
    <>
      <ImessageSetupPrompt />
      <SyncChatPromptCards only="early" />
    </>
  )
  return (
    <PageContainer
      showHeader={false}
      scrollRestorationId="meetings-home"
      // A row that the keyboard reaches comes out from under the dock.
      contentClassName="scroll-pb-[calc(var(--desktop-dock-inset,0px)+0.5rem)] px-6 [scrollbar-gutter:stable_both-edges]"
    >
      {/* A click that closes an open panel, such as a filter's, opens no meeting beneath. */}
      <div className="mx-auto flex max-w-3xl flex-col gap-8 pt-4 pb-[calc(var(--desktop-dock-inset,0px)+2rem+var(--covered-below,0px))] transition-[padding] delay-200 duration-0 [&:has([aria-haspopup=dialog][aria-expanded=true])_li]:pointer-events-none">
        <UpcomingSection mountedAt={mountedAt} prompts={prompts} />
        {!isAbove && <ImessageSetupPrompt />}
        <SyncChatPromptCards only={isAbove ? 'late' : undefined} />
        <PastMeetingsSection stableRenderMarkStartedAt={mountedAt} />
      </div>
    </PageContainer>
  )
}
