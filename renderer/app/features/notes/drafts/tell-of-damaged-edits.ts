import { translate } from '#packages/i18n/index.ts'
import { createToast } from '#packages/ui/index.ts'

/** Says that a note opens without the edits that only this device had. */
export function tellOfDamagedEdits(draftId: string): void {
  createToast({
    id: `damaged-draft-${draftId}`,
    variant: 'destructive',
    title: translate('desktop:notes.damagedDraft.title', 'Your latest edits to this note are not saved'),
    description: translate(
      'desktop:notes.damagedDraft.description',
      'Their copy on this device is damaged. You see the note as Kiroa has it.'
    )
  })
}
