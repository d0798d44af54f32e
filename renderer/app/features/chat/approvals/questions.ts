import type { ToolRequest } from '#packages/chat-core/model/index.ts'
import { isRecord, parseJson } from '../../../base/storage/json.ts'

const ASK_USER_INPUT = 'ask_user_input'

export interface Question {
  text: string
  options: { label: string; description?: string }[]
}

/** What the user said to one question: an option, or their own words. */
export interface Answer {
  option?: string
  typed?: string
}

/** The questions of a request, without those that cannot be shown. */
export function questionsOf({ toolName, input }: ToolRequest): Question[] {
  return recordsIn(toolName === ASK_USER_INPUT && input?.questions).flatMap(({ question_text, options }) =>
    typeof question_text === 'string' ? { text: question_text, options: recordsIn(options).flatMap(toOption) } : []
  )
}

/** One line for each question: its text, a tab and the answer. */
export function buildAnswerOutput(questions: Question[], answers: (Answer | undefined)[]): string {
  return questions.map(({ text }, place) => `${text}\t${answerText(answers[place])}`).join('\n')
}

/** The answers so far, from the text in which they are kept. */
export function readAnswers(text: string | undefined): Answer[] {
  const answers = parseJson(text)
  return Array.isArray(answers) ? (answers as Answer[]) : []
}

export function answerText({ option, typed }: Answer = {}): string {
  const words = typed?.trim()
  return option && words ? `Selected: ${option}; Other: ${words}` : option || words || ''
}

function toOption({ label, description }: Record<string, unknown>): Question['options'] {
  return typeof label === 'string' ? [{ label, description: typeof description === 'string' ? description : undefined }] : []
}

function recordsIn(list: unknown): Record<string, unknown>[] {
  return Array.isArray(list) ? list.filter(isRecord) : []
}
