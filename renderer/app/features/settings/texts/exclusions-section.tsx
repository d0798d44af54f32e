/*
 * Lists what is excluded from the text sync, with a way to remove each entry, to take back the
 * latest removal and to add more. The exclusions come in as props and changes go out through the
 * editor, which the picker shares, so a change started in either place disables the controls of
 * both. Names and problems of the entries are looked up by subject id and may arrive after the
 * rows. A removal that succeeded is remembered for a few seconds, which is what the undo notice is
 * drawn from.
 */
import { ListChecks, User, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Badge, Button, cn, IconButton, Skeleton } from '#packages/ui/index.ts'
import type { SyncExclusion } from '#shared/texts/sync-policy.ts'
import { ChangeFailed } from '../../texts/notices.tsx'
import {
  useExcludedListProblems,
  useExclusionSubjectLabels,
  type ListProblem,
  type SubjectLabel,
  type SubjectType
} from '../../texts/policy/exclusions.ts'
import { SettingsSection } from '../settings-layout.tsx'
import { SETTINGS } from '../settings-registry.ts'
import { ExclusionPicker } from './exclusion-picker.tsx'
import type { PolicyEditor } from './use-policy-editor.ts'

const UNDO_WINDOW_MS = 8_000

/**
 * Keyed by the type of the problem, so a new kind of problem doesn't compile until it has both
 * texts.
 */
const PROBLEM_COPY: Record<ListProblem, { line: string; badge: string }> = {
  inactive: { line: 'List is inactive, so imports are paused.', badge: 'Inactive' },
  missing: { line: 'List no longer exists, so imports are paused.', badge: 'Not found' }
}

/**
 * What it takes to add the exclusion again. The name is stored too, because the notice is shown
 * when the entry may already be gone from the list that names are looked up for.
 */
interface Removal {
  subjectType: SubjectType
  subjectId: string
  name: string
}

interface ExclusionsSectionProps {
  exclusions: SyncExclusion[]
  /**
   * Changes only the text of the empty list, which then adds that texts with every CRM contact
   * sync.
   */
  isAutoSyncOn: boolean
  editor: PolicyEditor
}

/** The contacts and lists whose texts never sync. */
export function ExclusionsSection({ exclusions, isAutoSyncOn, editor }: ExclusionsSectionProps) {
  const { title } = SETTINGS.imessageExclusions
  const labels = useExclusionSubjectLabels(exclusions)
  const problems = useExcludedListProblems(exclusions)
  // Room for one removal: the next one replaces it, and the earlier can no longer be undone here.
  const [undoable, setUndoable] = useState<Removal>()
  useEffect(() => {
    if (!undoable) return
    const timer = setTimeout(() => setUndoable(undefined), UNDO_WINDOW_MS)
    // Stops the old timer when another removal takes over. With one removal at 0 s and another at
    // 5 s, the second notice stays until 13 s; without this the first timer would clear it at 8 s.
    // It also ends the timer on unmount.
    return () => clearTimeout(timer)
  }, [undoable])

  async function remove(removal: Removal): Promise<void> {
    // The undo is offered only when the editor reports success, so the notice never claims a
    // removal that didn't happen.
    if (await editor.removeExclusion(removal.subjectType, removal.subjectId)) setUndoable(removal)
  }

  function undo({ subjectType, subjectId }: Removal): void {
    // Hides the notice before the request starts, so the same removal can't be undone twice. It
    // doesn't come back if adding fails.
    setUndoable(undefined)
    void editor.addExclusion(subjectType, subjectId)
  }

  return (
    <SettingsSection
      id="imessageExclusions"
      title={title}
      description="Texts with these contacts never sync to Kiroa, in this app or in the CRM."
    >
      {exclusions.length === 0 ? (
        <p className="px-4 py-3 text-table-cell text-secondary">No exclusions.{isAutoSyncOn && ' Texts with every CRM contact sync.'}</p>
      ) : (
        <ul aria-label={title} className="divide-y">
          {exclusions.map(({ subject_type: subjectType, subject_id: subjectId }) => (
            <ExclusionRow
              key={`${subjectType}:${subjectId}`}
              isContact={subjectType === 'contact'}
              label={labels.get(subjectId)}
              problem={problems.get(subjectId)}
              disabled={editor.isChanging}
              onRemove={(name) => void remove({ subjectType, subjectId, name })}
            />
          ))}
        </ul>
      )}
      {undoable && (
        <div role="status" className="flex items-center justify-between gap-3 bg-secondary px-4 py-2 text-table-cell">
          <p className="truncate text-secondary">Stopped excluding {undoable.name}.</p>
          <Button variant="text" size="xs" className="text-primary" disabled={editor.isChanging} onClick={() => undo(undoable)}>
            Undo
          </Button>
        </div>
      )}
      <div className="flex flex-col items-start gap-2 px-4 py-3">
        <ExclusionPicker exclusions={exclusions} editor={editor} />
        {editor.hasFailed && <ChangeFailed />}
      </div>
    </SettingsSection>
  )
}

interface ExclusionRowProps {
  isContact: boolean
  label: SubjectLabel | undefined
  problem: ListProblem | undefined
  disabled: boolean
  onRemove: (name: string) => void
}

function ExclusionRow({ isContact, label, problem, disabled, onRemove }: ExclusionRowProps) {
  // Serves as the visible text, as part of the remove button's label and as the name in the undo
  // notice. It is therefore needed even while the skeleton stands in its place.
  const name = subjectLabelText(label, isContact)
  const Icon = isContact ? User : ListChecks
  return (
    <li className="flex min-h-11 items-center gap-3 py-1.5 pr-3 pl-4 text-table-cell text-secondary">
      <Icon aria-hidden className="size-4 shrink-0" />
      <div className="min-w-0 flex-1">
        {label?.state === 'loading' ? (
          <Skeleton role="status" aria-label="Loading name" className="h-4 w-32" />
        ) : (
          <p className={cn('truncate', label?.state === 'found' && 'text-primary')}>{name}</p>
        )}
        {problem && <p className="text-x-small">{PROBLEM_COPY[problem].line}</p>}
      </div>
      {problem && <Badge variant="warning">{PROBLEM_COPY[problem].badge}</Badge>}
      <span className="text-x-small">{isContact ? 'Contact' : 'List'}</span>
      <IconButton
        icon={X}
        variant="ghost"
        size="sm"
        aria-label={`Stop excluding ${name}`}
        tooltip="Stop excluding"
        disabled={disabled}
        onClick={() => onRemove(name)}
      />
    </li>
  )
}

/**
 * A label that is loading or not there at all falls through to the last line. That wording is in
 * lower case because it is read within a sentence, as in "Stop excluding this contact".
 */
function subjectLabelText(label: SubjectLabel | undefined, isContact: boolean): string {
  if (label?.state === 'found') return label.name
  if (label?.state === 'missing') return isContact ? 'Unknown contact' : 'Unknown list'
  if (label?.state === 'error') return 'Couldn’t load name'
  return isContact ? 'this contact' : 'this list'
}
