import katex from 'katex'
import 'katex/dist/katex.min.css'

/** Draws a formula into an element. One with a mistake shows as it was written. */
export function typesetFormula(latex: string, element: HTMLElement, displayMode: boolean): void {
  katex.render(latex, element, { displayMode, throwOnError: false, errorColor: 'var(--text-error)' })
}
