import type { Editor } from '@tiptap/core'
import { unseenField } from '#packages/ui/index.ts'
import { beginLine, hasOwnLine, keepLine } from './own-line.ts'

/** The look of a note's own text. */
const IN_PLACE =
  'block field-sizing-content w-full resize-none bg-transparent text-[0.9375rem] leading-[1.6] outline-none placeholder-shown:sr-only'

/** What was typed for a note, and the id that its first line gets there: by that it is known whether the note has the words. */
export interface KeptWords {
  id: string
  text: string
  /** What an earlier run of the app had kept of them. The note may have that much already. */
  earlier?: KeptWords
}

/** What is typed for a note that can't be written in yet, and the field that takes it. */
export class WordsAhead {
  /** Their writer goes on with the last line that they wrote there. */
  readonly goesOn: boolean
  onInput?: () => void
  readonly #field = unseenField('Note')
  readonly #id = crypto.randomUUID()
  #earlier: KeptWords | undefined

  constructor(before?: string) {
    this.goesOn = before !== undefined
    this.#field.value = before ?? ''
    this.#field.placeholder = ' '
    this.#field.addEventListener('input', () => this.onInput?.())
  }

  /** Whoever has only pressed Space or Enter may be reading, unless a letter is on its way that leads back to the note. */
  get isBlank(): boolean {
    const { value } = this.#field
    return (this.goesOn ? value : value.trim()) === ''
  }

  get hasKeyboard(): boolean {
    return document.activeElement === this.#field
  }

  get isOnPage(): boolean {
    return this.#field.isConnected
  }

  /** As the device keeps them. */
  get kept(): KeptWords | undefined {
    const { value: text } = this.#field
    if (this.isBlank) return undefined
    return text === this.#earlier?.text ? this.#earlier : { id: this.#id, text, ...(this.#earlier && { earlier: this.#earlier }) }
  }

  focus(): void {
    this.#field.focus({ preventScroll: true })
  }

  /** Shows the words where the note will be. Until there are any, or that is known, the field stays unseen. */
  show(place: HTMLElement | undefined): void {
    const parent = place ?? document.body
    if (this.#field.parentElement === parent) return
    this.#field.className = place ? IN_PLACE : 'sr-only'
    // Unlike `append`, it keeps the keyboard there, and with it a word that an input method has half composed.
    if (this.#field.isConnected) parent.moveBefore(this.#field, null)
    else parent.append(this.#field)
  }

  hide(): void {
    this.#field.remove()
  }

  beginLine(): void {
    const { value } = this.#field
    if (value) this.#field.setRangeText('\n', value.length, value.length, 'end')
  }

  onceTyped(listener: () => void): void {
    this.#field.addEventListener('input', listener, { once: true })
  }

  /** Puts before them what was kept of earlier words, and answers whether nobody has typed here yet. */
  restore(kept: KeptWords): boolean {
    // This page has not lost them.
    if ([this.#id, this.#earlier?.id].includes(kept.id)) return false
    this.#earlier = kept
    // Whoever types there, or is about to, gets a line of their own.
    const isTaken = this.#field.value !== '' || this.hasKeyboard
    this.#field.setRangeText(isTaken ? `${kept.text}\n` : kept.text, 0, 0, this.#field.value ? 'preserve' : 'end')
    return !isTaken
  }

  /** Types into a note what it doesn't have of them yet. A crash may have come just after some were put there. */
  typeInto(editor: Editor): void {
    const { value, selectionEnd } = this.#field
    const known = textIn(editor, this.kept)
    const start = value.startsWith(known) ? known.length : 0
    const caretAt = Math.max(start, selectionEnd)
    const [before, after] = [value.slice(start, caretAt), value.slice(caretAt)]
    if (known && !(before + after).trim()) return

    const goesOn = this.goesOn && hasOwnLine(editor)
    // The note may have been prepared.
    const hasNewLine = !goesOn && beginLine(editor)
    if (!goesOn) editor.commands.updateAttributes('paragraph', { id: this.kept?.id })
    typeText(editor, known ? before.trimStart() : hasNewLine ? before.replace(/^\n/, '') : before)
    const caret = editor.state.selection.head
    typeText(editor, after)
    // Its writer may have gone back to mend a word.
    if (after) editor.commands.setTextSelection(caret)
    // What an earlier run of the app has kept is no sentence that its writer still goes on with.
    if (after || value !== this.#earlier?.text) keepLine(editor)
  }
}

/** How much of the words a note has. */
function textIn(editor: Editor, words: KeptWords | undefined): string {
  if (!words) return ''
  let isFound = false
  editor.state.doc.descendants((block) => void (isFound ||= block.attrs.id === words.id))
  return isFound ? words.text : textIn(editor, words.earlier)
}

/** As if typed by hand: "- " begins a list. */
function typeText(editor: Editor, text: string): void {
  const { view } = editor
  for (const character of text) {
    if (character === '\n') {
      editor.commands.enter()
      continue
    }
    const { from, to } = view.state.selection
    const insertion = () => view.state.tr.insertText(character, from, to)
    if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, character, insertion))) view.dispatch(insertion())
  }
}
