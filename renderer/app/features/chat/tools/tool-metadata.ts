/*
 * Works out the labels and the kind of a tool from its entry in `CHAT_TOOLS` and the call's input.
 * A tool's own row goes through `resolveDynamicLabel`, which tries the skill labels first and then
 * falls back to `getToolMeta`.
 */
import { capitalize, formatSkillName, getReadSkillsLabel } from '../message-text/tool-text.ts'
import { CHAT_TOOLS } from './chat-tools.ts'
import { readGenUIString, readGenUIStringList } from './tool-input.ts'
import { isSubagentTool } from './tool-kinds.ts'

interface ToolLabels {
  running: string
  finished: string
}

interface ToolMeta extends ToolLabels {
  kind: 'client' | 'subagent' | 'external' | 'server'
}

const SKILL_LABELS = new Map<string, (input: unknown) => ToolLabels>([
  ['read_skills', readSkillsLabels],
  ['create_skill', (input) => changeSkillLabels(input, 'Creating', 'created')],
  ['update_skill', (input) => changeSkillLabels(input, 'Updating', 'updated')]
])

/** None for a tool that the page does not know. */
export function getToolMeta(toolName: string, input?: unknown): ToolMeta | undefined {
  const tool = CHAT_TOOLS.get(toolName)
  if (!tool) return undefined
  const [running, finished] = typeof tool.texts === 'function' ? tool.texts(input) : tool.texts
  // A kind set in the tool's entry wins; the subagent table is asked only without one, and
  // "server" is what remains.
  return { kind: tool.kind ?? (isSubagentTool(toolName) ? 'subagent' : 'server'), running, finished }
}

/** The texts of a tool's own row, which name the skills that it works on. */
export function resolveDynamicLabel(toolName: string, input: unknown): ToolLabels | undefined {
  // Skill tools are answered before `CHAT_TOOLS` is consulted, and their result carries no `kind`.
  return SKILL_LABELS.get(toolName)?.(input) ?? getToolMeta(toolName, input)
}

function readSkillsLabels(input: unknown): ToolLabels {
  const label = getReadSkillsLabel(readGenUIStringList(input, 'skills'))
  return { running: `Loading ${label}...`, finished: `${capitalize(label)} loaded` }
}

function changeSkillLabels(input: unknown, verb: string, past: string): ToolLabels {
  // While the input streams both names may be missing; an empty result selects the wording without
  // a name.
  const name = readGenUIString(input, 'display_name') ?? formatSkillName(readGenUIString(input, 'name') ?? '')
  return name
    ? { running: `${verb} ${name} skill...`, finished: `${name} skill ${past}` }
    : { running: `${verb} skill...`, finished: `Skill ${past}` }
}
