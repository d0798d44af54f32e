import { useEffect, useRef, useState } from 'react'
import type { UIMessage } from '#packages/chat-core/model/index.ts'

const SCROLL_OFFSET_PX = 8
const READER_EVENTS = ['wheel', 'pointerdown', 'keydown', 'touchstart']

/**
 * Places the list twice only: at its end when it opens on a history, and with each new question at its top. It stays there until the
 * reader moves it. Answers with the reference for the scrolling element, whose first child holds the messages, and whether its last
 * question has been asked since it opened.
 */
export function useListPosition(messages: UIMessage[], scrollToLatestOnMount: boolean) {
  const container = useRef<HTMLDivElement>(null)
  const questionId = messages.findLast(({ role }) => role === 'user')?.id
  const [openedOn] = useState(scrollToLatestOnMount ? questionId : undefined)
  const hasAsked = questionId !== openedOn

  useEffect(() => {
    const list = container.current!
    return hasAsked ? holdPlace(list, topOfLastQuestion, 'smooth') : holdPlace(list, () => list.scrollHeight)
  }, [questionId, hasAsked])

  return { container, hasAsked }
}

/** The dock grows, or is shown at all, only after the list has come, and a question to the reader or a narrower window moves it later. */
function holdPlace(list: HTMLElement, findTop: (list: HTMLElement) => number, behavior?: ScrollBehavior): () => void {
  const sizes = new ResizeObserver(() => {
    list.scrollTo({ top: findTop(list), behavior })
    behavior = undefined
  })
  const ending = new AbortController()
  const stop = () => {
    sizes.disconnect()
    ending.abort()
  }
  sizes.observe(list)
  for (const event of READER_EVENTS) list.addEventListener(event, stop, { signal: ending.signal, passive: true })
  return stop
}

function topOfLastQuestion(list: HTMLElement): number {
  const question = [...list.querySelectorAll<HTMLElement>('[data-role="user"]')].at(-1)
  return Math.max(0, (question?.offsetTop ?? 0) - SCROLL_OFFSET_PX)
}
