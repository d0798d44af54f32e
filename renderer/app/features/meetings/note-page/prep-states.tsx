/*
 * Provides the cards for a preparation that is under way, absent or failed, and the placeholder
 * shown before its state is known. The three cards share one layout, StateCard, and differ in
 * icon, title and text. The text of the one under way changes by itself, driven by
 * usePreparationMessages.
 */
import { CircleAlert, Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Card, CardDescription, CardHeader, CardTitle, cn, Skeleton } from '#packages/ui/index.ts'
import { ShinyText } from './shiny-text.tsx'
import { usePreparationMessages } from './use-preparation-messages.ts'

export function GeneratingState() {
  // During a transition the text drops to 60 % opacity at once, as no transition class is set
  // then. When it ends, the class returns and the text fades back in over 300 ms.
  const { currentMessage, isTransitioning } = usePreparationMessages()
  return (
    <StateCard
      icon={<Sparkles className="animate-pulse text-ai" />}
      title={translate('desktop:notePage.generating', 'Crafting your preparation')}
    >
      <ShinyText text={currentMessage} speed={3.1} className={cn(isTransitioning ? 'opacity-60' : 'transition-opacity duration-300')} />
    </StateCard>
  )
}

export function EmptyState() {
  return (
    <StateCard icon={<Sparkles className="text-secondary" />} title={translate('desktop:notePage.empty', 'No preparation available')}>
      {translate(
        'desktop:notePage.emptyDetail',
        'Meeting preparation has not been generated yet. Generate preparation from the webapp to see it here.'
      )}
    </StateCard>
  )
}

/**
 * An empty message falls back to the general text as well.
 */
export function FailedState({ errorMessage }: { errorMessage: string | null | undefined }) {
  return (
    <StateCard icon={<CircleAlert className="text-error" />} title={translate('desktop:notePage.failed', 'Preparation failed')}>
      {errorMessage || translate('desktop:notePage.failedDetail', 'An error occurred while generating preparation.')}
    </StateCard>
  )
}

export function PrepContentSkeleton() {
  return (
    <div className="space-y-8">
      {[3, 2, 3].map((lines, group) => (
        <div key={group} className="space-y-2">
          <Skeleton className="mb-3 h-5 w-48" />
          {['w-full', 'w-11/12', 'w-3/4'].slice(0, lines).map((width) => (
            <Skeleton key={width} className={cn('h-4', width)} />
          ))}
        </div>
      ))}
    </div>
  )
}

/**
 * The icon is hidden from screen readers, so the title has to say everything. Its size is set
 * here, and callers choose only colour and animation.
 */
function StateCard({ icon, title, children }: { icon: ReactNode; title: string; children: ReactNode }) {
  return (
    <Card>
      <CardHeader className="flex-row items-center gap-4">
        <span aria-hidden className="flex size-10 shrink-0 items-center justify-center rounded-full bg-tertiary *:size-5">
          {icon}
        </span>
        <div className="space-y-1.5">
          <CardTitle>{title}</CardTitle>
          <CardDescription>{children}</CardDescription>
        </div>
      </CardHeader>
    </Card>
  )
}
