import { useMeasurement } from './use-measurement.ts'

const NO_VIEWPORT = { width: 0, height: 0, offsetTop: 0, offsetLeft: 0, scale: 0 }

/** The part of the page that can be seen, which an on-screen keyboard makes smaller. */
export function useVisualViewport() {
  return useMeasurement({
    initial: NO_VIEWPORT,
    throttleMs: 200,
    read() {
      const { width, height, offsetTop, offsetLeft, scale } = window.visualViewport ?? NO_VIEWPORT
      return { width, height, offsetTop, offsetLeft, scale }
    },
    watch: (update, signal) => window.visualViewport?.addEventListener('resize', update, { signal })
  })
}
