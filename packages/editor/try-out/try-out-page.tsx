/*
 * Lays out the try-out page: a header of switches above one or two screens side by side. The
 * switches write to the settings store, and the page and each screen read from it, so a change
 * reaches them without passing through props. The template screen takes the place of the first
 * collaborator's screen, while the second one's is added independently.
 */
import { useCurrentEditor } from '@tiptap/react'
import { useLayoutEffect } from 'react'
import { useStore } from 'zustand'
import { applyThemePreference, Button, Label, Switch } from '#packages/ui/index.ts'
import { CitationsProvider, CollabUserProvider, NoteCanvasEditor, type CitationPopoverProps } from '../index.ts'
import { BareEditor } from './bare-editor.tsx'
import type { Collaborator } from './collaborators.ts'
import { collaboratorsOn, settingsStore } from './controls.ts'
import { SAMPLE_CITATIONS } from './sample-note.ts'
import { TemplateScreen } from './templates/template-screen.tsx'

/**
 * Each pair is a key of the settings and its label. The const assertion keeps the keys literal, so
 * settings[name] is checked, and a new switch needs a setting of the same name that is true or
 * false.
 */
const SWITCHES = [
  ['withBen', 'Ben joins'],
  ['readOnly', 'Read-only'],
  ['showCitations', 'Citations'],
  ['withDragHandle', 'Block handle'],
  ['showTemplates', 'Templates']
] as const

/** One note, as Ada sees it and, beside her, Ben. */
export function TryOutPage() {
  // Read without a selector, so any change of a setting renders the page again.
  const settings = useStore(settingsStore)
  // The order matters: the first is always the left screen. The second is fetched even while it is
  // not shown.
  const [ada, ben] = collaboratorsOn(settings.note)
  const otherNote = settings.note === 'sample' ? 'empty' : 'sample'

  // setState merges, so a switch changes its own key and leaves the others alone. The dark switch
  // is not in the store: it reads the class of the root element once, when it mounts, and keeps
  // its own state from then on.
  return (
    <div className="flex h-screen flex-col">
      <header className="flex items-center gap-5 overflow-x-auto border-b bg-navigation px-8 py-2 whitespace-nowrap">
        <Button variant="outline" onClick={() => settingsStore.setState({ note: otherNote })}>
          Open the {otherNote} note
        </Button>
        {SWITCHES.map(([name, label]) => (
          <Label key={name} className="flex items-center gap-2">
            <Switch checked={settings[name]} onCheckedChange={(isOn) => settingsStore.setState({ [name]: isOn })} />
            {label}
          </Label>
        ))}
        <Label className="flex items-center gap-2">
          <Switch
            defaultChecked={document.documentElement.classList.contains('dark')}
            onCheckedChange={(isOn) => applyThemePreference(isOn ? 'dark' : 'light')}
          />
          Dark
        </Label>
      </header>
      <main className="flex min-h-0 flex-1 divide-x">
        {settings.showTemplates ? <TemplateScreen isEditable={!settings.readOnly} /> : <Screen {...ada} />}
        {settings.withBen && <Screen {...ben} />}
      </main>
    </div>
  )
}

/**
 * Draws the note for one collaborator, either in the bare editor or in the full one with its user
 * and citations around it.
 */
function Screen({ user, ydoc, provider }: Collaborator) {
  // Taken from the store and not from props, so both screens share the same settings.
  const { bare, readOnly, withDragHandle, showCitations, autoFocusOnEmpty, normalizeLeadingEmptyParagraphs, asksForPictures } =
    useStore(settingsStore)

  // The bare editor gets none of these settings. With the block handle on, the left padding
  // doubles from 8 to 16 to leave room for it.
  return (
    <section aria-label={user.name} className="min-w-0 flex-1 overflow-y-auto *:mx-auto *:max-w-3xl">
      {bare ? (
        <BareEditor {...{ user, ydoc, provider }} />
      ) : (
        <CollabUserProvider user={user}>
          <CitationsProvider citations={SAMPLE_CITATIONS} showCitations={showCitations} PopoverWrapper={CitationTitle}>
            <NoteCanvasEditor
              {...{ ydoc, provider, autoFocusOnEmpty, normalizeLeadingEmptyParagraphs }}
              hideDragHandle={!withDragHandle}
              pictures={{ asksFirst: asksForPictures }}
              className={withDragHandle ? 'min-h-full p-8 pb-16 pl-16' : 'min-h-full p-8 pb-16'}
              footerContent={<EditableControl isEditable={!readOnly} />}
            />
          </CitationsProvider>
        </CollabUserProvider>
      )}
    </section>
  )
}

/**
 * Draws nothing. It sits in the footer content to reach the editor through context, which the
 * component that renders NoteCanvasEditor cannot do.
 */
function EditableControl({ isEditable }: { isEditable: boolean }) {
  const { editor } = useCurrentEditor()
  // A layout effect, so the switch takes hold before the browser paints. It does nothing while
  // there is no editor, and runs again once one arrives.
  useLayoutEffect(() => editor?.setEditable(isEditable), [editor, isEditable])
  return null
}

/**
 * The citations are plain strings here, one to a line in the tooltip, and repeated in the text
 * while the popover is open.
 */
function CitationTitle({ citations, isOpen, children }: CitationPopoverProps<string>) {
  return (
    <span title={citations.join('\n')}>
      {children}
      {isOpen && <q>{citations.join('\n')}</q>}
    </span>
  )
}
