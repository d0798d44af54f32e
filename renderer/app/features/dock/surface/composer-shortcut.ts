import type { ComposerShortcut } from '../../dock-state/dock-slot-context.ts'
import type { RecordingWidgetState } from '../widget/widget-state.ts'

const PREPARE: ComposerShortcut = { id: 'prepare', label: 'Help prepare for this meeting', prompt: 'Help me prepare for this meeting.' }
const FOLLOW_UP: ComposerShortcut = {
  id: 'follow-up',
  label: 'Write follow-up email',
  prompt: 'Draft a follow-up email based on this meeting.'
}

/** What the user most likely wants of the assistant before a meeting, and after it. */
export function resolveComposerShortcut(kind: RecordingWidgetState['kind']): ComposerShortcut | null {
  if (kind === 'upcoming') return PREPARE
  return kind === 'past-unfinalized' || kind === 'past-finalized' ? FOLLOW_UP : null
}
