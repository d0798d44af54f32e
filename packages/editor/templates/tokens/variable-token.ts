import { isCustomVariableToken } from './custom-variable-token.ts'
import { templateTokenInnerText } from './template-token.ts'

/** An entry of the host's list of variables. */
export interface TemplateVariable {
  name: string
  /** The key in the token, where that is not the name. */
  value?: string
  description?: string
}

const FALLBACK_FORM = /^\{\{([^\n]+?)\s*\|\s*fallback:\s*"((?:[^"\\]|\\.)*)"\}\}$/s

export const variableTokenOf = ({ name, value }: TemplateVariable) => `{{${value || name}}}`

export const hasVariableKey = ({ name, value }: TemplateVariable, key: string) => name === key || value === key

/** Takes `{{name | fallback: "there"}}` apart. */
export function splitVariableFallback(token: string): { variableText: string; fallbackValue: string | null } {
  const [, body, quoted] = FALLBACK_FORM.exec(token) ?? []
  if (body === undefined) return { variableText: token, fallbackValue: null }
  return { variableText: `{{${body}}}`, fallbackValue: quoted?.replace(/\\(["\\])/g, '$1') || null }
}

export function joinVariableFallback(variableText: string, fallbackValue: string | null): string {
  if (fallbackValue === null || !variableText.endsWith('}}')) return variableText
  return `${variableText.slice(0, -2)} | fallback: "${fallbackValue.replace(/["\\]/g, '\\$&')}"}}`
}

/** Splits at the separators that stand outside quotes and square brackets. */
function splitTopLevel(text: string, separator: string): string[] {
  const pieces = []
  let [start, depth] = [0, 0]
  for (let index = 0; index < text.length; index++) {
    const character = text[index]
    if (character === '"' || character === "'") {
      index = text.indexOf(character, index + 1)
      if (index === -1) break
    } else if (character === '[') depth++
    else if (character === ']') depth--
    else if (depth === 0 && text.startsWith(separator, index)) {
      pieces.push(text.slice(start, index))
      start = index + separator.length
      index = start - 1
    }
  }
  return [...pieces, text.slice(start)]
}

/** The alternatives of `{{first || second}}`. */
export function variableCandidates(token?: string | null): string[] {
  const inner = templateTokenInnerText(token)
  if (!token || !inner) return []
  if (!token.startsWith('{{') || isCustomVariableToken(token)) return [inner]
  return splitTopLevel(inner, '||')
    .map((candidate) => candidate.trim())
    .filter(Boolean)
}

/** The variable of the first alternative that the host knows. */
export function findTemplateVariable(token: string | null, variables: TemplateVariable[]): TemplateVariable | undefined {
  return variableCandidates(token).flatMap((key) => variables.filter((variable) => hasVariableKey(variable, key)))[0]
}
