/** Tools that the page handles itself. */
export const CLIENT_TOOL_CALL_NAMES: readonly string[] = [
  'compose_email',
  'navigate_to_page',
  'create_canvas',
  'present_output_files',
  'apply_people_prospecting_filters',
  'apply_company_prospecting_filters',
  'apply_prospecting_filters',
  'apply_custom_view',
  'open_report',
  'open_dashboard',
  'prompt_mcp_reconnect'
]

/** Server tools that are never folded into a group of steps. */
export const INLINE_SERVER_TOOL_NAMES: readonly string[] = [
  'build_flow',
  'edit_flow',
  'build_dashboard',
  'present_files',
  'create_widget',
  'edit_widget',
  'preview_widget_edit',
  'install_widget',
  'remove_widget',
  'save_custom_view',
  'dry_run_flow'
]

const REPORTING_CARD_TOOL_NAMES = ['create_report', 'edit_report', 'plan_dashboard', 'build_dashboard']

/** Tools that the user answers. */
const EXTERNAL_TOOL_NAMES = ['ask_user_input', 'select_top_items', 'plan_mode', 'plan_dashboard']

export const GENERAL_SUBAGENT_AGENT_NAME = 'general_subagent'

export const SUBAGENT_TOOL_TO_AGENT: ReadonlyMap<string, string> = new Map([
  ['web_deep_research', 'web_deep_research'],
  ['invoke_general_subagent', GENERAL_SUBAGENT_AGENT_NAME]
])

export function isReportingCardToolName(toolName: string): boolean {
  return REPORTING_CARD_TOOL_NAMES.includes(toolName)
}

export function isExternalTool(toolName: string): boolean {
  return EXTERNAL_TOOL_NAMES.includes(toolName)
}

export function isSubagentTool(toolName: string): boolean {
  return SUBAGENT_TOOL_TO_AGENT.has(toolName)
}
