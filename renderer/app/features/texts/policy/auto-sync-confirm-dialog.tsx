import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle
} from '#packages/ui/index.ts'

interface AutoSyncConfirmDialogProps {
  open: boolean
  onConfirm: () => void
  onCancel: () => void
}

/** Says what automatic sync sends before it is turned on. */
export function AutoSyncConfirmDialog({ open, onConfirm, onCancel }: AutoSyncConfirmDialogProps) {
  return (
    <AlertDialog open={open} onOpenChange={(isOpen) => !isOpen && onCancel()}>
      <AlertDialogContent className="flex max-h-[calc(100vh-2rem)] flex-col">
        <AlertDialogHeader className="min-h-0 overflow-y-auto">
          <AlertDialogTitle>Sync texts with all your CRM contacts?</AlertDialogTitle>
          <AlertDialogDescription asChild>
            <div>
              <p>
                Kiroa will sync your one-to-one texts with people in your CRM from this Mac, including people you add later. New texts sync
                as they arrive. The first time someone texts you, Kiroa also brings in your earlier messages with them.
              </p>
              <ul className="mt-3 list-disc space-y-1 pl-5">
                <li>People on your exclusion list stay out.</li>
                <li>Exclusions set for your whole organization always apply.</li>
                <li>You can turn this off any time. Texts already in Kiroa stay.</li>
              </ul>
            </div>
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel>Cancel</AlertDialogCancel>
          <AlertDialogAction
            onClick={(event) => {
              // Left alone, the button would also close the dialog, which counts as cancelling.
              event.preventDefault()
              onConfirm()
            }}
          >
            Turn on automatic sync
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
