import type { Editor } from '@tiptap/core'
import { hasOwnLine, readOn, writeOn } from './own-line.ts'
import { WordsAhead, type KeptWords } from './words-ahead.ts'

type Keep = (words: KeptWords | undefined) => void

/** A note of a draft or a meeting, for which somebody may type before it has come. */
export class AwaitedNote {
  #editor: Editor | undefined
  #place: HTMLElement | undefined
  #show: (() => void) | undefined
  #keep: Keep | undefined
  #words: WordsAhead | undefined

  /**
   * How far what is typed for it has come. "awaited": the next keys are for it. "typed": it has words, which only this page knows. "kept": the
   * device has them, too. "handed over": nothing waits, and keys go to the note itself.
   */
  get state(): 'awaited' | 'typed' | 'kept' | 'handed over' {
    if (!this.#words) return 'handed over'
    if (this.#words.isBlank) return 'awaited'
    return this.#keep ? 'kept' : 'typed'
  }

  get hasWords(): boolean {
    return this.state === 'typed' || this.state === 'kept'
  }

  /** The note itself, while it is on the page. */
  get editor(): Editor | undefined {
    return this.#editor
  }

  /** Whether its words need a line of their own there: their writer does not go on with the last one. */
  get needsLine(): boolean {
    return this.hasWords && !this.#words!.goesOn
  }

  /** Whether its page puts what is typed for it into it. */
  get isOnPage(): boolean {
    return Boolean(this.#keep || this.#editor || this.#words?.isOnPage)
  }

  /** Whether what is typed for it is seen in its place. */
  get isSeenAhead(): boolean {
    return Boolean(this.#place && this.#words)
  }

  /** Whether its page shows something else of the meeting. */
  get isBehindOther(): boolean {
    return Boolean(this.#show && !this.#place && !this.#editor)
  }

  /** Takes the keys from now on. `before` has what stands between them and its writer's last word there. */
  take(before?: string): void {
    if (!this.#words || (before !== undefined && !this.hasWords)) this.#hold(new WordsAhead(before))
    this.#words!.show(this.#place)
  }

  /** Takes a letter that is being pressed, on a line of its own. */
  takeLetter(): void {
    this.take()
    this.#words!.beginLine()
    this.#words!.focus()
    this.#words!.onceTyped(() => this.show())
  }

  /** Takes over what was typed for another, which has turned out to be this one, and whoever keeps that. */
  takeFrom(other: AwaitedNote): void {
    this.#keep ??= other.#keep
    other.#keep = undefined
    const words = other.#words
    if (!words) return
    other.#words = undefined
    const known = this.#words?.kept
    if (known) words.restore(known)
    this.#hold(words)
    this.handOver()
  }

  leaveToDevice(): void {
    this.#keep = undefined
  }

  turnTo(): void {
    this.#words?.show(this.#place)
  }

  /** Out of the document no search that closes can give the keyboard back to its words. */
  turnAway(): void {
    this.#words?.hide()
  }

  drop(): void {
    this.#words?.hide()
    this.#words = undefined
  }

  /** Puts the caret back into it, or into its words, and tells whether it is there. */
  focus(): boolean {
    if (this.#words) {
      this.#words.focus()
      return true
    }
    if (!this.#editor?.isEditable) return false
    if (!this.#editor.view.hasFocus()) focusNote(this.#editor)
    return this.#editor.view.hasFocus()
  }

  /** Gives it the keyboard again, or the page around it where the user has only read, and tells whether that is there. */
  goBack(): boolean {
    if (this.#words || !this.#editor || this.#editor.isEmpty || hasOwnLine(this.#editor)) return this.focus()
    readOn(this.#editor)
    return true
  }

  /** Has an open page turn to it, whatever else of the meeting that shows. */
  show(): void {
    if (!this.#editor) this.#show?.()
  }

  offerWay(show: () => void): () => void {
    this.#show = show
    if (this.#words) show()
    return () => {
      if (this.#show === show) this.#show = undefined
    }
  }

  offerPlace(place: HTMLElement): () => void {
    this.#place = place
    this.#words?.show(place)
    return () => {
      if (this.#place !== place) return
      this.#place = undefined
      if (this.#words?.isOnPage) this.#words.show(undefined)
    }
  }

  offerKeeper(keep: Keep, earlier?: KeptWords): () => void {
    const former = this.#keep
    this.#keep = keep
    if (earlier) this.restore(earlier)
    if (this.hasWords) keep(this.#words!.kept)
    // Only now may go what was kept of them under another name.
    former?.(undefined)
    this.handOver()
    return () => {
      if (this.#keep === keep) this.#keep = undefined
    }
  }

  offerEditor(editor: Editor): () => void {
    this.#editor = editor
    this.handOver()
    // It may only let itself be read until then.
    const handOver = () => this.handOver()
    editor.on('update', handOver)
    return () => {
      editor.off('update', handOver)
      if (this.#editor === editor) this.#editor = undefined
    }
  }

  /** Puts before its words those that the device has kept. */
  restore(kept: KeptWords): void {
    this.take()
    if (this.#words!.restore(kept)) this.show()
  }

  /** Puts its words into it, if both are there. Whoever has turned to something else meanwhile stays there. */
  handOver(editor = this.#editor): void {
    const words = this.#words
    if (!words || !editor?.isEditable) return
    const isTyping = words.hasKeyboard
    this.drop()
    if (isTyping) focusNote(editor)
    if (!words.isBlank) {
      words.typeInto(editor)
      this.#keep?.(undefined)
    }
    // The letter that leads back to a note can still be on its way when that is there.
    else if (words.goesOn && isTyping) writeOn(editor)
  }

  #hold(words: WordsAhead): void {
    this.#words?.hide()
    this.#words = words
    words.onInput = () => this.#keep?.(words.kept)
    if (words.isOnPage) words.show(this.#place)
  }
}

function focusNote(editor: Editor): void {
  // The first words get a line of their own. Until then nothing is changed: the user may only be reading.
  if (!hasOwnLine(editor)) editor.commands.setTextSelection(editor.state.doc.content.size)
  // The editor's own command waits for the next frame, and a key typed until then would be lost.
  editor.view.focus()
}
