/*
 * Holds the state of the link card outside React, as a store with subscribe and getState. Resting
 * on a link starts a timer that opens the card in hover mode; leaving both link and card starts
 * another that closes it. In edit mode the pointer's distance no longer matters, and the card
 * closes on a press outside it, on Escape or through close. Changes of state pass through one
 * setter, which also keeps the closing timer in step.
 */
import type { Editor } from '@tiptap/core'
import { placeCard, readLink, type HoveredLink } from './hovered-link.ts'

export interface LinkCardState {
  hoveredLink: HoveredLink
  mode: 'hover' | 'edit'
  position: ReturnType<typeof placeCard>
}

const CLOSE_DELAY_MS = 300
/** How far beside the card the pointer may stray on its way there. */
const CARD_MARGIN = 32

/** Decides when the card of a link shows, from where the pointer rests. */
export class LinkHoverController {
  #state: LinkCardState | undefined
  #card: HTMLElement | null = null
  #onChange: (() => void) | undefined
  #hoverTimer: number | undefined
  #closeTimer: number | undefined
  /** A link that somebody types under a pointer at rest gets no card until that moves: it would cover their next line. */
  #isTyping = false
  readonly #editor: Editor
  readonly #hoverDelay: number

  constructor(editor: Editor, hoverDelay: number) {
    this.#editor = editor
    this.#hoverDelay = hoverDelay
  }

  /**
   * These are arrow properties because they are handed out without their object. The state is
   * replaced and never changed in place, so its identity tells React whether to render.
   */
  readonly getState = () => this.#state
  readonly popoverRef = (card: HTMLElement | null) => void (this.#card = card)
  readonly edit = () => this.#set(this.#state && { ...this.#state, mode: 'edit' })

  readonly close = () => {
    clearTimeout(this.#hoverTimer)
    this.#set(undefined)
  }

  /** Follows the pointer until the answered function is called. */
  readonly subscribe = (onChange: () => void) => {
    // A destroyed editor has no usable view, so nothing is attached and the answer is an empty
    // cleanup.
    if (this.#editor.isDestroyed) return () => {}
    this.#onChange = onChange
    const { dom } = this.#editor.view
    const listening = new AbortController()
    // Capturing lets these handlers run before those of inner elements, which could stop the
    // event. It is also how scroll events from inner elements arrive.
    const early = { capture: true, signal: listening.signal }
    dom.addEventListener('keydown', () => (this.#isTyping = true), listening)
    dom.addEventListener('mouseover', (event) => this.#isTyping || this.#enter(event), listening)
    dom.addEventListener('mousemove', (event) => this.#isTyping && this.#enter(event), listening)
    dom.addEventListener('mouseout', () => clearTimeout(this.#hoverTimer), listening)
    document.addEventListener('mousemove', this.#follow, listening)
    document.documentElement.addEventListener('mouseleave', () => this.#closeSoon(), listening)
    document.addEventListener('mousedown', this.#press, early)
    document.addEventListener('keydown', this.#key, early)
    document.addEventListener('scroll', this.#place, early)
    window.addEventListener('resize', this.#place, listening)
    return () => {
      listening.abort()
      this.close()
    }
  }

  #set(state: LinkCardState | undefined): void {
    // Another link, no link or edit mode makes a pending close obsolete. A mere change of position
    // keeps it running.
    if (state?.hoveredLink !== this.#state?.hoveredLink || state?.mode === 'edit') this.#cancelClose()
    if (state === this.#state) return
    this.#state = state
    this.#onChange?.()
  }

  #closeSoon(): void {
    // A running timer is kept, so further moves away from the card don't postpone the closing.
    if (this.#state?.mode === 'hover') this.#closeTimer ??= window.setTimeout(() => this.#set(undefined), CLOSE_DELAY_MS)
  }

  #cancelClose(): void {
    clearTimeout(this.#closeTimer)
    // Without this reset the next #closeSoon would take the old timer for a live one and never
    // start its own.
    this.#closeTimer = undefined
  }

  readonly #enter = ({ target, buttons }: MouseEvent) => {
    const element = target instanceof Element ? target.closest('a') : null
    // A pressed button means a selection or a drag. The link already shown is skipped too, as
    // opening it again would throw an edit back to hover mode.
    if (!element || buttons !== 0 || element === this.#state?.hoveredLink.element) return
    clearTimeout(this.#hoverTimer)
    this.#hoverTimer = window.setTimeout(() => {
      // The link is read after the delay, so the card shows the document as it is by then.
      const link = readLink(this.#editor, element)
      if (link) this.#set({ hoveredLink: link, mode: 'hover', position: placeCard(element.getBoundingClientRect()) })
    }, this.#hoverDelay)
  }

  readonly #follow = ({ target, x, y }: MouseEvent) => {
    this.#isTyping = false
    if (this.#state?.mode !== 'hover' || !this.#card) return
    const { left, top, right, bottom } = this.#card.getBoundingClientRect()
    // Each difference is negative on the inner side of its edge. With the right edge at 400, x =
    // 430 gives 30 and is near, while 433 gives 33 and is not.
    const isNearCard = Math.max(left - x, x - right, top - y, y - bottom) <= CARD_MARGIN
    if (isNearCard || this.#state.hoveredLink.element.contains(target as Node)) this.#cancelClose()
    else this.#closeSoon()
  }

  readonly #press = ({ target }: MouseEvent) => {
    if (this.#state?.mode === 'edit' && !this.#card?.contains(target as Node)) this.close()
  }

  readonly #key = ({ key, isComposing }: KeyboardEvent) => {
    // Escape during text composition belongs to the input method and must not close the form.
    if (this.#state?.mode !== 'edit' || key !== 'Escape' || isComposing) return
    this.close()
    this.#editor.commands.focus(null, { scrollIntoView: false })
  }

  readonly #place = () => {
    // Scrolling brings other text under a resting pointer, so it ends the typing pause just as a
    // move does.
    this.#isTyping = false
    const state = this.#state
    if (state?.hoveredLink.element.isConnected)
      this.#set({ ...state, position: placeCard(state.hoveredLink.element.getBoundingClientRect()) })
  }
}
