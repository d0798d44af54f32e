import { Sparkles } from 'lucide-react'
import { m } from 'motion/react'
import { useEffect, useEffectEvent, type MouseEvent } from 'react'
import { Button, cn, dismissToast, focusToRead, generateToastId, isTextField, toast } from '#packages/ui/index.ts'
import { DOCK_KEEP_OPEN_PROPS } from '../../dock-state/dock-keep-open.ts'
import { DOCK_CONTROL_RADIUS_CLASS } from '../../dock-state/dock-layout.ts'
import { useDockStore } from '../../dock-state/dock-store.ts'
import { goOnIn } from '../../notes/editing/type-ahead.ts'
import { useMeetingSummaryPrompt, type PromptedMeeting } from './use-meeting-summary-prompt.ts'

/** Offers to write a meeting's notes: as a button above the dock, or as a toast when it has notes that are out of date. */
export function DockSummaryPrompt(meeting: PromptedMeeting) {
  const { meetingId } = meeting
  const { kind, generate, dismiss } = useMeetingSummaryPrompt(meeting)
  const regenerate = useEffectEvent(() => generateInSight())
  const decline = useEffectEvent(dismiss)

  useEffect(() => {
    if (kind !== 'regenerate') return undefined
    const id = generateToastId('meeting-summary-regenerate', meetingId)
    toast({
      id,
      title: 'New transcript since your notes',
      description: 'Regenerate them to cover what you just recorded.',
      duration: Infinity,
      action: { label: 'Regenerate', onClick: () => regenerate() },
      onOpenChange: () => decline()
    })
    return () => dismissToast(id)
  }, [kind, meetingId])

  function generateInSight(): void {
    leaveNote()
    generate()
    goOnIn(meetingId)
    // The button goes, and the page scrolls by the keys of whoever reads what comes.
    const heading = document.querySelector<HTMLElement>('main h1')
    if (heading && !isTextField(document.activeElement)) focusToRead(heading)
  }

  function generateWithDockClosed({ detail }: MouseEvent): void {
    useDockStore.getState().setMode({ kind: 'meeting', meetingId }, 'none')
    generateInSight()
    // The button goes. Whoever has pressed it with a key is next at the tab that it leads to.
    if (detail === 0) requestAnimationFrame(() => document.querySelector<HTMLElement>('main [aria-pressed="true"]')?.focus())
  }

  return kind === 'generate' && <SummaryPromptButton onGenerate={generateWithDockClosed} />
}

/** A note that is being written in would stay where the summary is to come, and a press on a toast leaves the keyboard there. */
function leaveNote(): void {
  const focused = document.activeElement
  if (focused instanceof HTMLElement && (focused.isContentEditable || !isTextField(focused))) focused.blur()
}

/** It rides on the dock's panel. If the press itself closed that, the button would be gone from under the pointer before the click. */
function SummaryPromptButton({ onGenerate }: { onGenerate: (press: MouseEvent) => void }) {
  return (
    <m.div
      {...DOCK_KEEP_OPEN_PROPS}
      initial={{ opacity: 0, y: 8 }}
      animate={{ opacity: 1, y: 0 }}
      transition={{ duration: 0.2, ease: 'easeOut' }}
    >
      <Button size="lg" onClick={onGenerate} className={cn(DOCK_CONTROL_RADIUS_CLASS, 'shadow-lg')}>
        <Sparkles aria-hidden />
        Generate notes
      </Button>
    </m.div>
  )
}
