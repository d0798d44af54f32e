import { parseJson } from '../../../base/storage/json.ts'

const ERROR_PREVIEW_LIMIT = 400

/** "skill-deal_review" reads "Deal Review". */
export function formatSkillName(skillId: string): string {
  return titleCase(skillId.replace(/^skill-/, '').split(/[-_\s]+/))
}

export function titleCaseFromSnake(text: string): string {
  return titleCase(text.split('_'))
}

function titleCase(words: string[]): string {
  return words.flatMap((word) => (word ? capitalize(word.toLowerCase()) : [])).join(' ')
}

export function getReadSkillsLabel(skillIds: string[]): string {
  const [first] = skillIds
  if (first === undefined) return 'skill'
  return skillIds.length === 1 ? `${formatSkillName(first)} skill` : `${skillIds.length} skills`
}

export function capitalize(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}

/** Any value as text, without ever failing. */
export function safeStringify(value: unknown, indent?: number): string {
  if (value === null || value === undefined) return ''
  if (typeof value === 'string') return value
  try {
    return JSON.stringify(value, null, indent) ?? ''
  } catch {
    // oxlint-disable-next-line typescript/no-base-to-string -- the last resort
    return String(value)
  }
}

/** Why a tool failed; empty when it did not. */
export function extractErrorText({ state, errorText, error }: { state?: string; errorText?: unknown; error?: unknown }): string {
  if (state !== 'output-error') return ''
  return typeof errorText === 'string' && errorText ? errorText : safeStringify(error)
}

export function truncate(text: string, limit = ERROR_PREVIEW_LIMIT): string {
  return text.length <= limit ? text : `${text.slice(0, limit)}…`
}

export function formatSeconds(milliseconds: number): string {
  return `${Math.ceil(milliseconds / 1000)}s`
}

/** The status line of a subagent. */
export function statusTextFor({
  displayName,
  isRunning,
  inBackground
}: {
  displayName: string
  isRunning: boolean
  inBackground?: boolean
}): string {
  if (inBackground) return `${displayName} started in background`
  return isRunning ? `${displayName} is working...` : `${displayName} completed`
}

/** A tool's output, which comes as an object or as its JSON text. It is still to be checked. */
export function parseResult(output: unknown): unknown {
  if (typeof output === 'string') return parseJson(output)
  return (typeof output === 'object' && output) || undefined
}
