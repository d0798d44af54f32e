import katex from 'katex'
import 'katex/dist/katex.min.css'

/** Draws a formula into an element. One with a mistake shows as it was written. */
export function typesetFormula(latex: string, element: HTMLElement, displayMode: boolean): void {
  // If `strict`, the typesetter would complain in the log of each letter that LaTeX itself would not take.
  katex.render(latex, element, { displayMode, strict: false, throwOnError: false, errorColor: 'var(--text-error)' })
}
