/** A slot whose text an AI writes: `{{! prompt}}`, or `{{!#id: prompt}}`. */
export interface CustomVariable {
  id: string | null
  prompt: string
}

const TOKEN = /^\{\{!\s*(?:#([\w-]+)\s*:)?(.*)\}\}$/s

export const isCustomVariableToken = (text: string) => text.startsWith('{{!')

/** A prompt that begins like an id gets one hash more, so that it is not read as one. */
const escapePromptHashes = (prompt: string) => prompt.replace(/^(\s*)(#+[\w-]+\s*:)/, '$1#$2')
const unescapePromptHashes = (prompt: string) => prompt.replace(/^(\s*)#(#+[\w-]+\s*:)/, '$1$2')

export function parseCustomVariable(token: string): CustomVariable {
  const match = TOKEN.exec(token)
  if (!match) return { id: null, prompt: token }
  const [, id = null, prompt = ''] = match
  return { id, prompt: id === null ? unescapePromptHashes(prompt.trim()) : prompt.trim() }
}

export function formatCustomVariable({ id, prompt }: CustomVariable): string {
  return id === null ? `{{! ${escapePromptHashes(prompt)}}}` : `{{!#${id}: ${prompt}}}`
}
