import { useEffect, useRef } from 'react'
import { countQuestions, type UIMessage } from '#packages/chat-core/model/index.ts'

const SCROLL_OFFSET_PX = 8
const OPENING_FRAMES = 2

/**
 * Places the list twice only: at its end when it opens on a history, and with each new question at its top. Answers with the references
 * for the scrolling element and for the mark at the end of its messages.
 */
export function useListPosition(messages: UIMessage[], scrollToLatestOnMount: boolean) {
  const container = useRef<HTMLDivElement>(null)
  const end = useRef<HTMLDivElement>(null)
  // Not by their ids: a question gets another one when the history brings it.
  const questions = countQuestions(messages)
  const seenQuestions = useRef(scrollToLatestOnMount ? questions : 0)

  const stopOpening = useRef<() => void>(undefined)

  useEffect(() => {
    if (scrollToLatestOnMount) stopOpening.current = openAtEnd(container.current!, end.current!)
    return () => stopOpening.current?.()
  }, [scrollToLatestOnMount])
  useEffect(() => {
    const isNew = questions > seenQuestions.current
    seenQuestions.current = questions
    if (!isNew) return
    stopOpening.current?.()
    requestAnimationFrame(() => container.current && scrollToLastQuestion(container.current))
  }, [questions])

  return { container, end }
}

/** The dock grows, or is shown at all, only after the list has come. The list is in place when it has kept its size for a moment. */
function openAtEnd(list: HTMLElement, end: HTMLElement): () => void {
  let frame = 0
  const sizes = new ResizeObserver(() => {
    list.scrollTo({ top: end.offsetTop - list.clientHeight })
    cancelAnimationFrame(frame)
    if (list.clientHeight > 0) waitFrames(OPENING_FRAMES)
  })
  const waitFrames = (left: number) => {
    frame = requestAnimationFrame(() => (left > 1 ? waitFrames(left - 1) : sizes.disconnect()))
  }
  sizes.observe(list)
  return () => {
    cancelAnimationFrame(frame)
    sizes.disconnect()
  }
}

function scrollToLastQuestion(list: HTMLElement): void {
  const question = [...list.querySelectorAll<HTMLElement>('[data-role="user"]')].at(-1)
  if (question) list.scrollTo({ top: Math.max(0, question.offsetTop - SCROLL_OFFSET_PX), behavior: 'smooth' })
}
