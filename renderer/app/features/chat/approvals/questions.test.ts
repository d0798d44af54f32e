import { expect, test } from 'vitest'
import { buildAnswerOutput } from './questions.ts'

test('each question has a line with its option, the typed words, or both', () => {
  const questions = ['Who?', 'When?', 'Where?', 'Why?'].map((text) => ({ text, options: [] }))
  const answers = [{ option: 'Bo' }, { typed: ' Soon ' }, { option: 'Here', typed: 'or there' }]
  expect(buildAnswerOutput(questions, answers)).toBe('Who?\tBo\nWhen?\tSoon\nWhere?\tSelected: Here; Other: or there\nWhy?\t')
})
