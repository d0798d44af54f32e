/*
 * Draws a page of four fields: a subject line, a template with its toolbar, a message box and the
 * HTML of the template. Only the template's editor is made here, and its toolbar and the stored
 * text both follow it. The subject and the message bring their own editors.
 */
import type { Editor } from '@tiptap/core'
import { EditorContent, useEditor, useEditorState } from '@tiptap/react'
import { useEffect, useRef, useState, type ReactNode } from 'react'
import {
  Button,
  ColorHighlightPopover,
  FontFamilyDropdown,
  FontSizeDropdown,
  LineSpacingDropdown,
  MarkButton,
  PlainTextInputEditor,
  Toolbar,
  ToolbarSeparator
} from '../../index.ts'
import { blockEnterKey } from '../../templates/index.ts'
import { SAMPLE_TEMPLATE } from './sample-template.ts'
import { mailExtensions, variableExtensions } from './template-extensions.ts'

/**
 * Kept outside the component, so that each render hands over the same object.
 */
const editorProps = { attributes: { class: 'note-canvas-editor p-4' } }

/** What no note installs, put together as a host of mail templates would. */
export function TemplateScreen({ isEditable }: { isEditable: boolean }) {
  // The sample is only the starting content. Later changes live in the editor, and a new render
  // does not bring the sample back.
  const editor = useEditor({ extensions: mailExtensions, content: SAMPLE_TEMPLATE, editorProps })
  // Runs again on the editor's transactions, but the screen renders anew only when the HTML
  // differs. A destroyed editor gives an empty text instead of being serialized.
  const stored = useEditorState({ editor, selector: () => (editor.isDestroyed ? '' : editor.getHTML()) })
  // The template's editor is created without this setting, so it is applied after mounting and at
  // each change. The other two fields take it as a prop.
  useEffect(() => editor.setEditable(isEditable), [editor, isEditable])
  const message = useRef<Editor>(null)
  const [sent, setSent] = useState('')

  // Shows the text below the field and empties the field for the next message. An empty text would
  // take the output away, since it is drawn only for a text that isn't empty.
  function send(text: string) {
    setSent(text)
    message.current?.commands.clearContent()
  }

  // The button parses the stored HTML into the same editor, so whatever does not survive the round
  // trip shows up as a change in the last field. The braces in the hints are plain characters,
  // because a quoted JSX attribute is not an expression.
  return (
    <div className="min-w-0 flex-1 overflow-y-auto">
      <div className="mx-auto grid max-w-3xl grid-cols-1 gap-5 p-8">
        <Field name="Subject" hint="One line. “{” lists the variables.">
          <PlainTextInputEditor className="p-2" editable={isEditable} extensions={[...variableExtensions, blockEnterKey]} />
        </Field>
        <Field name="Template" hint="“{” lists the variables, “/” the conditionals. Type {{! a prompt}} or {{*a placeholder}}.">
          <Toolbar className="static rounded-t-lg">
            <FontFamilyDropdown editor={editor} />
            <FontSizeDropdown editor={editor} />
            <LineSpacingDropdown editor={editor} />
            <ToolbarSeparator />
            <MarkButton editor={editor} type="bold" />
            <ColorHighlightPopover editor={editor} />
            <Button className="ml-auto" onClick={() => editor.commands.setContent(stored)}>
              Read the stored text back
            </Button>
          </Toolbar>
          <EditorContent editor={editor} />
        </Field>
        <Field name="Message" hint="Enter sends it.">
          <PlainTextInputEditor ref={message} className="p-2" placeholder="Write a message" editable={isEditable} onSubmit={send} />
          {sent && <output className="block border-t p-2 text-sm whitespace-pre-wrap text-secondary">{sent}</output>}
        </Field>
        <Field name="Stored text" hint="What a host keeps of the template.">
          <output className="block p-2 font-mono text-xs break-all text-secondary">{stored}</output>
        </Field>
      </div>
    </div>
  )
}

/**
 * The name also labels the section for assistive technology, while the hint is only visible text.
 */
function Field({ name, hint, children }: { name: string; hint: string; children: ReactNode }) {
  return (
    <section aria-label={name}>
      <p className="mb-1.5 text-sm text-secondary">
        <b className="font-medium text-primary">{name}.</b> {hint}
      </p>
      <div className="rounded-lg border">{children}</div>
    </section>
  )
}
