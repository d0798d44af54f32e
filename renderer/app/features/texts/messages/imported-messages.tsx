/*
 * Lists one message panel per contact below a heading with a button that shows or hides them all.
 * Hiding unmounts the panels, so they read nothing meanwhile and return with their initial open
 * state: the first open, the others folded.
 */
import { Button } from '#packages/ui/index.ts'
import { ContactMessagesPanel } from './contact-messages-panel.tsx'

interface ImportedMessagesProps {
  contactIds: string[]
  /**
   * A contact missing here gets no name, and its panel finds a title itself.
   */
  contactNames: ReadonlyMap<string, string>
  /**
   * Owned by the parent; the button only reports the opposite value.
   */
  isShown: boolean
  onShownChange: (isShown: boolean) => void
}

/** The texts of the contacts who were imported last. */
export function ImportedMessages({ contactIds, contactNames, isShown, onShownChange }: ImportedMessagesProps) {
  const action = isShown ? 'Hide' : 'Show'
  return (
    <div className="flex flex-col gap-2 border-t px-4 py-3">
      <div className="flex items-center justify-between">
        <h3 className="text-table-cell font-medium">Imported messages</h3>
        <Button
          variant="text"
          size="xs"
          aria-label={`${action} imported messages`}
          aria-expanded={isShown}
          onClick={() => onShownChange(!isShown)}
        >
          {action}
        </Button>
      </div>
      {isShown &&
        contactIds.map((id, index) => (
          <ContactMessagesPanel key={id} contactId={id} contactName={contactNames.get(id)} defaultOpen={index === 0} />
        ))}
    </div>
  )
}
