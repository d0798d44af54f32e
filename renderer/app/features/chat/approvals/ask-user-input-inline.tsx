/*
 * Shows the questions of a group of tool requests as one sequence, one question at a time. The
 * answers live in the unsent words store as JSON under the given name, not in component state, so
 * each click or keystroke writes there and comes back through the subscription. Only the position
 * and the failure notice are local. On the last question the answers are split up by request again
 * and handed to onSubmit.
 */
import { Check, MessageCircleQuestion } from 'lucide-react'
import { useState } from 'react'
import type { ToolRequestGroup } from '#packages/chat-core/model/index.ts'
import { Button, Textarea } from '#packages/ui/index.ts'
import { useUnsentWords, writeWords } from '../../chat-state/unsent-words.ts'
import { answerText, buildAnswerOutput, questionsOf, readAnswers, type Answer } from './questions.ts'
import { WaitingCard } from './waiting-card.tsx'

interface AskUserInputInlineProps {
  /** Under which name the answers outlive the form. */
  name: string
  data: ToolRequestGroup
  /** Gets one text for each request, and answers whether they could be sent off. */
  onSubmit: (outputs: string[]) => boolean
  onDismiss: () => void
}

/** Puts the assistant's questions to the user, one after the other. */
export function AskUserInputInline({ name, data, onSubmit, onDismiss }: AskUserInputInlineProps) {
  const answers = readAnswers(useUnsentWords(({ written }) => written[name]))
  // Only the first render uses this value: a form that comes back with 2 stored answers opens at
  // index 1, the last one answered, and one without answers at 0.
  const [currentIndex, setCurrentIndex] = useState(Math.max(0, answers.length - 1))
  const [hasFailed, setHasFailed] = useState(false)
  const ofRequests = data.toolRequests.map(questionsOf)
  const questions = ofRequests.flat()
  const question = questions[currentIndex]
  // Covers a group without questions and stored answers that outnumber them. It has to stay below
  // the hooks, which must run in the same order on each render.
  if (!question) return null

  const answer = answers[currentIndex]
  // An answer's place is that of its question in the flat list. Next is disabled until there is an
  // answer, so no gap arises. The new object replaces the old one whole: choosing an option drops
  // typed text, and typing drops the option.
  const give = (given: Answer) => writeWords(name, JSON.stringify([...answers.slice(0, currentIndex), given]))
  const isLast = currentIndex === questions.length - 1
  const submit = () => {
    // indexOf compares by identity, which works because flat() keeps the same question objects,
    // even if two have equal texts. With requests of 2 and 1 questions, the second request gets
    // answers[2].
    const outputs = ofRequests.map((own) =>
      buildAnswerOutput(
        own,
        own.map((one) => answers[questions.indexOf(one)])
      )
    )
    // The stored answers are not cleared here, so after a failure they are still in the form.
    setHasFailed(!onSubmit(outputs))
  }
  const header = (
    <>
      <MessageCircleQuestion aria-hidden className="size-4 shrink-0 text-secondary" />
      <div className="min-w-0 flex-1">
        <p className="text-chip text-secondary">{`Your input needed${questions.length > 1 ? ` (${currentIndex + 1} of ${questions.length})` : ''}`}</p>
        <h3 title={question.text} className="line-clamp-2 font-medium">
          {question.text}
        </h3>
      </div>
    </>
  )
  // The key on the option list gives each question a new element, so its scroll position does not
  // carry over from the one before.
  return (
    <WaitingCard label="Your input needed" header={header} onDismiss={onDismiss}>
      <div key={currentIndex} className="flex max-h-50 min-h-0 flex-col gap-1 overflow-y-auto empty:hidden">
        {question.options.map(({ label, description }, place) => (
          <button
            key={place}
            type="button"
            aria-pressed={answer?.option === label}
            onClick={() => give({ option: label })}
            className="flex items-center gap-2 rounded-control border px-2.5 py-1.5 text-left outline-none hover:bg-toggle-hover focus-visible:border-focus aria-pressed:bg-toggle-selected"
          >
            <span className="min-w-0 flex-1 break-words">
              {label}
              {description && <span className="block text-chip text-secondary">{description}</span>}
            </span>
            {answer?.option === label && <Check aria-hidden className="size-4 shrink-0" />}
          </button>
        ))}
      </div>
      <Textarea
        rows={1}
        value={answer?.typed ?? ''}
        placeholder="Or type your own..."
        onChange={({ target }) => give({ typed: target.value })}
        className="field-sizing-content max-h-20 min-h-0 shrink-0 resize-none px-2.5 py-1.5 shadow-none"
      />
      {hasFailed && (
        <p role="alert" className="text-error">
          Your answer could not be sent. Close this and write it as a message.
        </p>
      )}
      <Button
        size="sm"
        disabled={!answerText(answer)}
        onClick={isLast ? submit : () => setCurrentIndex(currentIndex + 1)}
        className="shrink-0"
      >
        {isLast ? 'Submit' : 'Next'}
      </Button>
    </WaitingCard>
  )
}
