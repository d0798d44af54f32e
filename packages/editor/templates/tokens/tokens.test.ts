/*
 * Fixes how tokens are taken apart into alternatives, fallback and slot id, mostly with unusual
 * input.
 */
import { expect, it } from 'vitest'
import { parseCustomVariable } from './custom-variable-token.ts'
import { findTemplateVariable, splitVariableFallback, variableCandidates } from './variable-token.ts'

it.each([
  ["{{a || 'b || c'}}", ['a', "'b || c'"]],
  ['{{x[a||b] || || y}}', ['x[a||b]', 'y']],
  ['{{a || "b || c}}', ['a', '"b || c']],
  ['{{! a || b}}', ['a || b']],
  ['{{}}', []]
])('%s has the candidates %j', (token, candidates) => expect(variableCandidates(token)).toEqual(candidates))

// The order in the token decides, not the order of the list: `x` is unknown, and `key` matches `b`
// by its value before `a` is tried.
it('the first known alternative gives the variable', () => {
  expect(findTemplateVariable('{{x || key || a}}', [{ name: 'a' }, { name: 'b', value: 'key' }])?.name).toBe('b')
})

// An empty fallback counts as none. A space before the closing braces breaks the form, so the
// token comes back whole.
it.each([
  ['{{a || b|fallback:"\\"x\\\\ \\n"}}', '{{a || b}}', '"x\\ \\n'],
  ['{{a | fallback: ""}}', '{{a}}', null],
  ['{{a | fallback: "x" }}', '{{a | fallback: "x" }}', null]
])('%s is %s with the fallback %s', (token, variableText, fallbackValue) => {
  expect(splitVariableFallback(token)).toEqual({ variableText, fallbackValue })
})

it.each([
  ['{{! #intro :Write }}', 'intro', 'Write'],
  ['{{! ##intro: Write}}', null, '#intro: Write'],
  ['{{!#a: ##b: c}}', 'a', '##b: c'],
  ['{{! open', null, '{{! open']
])('%s is the slot %s with the prompt %s', (token, id, prompt) => expect(parseCustomVariable(token)).toEqual({ id, prompt }))
