/*
 * Lets a list of words be changed through one text field that serves both adding and editing. The
 * entry state holds the draft and, while editing, the word it replaces; that word's chip is hidden
 * meanwhile. Each action becomes a change function, which is handed to save rather than a finished
 * list, so that it can be run again on a newer list. When a submit fails, the draft returns to the
 * field with the reason beneath it.
 */
import { X } from 'lucide-react'
import { useRef, useState, type KeyboardEvent } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { CustomWord } from '#packages/openapi-client/operations/index.ts'
import { isComposing } from '#packages/ui/index.ts'
import {
  adding,
  CustomWordGoneError,
  deleting,
  editing,
  InvalidCustomWordError,
  positionOf,
  type CustomWordsChange
} from './custom-word-changes.ts'

export const CHIP = 'flex h-7 max-w-full items-center rounded-control border bg-secondary'
export const LIST_LABEL = translate('desktop:settings.customWords.listLabel', 'Custom words')

const SAVE_ERROR = translate(
  'desktop:settings.customWords.saveError',
  'That change could not be saved. Your draft is still here; try again.'
)
const DELETE_ERROR = translate('desktop:settings.customWords.deleteError', 'That word could not be deleted. Try again.')

interface Entry {
  draft: string
  /** The word that the draft is to replace. */
  target?: CustomWord
  /**
   * Typing clears this message, while hasSaveFailed stays until the entry is replaced.
   */
  message?: string
  hasSaveFailed?: boolean
}

const EMPTY_DRAFT: Entry = { draft: '' }

interface CustomWordsEditorProps {
  words: CustomWord[]
  userId: string
  isSaving: boolean
  /**
   * Must reject when the change was not kept, since the editor learns of a failure in no other
   * way. The errors a change throws should come through unaltered: their class decides what
   * happens to the draft.
   */
  save: (change: CustomWordsChange) => Promise<unknown>
}

/** The words as chips, and after them the field in which one is added or edited. */
export function CustomWordsEditor({ words, userId, isSaving, save }: CustomWordsEditorProps) {
  const [entry, setEntry] = useState(EMPTY_DRAFT)
  const [hasDeleteFailed, setHasDeleteFailed] = useState(false)
  const input = useRef<HTMLInputElement>(null)
  const { draft, target, message, hasSaveFailed } = entry
  // Looked up anew on every render because places shift. It is undefined while adding and -1 once
  // the edited word is gone; neither matches a chip, so none is hidden.
  const editedPosition = target && positionOf(target, words)
  const problems = [message, hasSaveFailed && SAVE_ERROR, hasDeleteFailed && DELETE_ERROR].filter((problem) => typeof problem === 'string')

  async function submit(): Promise<void> {
    const change = target ? editing(target, draft) : adding(draft, userId)
    try {
      // What the list on the screen refuses already never leaves the field.
      change(words)
      // Emptied before the save ends, which leaves the finished word to its chip. The draft and
      // target captured by this call are what the catch block puts back.
      setEntry(EMPTY_DRAFT)
      await save(change)
    } catch (error) {
      // This can come from the check above or from save running the change on a newer list, for
      // example when a colleague has just added the same word. The target is kept, so a corrected
      // draft still replaces the same entry.
      if (error instanceof InvalidCustomWordError) setEntry({ draft, target, message: error.message })
      // A word that is gone can't be edited, so the next try adds the draft.
      else setEntry({ draft, target: error instanceof CustomWordGoneError ? undefined : target, hasSaveFailed: true })
    }
  }

  function startEditing(word: CustomWord): void {
    setEntry({ draft: word.word, target: word })
    input.current?.focus()
  }

  // Leaves the entry alone, so a half-typed draft survives the deletion of another word.
  function remove(word: CustomWord): void {
    setHasDeleteFailed(false)
    input.current?.focus()
    save(deleting(word)).catch(() => setHasDeleteFailed(true))
  }

  function onKeyDown(event: KeyboardEvent): void {
    // An Enter pressed while an input method is composing confirms the characters and must not
    // submit the half-written word.
    if (isSaving || isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault()
    // Escape drops the target along with the draft, which brings the hidden chip back.
    if (event.key === 'Enter') void submit()
    else setEntry(EMPTY_DRAFT)
  }

  return (
    <>
      <fieldset
        aria-label={LIST_LABEL}
        className="flex min-w-0 flex-wrap gap-1.5 rounded-control border border-input-border-default p-1.5 has-[input:focus]:border-focus"
      >
        {words.map(
          (word, position) =>
            position !== editedPosition && (
              <WordChip
                key={position}
                word={word.word}
                disabled={isSaving}
                onEdit={() => startEditing(word)}
                onDelete={() => remove(word)}
              />
            )
        )}
        <input
          ref={input}
          aria-label={translate('desktop:settings.customWords.wordLabel', 'Word or phrase')}
          aria-busy={isSaving}
          aria-invalid={message !== undefined}
          placeholder={
            words.length === 0 && !draft && !target
              ? translate('desktop:settings.customWords.wordPlaceholder', 'Type a word and press Enter')
              : undefined
          }
          readOnly={isSaving}
          spellCheck={false}
          value={draft}
          onChange={(event) => setEntry({ ...entry, draft: event.target.value, message: undefined })}
          onKeyDown={onKeyDown}
          className="h-7 min-w-40 flex-1 bg-transparent px-1.5 outline-none placeholder:text-secondary"
        />
      </fieldset>
      {problems.map((problem) => (
        <p key={problem} ref={bringIntoView} role="alert" className="scroll-mb-4 text-caption text-error">
          {problem}
        </p>
      ))}
    </>
  )
}

/** The field often stands at the window's lower edge, where a message under it would go unseen. */
function bringIntoView(message: HTMLElement | null): void {
  // React passes null when the paragraph goes away. As the function is the same one on every
  // render, it runs when a message appears and not again at each keystroke.
  message?.scrollIntoView({ block: 'nearest' })
}

function WordChip({ word, disabled, onEdit, onDelete }: { word: string; disabled: boolean; onEdit: () => void; onDelete: () => void }) {
  return (
    <span className={CHIP}>
      <button
        type="button"
        aria-label={translate('desktop:settings.customWords.edit', 'Edit {{word}}', { word })}
        disabled={disabled}
        onClick={onEdit}
        className="h-full truncate rounded-control pr-0.5 pl-2"
      >
        {word}
      </button>
      <button
        type="button"
        aria-label={translate('desktop:settings.customWords.delete', 'Delete {{word}}', { word })}
        disabled={disabled}
        onClick={onDelete}
        className="flex h-full w-6 shrink-0 items-center justify-center rounded-control text-secondary enabled:hover:text-primary"
      >
        <X aria-hidden className="size-3" />
      </button>
    </span>
  )
}
