/*
 * Gives the icon for a tool's name. The table is written by icon, because many tools share one,
 * and is turned around once at load into a map from name to icon. `getToolIcon` reads that map and
 * falls back to a wrench, so a caller gets an icon for any string.
 */
import {
  ArrowUpRight,
  Blocks,
  BookOpen,
  Building2,
  Calendar,
  ChartColumn,
  Clock,
  Code,
  Database,
  Eye,
  FileSpreadsheet,
  FileText,
  GitMerge,
  Globe,
  LifeBuoy,
  Lightbulb,
  List,
  Mail,
  MessageCircleQuestion,
  NotebookPen,
  Search,
  Send,
  SquareCheck,
  StickyNote,
  Target,
  Terminal,
  TrendingUp,
  Users,
  UserSearch,
  Workflow,
  Wrench,
  type LucideIcon
} from 'lucide-react'

/**
 * To give a tool an icon, add its name to the row of that icon; an icon without a row also needs
 * an import above. The names are plain strings, so the compiler does not notice a misspelled one:
 * the tool just shows the fallback. The order of rows and of names within a row has no effect as
 * long as each name stands in one place.
 */
const TOOLS_BY_ICON: [LucideIcon, string[]][] = [
  [Users, ['search_contacts', 'get_contact_by_id', 'create_contacts', 'update_contacts', 'select_top_items']],
  [Building2, ['search_accounts', 'get_account_by_id', 'create_accounts', 'update_accounts']],
  [
    Calendar,
    ['meeting_search', 'search_meetings', 'meeting_semantic_search', 'get_meeting_transcripts', 'create_meetings', 'update_meetings']
  ],
  [
    Mail,
    [
      'get_recent_email_communications',
      'get_email_thread_by_id',
      'search_email_threads',
      'use_email_template',
      'list_email_templates',
      'render_email_template',
      'compose_email'
    ]
  ],
  [
    TrendingUp,
    [
      'search_opportunities',
      'create_opportunities',
      'update_opportunities',
      'update_opportunity_stages',
      'list_pipelines',
      'create_pipeline',
      'update_pipeline',
      'add_pipeline_stages',
      'update_pipeline_stages',
      'remove_pipeline_stages',
      'get_stage_exit_criteria',
      'list_criteria_library',
      'add_stage_exit_criteria_items',
      'update_stage_exit_criteria_items',
      'remove_stage_exit_criteria_items'
    ]
  ],
  [SquareCheck, ['get_user_tasks', 'search_tasks', 'create_tasks', 'update_tasks']],
  [StickyNote, ['get_notes_from_entities', 'create_notes']],
  [List, ['create_contact_lists', 'update_contact_lists', 'create_account_lists', 'update_account_lists', 'get_field_descriptors']],
  [
    Send,
    [
      'search_sequences',
      'add_automated_email_step',
      'add_manual_email_task_step',
      'add_call_task_step',
      'add_linkedin_message_task_step',
      'add_linkedin_inmail_task_step',
      'add_linkedin_connection_request_task_step',
      'update_automated_email_step',
      'update_linkedin_message_task_step',
      'update_linkedin_inmail_task_step',
      'update_linkedin_connection_request_task_step',
      'update_call_task_step',
      'remove_step',
      'enroll_in_sequence',
      'move_sequence_step'
    ]
  ],
  [UserSearch, ['search_users']],
  [ArrowUpRight, ['search_page_routes', 'search_frontend_routes', 'navigate_to_page']],
  [BookOpen, ['search_kiroa_documentation', 'search_product_documentation']],
  [
    Database,
    [
      'fetch_crm_schema',
      'validate_crm_request',
      'search_custom_object_records',
      'create_custom_object_records',
      'update_custom_object_records',
      'get_object_descriptors'
    ]
  ],
  [Clock, ['get_availability', 'get_scheduling_links', 'create_scheduling_link']],
  [ChartColumn, ['create_report', 'edit_report', 'open_report', 'open_dashboard']],
  [Eye, ['review_results']],
  [LifeBuoy, ['create_support_ticket']],
  [
    Target,
    [
      'get_people_prospecting_schema',
      'get_company_prospecting_schema',
      'generate_people_prospecting_filters',
      'generate_company_prospecting_filters',
      'search_people_prospects',
      'search_company_prospects',
      'apply_people_prospecting_filters',
      'apply_company_prospecting_filters',
      'apply_prospecting_filters'
    ]
  ],
  [Globe, ['web_fetch']],
  [FileText, ['create_canvas', 'present_output_files']],
  [NotebookPen, ['read_skills', 'create_skill', 'update_skill']],
  [Workflow, ['build_flow']],
  [Lightbulb, ['search_knowledge_base']],
  [Code, ['execute_python_code']],
  [Terminal, ['run_bash_command']],
  [MessageCircleQuestion, ['ask_user_input']],
  [FileSpreadsheet, ['import_crm_data', 'map_import_columns']],
  [GitMerge, ['trigger_integrity_actions']],
  [Blocks, ['prompt_mcp_reconnect']],
  [Search, ['search_records']]
]

/**
 * Each row spreads into one pair per name, so the `UserSearch` row yields one entry and the
 * `Users` row five, all five holding the same component. `as const` makes each pair a tuple, which
 * the `Map` constructor needs for its types. If a name stood in two rows, the later row would win
 * without an error.
 */
const TOOL_ICONS = new Map(TOOLS_BY_ICON.flatMap(([icon, names]) => names.map((name) => [name, icon] as const)))

/**
 * The match is exact, including case. A tool left out of the table, such as "edit_widget", is no
 * error and gets the wrench.
 */
export function getToolIcon(toolName: string): LucideIcon {
  return TOOL_ICONS.get(toolName) ?? Wrench
}
