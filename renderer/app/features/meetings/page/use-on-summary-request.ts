import { useEffect, useEffectEvent, useRef } from 'react'

/** Whoever asks for the summary while the meeting is open sees it come, also when the dock or an automatic stop did the asking. */
export function useOnSummaryRequest(isRequested: boolean, showSummary: () => unknown): void {
  const wasRequested = useRef(isRequested)
  const show = useEffectEvent(showSummary)
  useEffect(() => {
    if (isRequested && !wasRequested.current) show()
    wasRequested.current = isRequested
  }, [isRequested])
}
