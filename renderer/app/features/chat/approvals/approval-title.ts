import { titleCaseFromSnake } from '../message-text/tool-text.ts'

const TOOL_DISPLAY_NAMES = new Map([
  ['update_automated_email_step', 'Update email step'],
  ['update_linkedin_message_task_step', 'Update LinkedIn message step'],
  ['update_linkedin_inmail_task_step', 'Update LinkedIn InMail step'],
  ['update_linkedin_connection_request_task_step', 'Update LinkedIn connection request step'],
  ['update_call_task_step', 'Update call task step'],
  ['remove_step', 'Remove step'],
  ['move_sequence_step', 'Move sequence step'],
  ['create_pipeline', 'Create pipeline'],
  ['update_pipeline', 'Update pipeline'],
  ['add_pipeline_stages', 'Add pipeline stages'],
  ['update_pipeline_stages', 'Update pipeline stages'],
  ['remove_pipeline_stages', 'Remove pipeline stages'],
  ['add_stage_exit_criteria_items', 'Add stage exit criteria'],
  ['update_stage_exit_criteria_items', 'Update stage exit criteria'],
  ['remove_stage_exit_criteria_items', 'Remove stage exit criteria'],
  ['trigger_integrity_actions', 'Apply integrity actions']
])

const CUSTOM_OBJECT_VERBS = new Map([
  ['create_custom_object_records', 'Create'],
  ['update_custom_object_records', 'Update']
])

/** The name under which a tool asks for approval. */
export function getDisplayName(toolName: string, objectDisplayName?: unknown): string {
  const verb = CUSTOM_OBJECT_VERBS.get(toolName)
  if (verb && typeof objectDisplayName === 'string' && objectDisplayName) return `${verb} ${objectDisplayName}`
  return TOOL_DISPLAY_NAMES.get(toolName) ?? titleCaseFromSnake(toolName)
}
