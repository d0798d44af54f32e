/*
 * Finds template tokens in text, tells their kinds apart by the character after the opening
 * braces, and strips them to their inner text.
 */
import { isCustomVariableToken, parseCustomVariable } from './custom-variable-token.ts'

/** The kinds of tokens, by the names of their nodes. */
export type TemplateTokenKind = 'variable' | 'customVariable' | 'placeholder'

/**
 * `.` stops at a line break, so variables and slots are found within one line only, while `[^}]`
 * lets a placeholder span several.
 */
export const TEMPLATE_TOKEN_PATTERNS: Record<TemplateTokenKind, RegExp> = {
  customVariable: /\{\{!.*?\}\}/g,
  variable: /\{\{(?![!*]).*?\}\}/g,
  placeholder: /\{\{\*[^}]*\}\}/g
}

export function templateTokenKind(token: string): TemplateTokenKind {
  return isCustomVariableToken(token) ? 'customVariable' : token.startsWith('{{*') ? 'placeholder' : 'variable'
}

export function templateTokenInnerText(token?: string | null): string {
  if (!token) return ''
  return isCustomVariableToken(token) ? parseCustomVariable(token).prompt : token.replace(/^\{\{\*?/, '').replace(/\}\}$/, '')
}

/** The tokens of a text, in order. Of two that overlap, the earlier counts. */
export function findTemplateTokens(text: string): { token: string; index: number }[] {
  const runs = Object.values(TEMPLATE_TOKEN_PATTERNS)
    .flatMap((pattern) => [...text.matchAll(pattern)])
    .sort((one, other) => one.index - other.index)

  const found = []
  let end = 0
  for (const { 0: token, index } of runs) {
    // In `{{! a {{*b}} c}}` the slot runs from 0 to 12, so the placeholder at 6 is skipped.
    if (index < end) continue
    found.push({ token, index })
    end = index + token.length
  }
  return found
}
