/*
 * Puts together a sample selection toolbar from the package's public exports. Two mark buttons
 * come from `markAction`, which describes an action as questions to the editor and a command, and
 * `ActionButton` takes that description. The popover beside them holds a small form that puts
 * typed text in place of the selection.
 */
import {
  schemaHasMark,
  ActionButton,
  BoldIcon,
  Button,
  EditorInput,
  EditorInputGroup,
  EditorPopover,
  EditorPopoverContent,
  EditorPopoverTrigger,
  EmojiTriggerButton,
  ItalicIcon,
  PencilIcon,
  SelectionToolbar,
  ToolbarGroup,
  ToolbarSeparator,
  type ActionDefinition
} from '../index.ts'
import { useCurrentEditor } from '@tiptap/react'

const markAction = (mark: string, label: string, Icon: ActionDefinition['Icon']): ActionDefinition => ({
  label,
  Icon,
  isInstalled: (editor) => schemaHasMark(mark, editor),
  // `can()` only tries the command out and leaves the document as it is.
  canRun: (editor) => editor.can().toggleMark(mark),
  isActive: (editor) => editor.isActive(mark),
  // The focus goes back to the editor in the same chain, so that typing can go on after a click.
  run: (editor) => editor.chain().focus().toggleMark(mark).run()
})

/** Shows how a toolbar is put together: actions by their definition, and a popover that is drawn inside it. */
export function SampleToolbar() {
  const { editor } = useCurrentEditor()

  // The form inserts a text node and not a string, since Tiptap would parse a string as HTML and
  // `<b>` would be lost as text. `required` matters too: ProseMirror allows no empty text node.
  return (
    <SelectionToolbar>
      <ToolbarGroup>
        <ActionButton action={markAction('bold', 'Bold', BoldIcon)} hideWhenUnavailable />
        <ActionButton action={markAction('italic', 'Italic', ItalicIcon)} hideWhenUnavailable />
      </ToolbarGroup>
      <ToolbarSeparator />
      <ToolbarGroup>
        <EmojiTriggerButton />
        <EditorPopover>
          <EditorPopoverTrigger asChild>
            <Button data-style="ghost" aria-label="Replace" tooltip="Replace">
              <PencilIcon className="editor-button-icon" />
            </Button>
          </EditorPopoverTrigger>
          <EditorPopoverContent usePortal={false}>
            <form
              action={(form) =>
                void editor
                  ?.chain()
                  .focus()
                  .insertContent({ type: 'text', text: form.get('text') as string })
                  .run()
              }
            >
              <EditorInputGroup className="flex-nowrap">
                <EditorInput name="text" aria-label="Replace with" required />
                <Button type="submit" data-style="primary">
                  Save
                </Button>
              </EditorInputGroup>
            </form>
          </EditorPopoverContent>
        </EditorPopover>
      </ToolbarGroup>
    </SelectionToolbar>
  )
}
