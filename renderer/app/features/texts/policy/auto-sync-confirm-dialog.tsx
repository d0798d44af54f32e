/*
 * Draws the fixed text of the confirmation and leaves everything else to the caller. It keeps no
 * state: the parent decides when it is open and has to close it after either answer.
 */
import { ConfirmationDialog } from '#packages/ui/index.ts'

interface AutoSyncConfirmDialogProps {
  open: boolean
  onConfirm: () => void
  onCancel: () => void
}

/** Says what automatic sync sends before it is turned on. */
export function AutoSyncConfirmDialog(props: AutoSyncConfirmDialogProps) {
  // The props are spread last but, by their type, hold only the open state and the two callbacks,
  // so the text stays as written.
  return (
    <ConfirmationDialog
      title="Sync texts with all your CRM contacts?"
      description={
        <>
          <p>
            Kiroa will sync your one-to-one texts with people in your CRM from this Mac, including people you add later. New texts sync as
            they arrive. The first time someone texts you, Kiroa also brings in your earlier messages with them.
          </p>
          <ul className="mt-3 list-disc space-y-1 pl-5">
            <li>People on your exclusion list stay out.</li>
            <li>Exclusions set for your whole organization always apply.</li>
            <li>You can turn this off any time. Texts already in Kiroa stay.</li>
          </ul>
        </>
      }
      cancelLabel="Cancel"
      confirmLabel="Turn on automatic sync"
      {...props}
    />
  )
}
