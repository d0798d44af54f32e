/*
 * Sorts the names in `CHAT_TOOLS` by kind and display, once at load, and ties subagent tools to
 * their agents.
 */
import { CHAT_TOOLS, type ChatTool } from './chat-tools.ts'

/** Tools that the page handles itself. */
export const CLIENT_TOOL_CALL_NAMES = namesOf(({ kind }) => kind === 'client')

/** Server tools that are never folded into a group of steps. */
export const INLINE_SERVER_TOOL_NAMES = namesOf(({ isInline }) => isInline)

export const GENERAL_SUBAGENT_AGENT_NAME = 'general_subagent'

/**
 * Keys are tool names, values agent names; the two can differ, as for "invoke_general_subagent".
 */
export const SUBAGENT_TOOL_TO_AGENT: ReadonlyMap<string, string> = new Map([
  ['web_deep_research', 'web_deep_research'],
  ['invoke_general_subagent', GENERAL_SUBAGENT_AGENT_NAME]
])

export function isReportingCardToolName(toolName: string): boolean {
  return CHAT_TOOLS.get(toolName)?.isReport ?? false
}

export function isSubagentTool(toolName: string): boolean {
  return SUBAGENT_TOOL_TO_AGENT.has(toolName)
}

/**
 * Stays a function declaration because the constants above call it while the module loads.
 */
function namesOf(matches: (tool: ChatTool) => boolean | undefined): readonly string[] {
  return [...CHAT_TOOLS].flatMap(([name, tool]) => (matches(tool) ? name : []))
}
