import { useEffect, useRef } from 'react'
import type { UIMessage } from '#packages/chat-core/model/index.ts'

const SCROLL_OFFSET_PX = 8
const READER_EVENTS = ['wheel', 'pointerdown', 'keydown', 'touchstart']

/**
 * Places the list twice only: at its end when it opens on a history, and with each new question at its top. Answers with the reference
 * for the scrolling element, whose first child holds the messages.
 */
export function useListPosition(messages: UIMessage[], scrollToLatestOnMount: boolean) {
  const container = useRef<HTMLDivElement>(null)
  const seenQuestionId = useRef<string>(undefined)
  const leaveEnd = useRef<() => void>(undefined)
  const opensAtEnd = scrollToLatestOnMount && messages.length > 0
  const questionId = messages.findLast(({ role }) => role === 'user')?.id
  const isOpening = useRef(true)

  useEffect(() => {
    if (!opensAtEnd) return undefined
    leaveEnd.current = keepEndInView(container.current!)
    return leaveEnd.current
  }, [opensAtEnd])

  useEffect(() => {
    const isHistory = opensAtEnd && isOpening.current
    if (opensAtEnd) isOpening.current = false
    if (isHistory) seenQuestionId.current = questionId
    if (questionId === seenQuestionId.current) return undefined
    leaveEnd.current?.()
    const frame = requestAnimationFrame(() => {
      seenQuestionId.current = questionId
      scrollToLastQuestion(container.current!)
    })
    return () => cancelAnimationFrame(frame)
  }, [questionId, opensAtEnd])

  return container
}

/** The dock grows, or is shown at all, only after the list has come; so the end is held through every resize until the reader moves. */
function keepEndInView(list: HTMLElement): () => void {
  const sizes = new ResizeObserver(() => list.scrollTo({ top: list.firstElementChild!.clientHeight - list.clientHeight }))
  const ending = new AbortController()
  const stop = () => {
    sizes.disconnect()
    ending.abort()
  }
  sizes.observe(list)
  for (const event of READER_EVENTS) list.addEventListener(event, stop, { signal: ending.signal, passive: true })
  return stop
}

function scrollToLastQuestion(list: HTMLElement): void {
  const question = [...list.querySelectorAll<HTMLElement>('[data-role="user"]')].at(-1)
  if (question) list.scrollTo({ top: Math.max(0, question.offsetTop - SCROLL_OFFSET_PX), behavior: 'smooth' })
}
