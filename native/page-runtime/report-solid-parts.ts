import type { SolidPart } from './message-codec.ts'

/** After these, something may lie elsewhere although the document is the same. */
const SIGNS_OF_CHANGE = ['resize', 'pointerover', 'pointerout', 'transitionrun', 'transitionend', 'animationstart', 'animationend']

/** Tells where the elements marked `data-solid` lie whenever that changes: a floating window is cut to their shape. */
export function reportSolidParts(report: (parts: SolidPart[]) => void): void {
  let reported = ''
  let frame = 0

  const measure = (): void => {
    const parts = [...document.querySelectorAll('[data-solid]')]
      .filter((element) => element.checkVisibility({ opacityProperty: true, visibilityProperty: true }))
      .map(solidPartOf)
    if (JSON.stringify(parts) !== reported) report(parts)
    reported = JSON.stringify(parts)
    cancelAnimationFrame(frame)
    if (document.getAnimations().some(isUnderWay)) frame = requestAnimationFrame(measure)
  }

  new MutationObserver(measure).observe(document.documentElement, { subtree: true, childList: true, attributes: true })
  for (const sign of SIGNS_OF_CHANGE) addEventListener(sign, measure, true)
  document.fonts.addEventListener('loadingdone', measure)
  measure()
}

function solidPartOf(element: Element): SolidPart {
  const { x, y, width, height } = element.getBoundingClientRect()
  return { x, y, width, height, radius: parseFloat(getComputedStyle(element).borderTopLeftRadius) || 0 }
}

/** What loops for ever, such as a loader, moves no edge. */
function isUnderWay({ playState, effect }: Animation): boolean {
  return playState === 'running' && effect?.getTiming().iterations !== Infinity
}
