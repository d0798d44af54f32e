import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { cn } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { writeInOpenNote } from '../../notes/editing/type-ahead.ts'

const AUTOSAVE_DELAY_MS = 500

interface EditableInlineTextProps {
  /** The saved title as the page knows it. */
  value: string
  /** Rejects when the title was not saved, and tells the user so itself. */
  onSave: (title: string) => Promise<unknown>
  placeholder?: string
  className?: string
}

/** A title that is edited in place and saves itself. A page that turns to another record gives it a new key. */
export function EditableInlineText({ value, onSave, placeholder = '', className }: EditableInlineTextProps) {
  const [text, setText] = useState(value)
  const field = useRef<HTMLInputElement>(null)
  const texts = useRef({ typed: value, saved: value, queued: value })
  const latestOnSave = useRef(onSave)
  const autosave = useRef<ReturnType<typeof setTimeout>>(undefined)
  const saves = useRef(Promise.resolve())
  const saveCount = useRef(0)

  function show(next: string): void {
    texts.current.typed = next
    setText(next)
  }

  function queueTypedText(): void {
    const title = texts.current.typed.trim()
    if (!title || title === texts.current.queued) return
    texts.current.queued = title
    // Taken now: by the time its turn comes, the page may save to another meeting.
    const save = latestOnSave.current
    const number = ++saveCount.current
    saves.current = saves.current.then(async () => {
      // The user has gone on to another title, and would see this one come back.
      if (number !== saveCount.current) return
      try {
        await save(title)
        texts.current.saved = title
      } catch {
        if (texts.current.queued === title) texts.current.queued = texts.current.saved
        if (texts.current.typed.trim() === title) show(texts.current.saved)
      }
    })
  }

  function commit(): void {
    clearTimeout(autosave.current)
    const title = texts.current.typed.trim()
    show(title || texts.current.saved)
    if (title) queueTypedText()
  }

  useLayoutEffect(() => {
    latestOnSave.current = onSave
  })

  useLayoutEffect(() => {
    const { typed, saved } = texts.current
    texts.current.saved = value
    texts.current.queued = value
    if (document.activeElement !== field.current) show(value)
    // The field shows it once the keyboard leaves, and does not take its own old title for a new one.
    else if (typed === saved) texts.current.typed = value
  }, [value])

  useEffect(() => () => clearTimeout(autosave.current), [])

  useEffect(() => {
    // The page is about to go, and would not see the answer that a queued title waits for.
    const saveAtOnce = () => {
      const { typed, saved, queued } = texts.current
      const title = typed.trim()
      if (title && (title !== saved || title !== queued)) detach(latestOnSave.current(title), 'save a title')
    }
    // Ahead of the drafts, which write a new note's title to the device.
    addEventListener('beforeunload', saveAtOnce, { capture: true })
    return () => removeEventListener('beforeunload', saveAtOnce, { capture: true })
  }, [])

  return (
    <h1>
      <input
        ref={field}
        type="text"
        aria-label="Meeting title"
        data-testid="meeting-title-input"
        autoComplete="off"
        placeholder={placeholder}
        value={text}
        className={cn('w-full min-w-0 truncate border-none bg-transparent p-0 outline-none placeholder:text-placeholder', className)}
        onChange={({ target }) => {
          show(target.value)
          clearTimeout(autosave.current)
          autosave.current = setTimeout(queueTypedText, AUTOSAVE_DELAY_MS)
        }}
        onBlur={commit}
        onMouseDown={(event) => {
          const field = event.currentTarget
          // A title that nobody has chosen is there to be replaced. Whoever presses once more wants to change it.
          if (text !== placeholder || (document.activeElement === field && event.detail === 1)) return
          event.preventDefault()
          field.focus()
          field.select()
        }}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
          event.preventDefault()
          // Whoever has named a note goes on to write it.
          if (!writeInOpenNote()) event.currentTarget.blur()
        }}
      />
    </h1>
  )
}
