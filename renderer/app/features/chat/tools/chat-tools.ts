/*
 * Lists, under each tool's name, how the chat presents a call to it: the texts of its row, an
 * icon, flags for grouping and reports, who answers it, and for some a card that takes the row's
 * place. The entries are written as an object literal and turned into a Map once, when the module
 * loads. Looking up a name that came with a message therefore finds listed tools alone, never
 * something inherited such as `constructor`. A name without an entry is no error: `getToolIcon`
 * answers with a default, and other readers must likewise expect undefined.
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
import {
  canvasCard,
  companyFiltersCard,
  editReportCard,
  emailCard,
  filesCard,
  flowCard,
  navigationCard,
  newReportCard,
  openDashboardCard,
  openReportCard,
  peopleFiltersCard,
  type ToolCard
} from '../cards/tool-cards.tsx'
import {
  fieldsTexts,
  fileTexts,
  flowFoldersTexts,
  flowRunsTexts,
  integrityTexts,
  knowledgeBaseTexts,
  recordsTexts,
  widgetEditTexts,
  widgetInstallTexts,
  widgetRefreshTexts,
  widgetRemovalTexts,
  widgetScheduleTexts,
  type ToolTexts
} from './tool-texts.ts'

/**
 * Only `texts` is required, so `recall` is complete with its two strings. It may be a fixed pair
 * or a function of the call's input, and a reader has to tell the two apart before using it. The
 * other fields are independent of each other: `prompt_mcp_reconnect` is answered by the page yet
 * has no card, while `create_report` has a card and no `kind`. Entries are checked against this
 * type, but their names are plain strings, so a misspelt tool name still compiles and leaves the
 * real tool without its entry.
 */
export interface ChatTool {
  /** What its row reads while the call runs, and afterwards; some tell what the call was asked. */
  texts: ToolTexts | ((input: unknown) => ToolTexts)
  /** Its name where it asks for approval or has failed, if that is not simply the tool's own in words. */
  displayName?: string
  /**
   * Holds the component and not a drawn element, so whoever renders it picks the size and classes.
   * Entries such as `recall` and `edit_flow` leave it out, so code that reads the field directly
   * must cope with undefined, whereas `getToolIcon` does so already. No entry names `Wrench`,
   * which means that a wrench in the chat marks a tool without an icon of its own.
   */
  icon?: LucideIcon
  /** Who answers the call, unless it is the server: the page or the user. */
  kind?: 'client' | 'external'
  /** Never folded into a group of steps. */
  isInline?: true
  /**
   * Set on the entries that draft, change or plan a report or dashboard: `create_report`,
   * `edit_report`, `build_dashboard` and `plan_dashboard`. `open_report` and `open_dashboard`,
   * which show an existing one, go without it. It implies nothing about the other fields, as
   * `build_dashboard` is also inline and `plan_dashboard` is also answered by the user. The type
   * allows just `true`, so an entry that is no report leaves the field out and does not write
   * false.
   */
  isReport?: true
  /** What shows in place of the row once it is due. */
  card?: ToolCard
}

/** All that the page knows of the assistant's tools, a row each. */
export const CHAT_TOOLS = new Map(
  Object.entries<ChatTool>({
    review_results: { texts: ['Reviewing results ...', 'Reviewed results'], icon: Eye },
    meeting_semantic_search: { texts: ['Searching meeting content ...', 'Found meeting passages'], icon: Calendar },
    get_user_tasks: { texts: ['Fetching your tasks ...', 'Retrieved tasks'], icon: SquareCheck },
    search_contacts: { texts: ['Searching contacts ...', 'Found contacts'], icon: Users },
    get_contact_by_id: { texts: ['Looking up contact ...', 'Found contact'], icon: Users },
    search_accounts: { texts: ['Searching accounts ...', 'Found accounts'], icon: Building2 },
    get_account_by_id: { texts: ['Looking up account ...', 'Found account'], icon: Building2 },
    get_meeting_transcripts: { texts: ['Fetching meeting transcripts ...', 'Retrieved meeting transcripts'], icon: Calendar },
    meeting_search: { texts: ['Searching your meetings ...', 'Found meetings'], icon: Calendar },
    use_email_template: { texts: ['Loading email template ...', 'Loaded email template'], icon: Mail },
    list_email_templates: { texts: ['Fetching email templates ...', 'Retrieved email templates'], icon: Mail },
    get_recent_email_communications: { texts: ['Fetching recent emails ...', 'Retrieved recent emails'], icon: Mail },
    get_email_thread_by_id: { texts: ['Reading email thread ...', 'Read email thread'], icon: Mail },
    get_notes_from_entities: { texts: ['Fetching notes ...', 'Retrieved notes'], icon: StickyNote },
    search_meetings: { texts: ['Searching meetings ...', 'Found meetings'], icon: Calendar },
    search_users: { texts: ['Searching users ...', 'Found users'], icon: UserSearch },
    render_email_template: { texts: ['Rendering email template for contact ...', 'Rendered email template'], icon: Mail },
    search_email_threads: { texts: ['Searching email conversations ...', 'Found email threads'], icon: Mail },
    search_opportunities: { texts: ['Searching deals and opportunities ...', 'Found opportunities'], icon: TrendingUp },
    list_pipelines: { texts: ['Fetching sales pipelines and stages ...', 'Retrieved pipelines'], icon: TrendingUp },
    search_sequences: { texts: ['Searching outbound sequences ...', 'Found sequences'], icon: Send },
    search_tasks: { texts: ['Searching action items ...', 'Found tasks'], icon: SquareCheck },
    search_activity_timeline: { texts: ['Searching activity timeline ...', 'Found activity'] },
    get_availability: { texts: ['Checking calendar availability ...', 'Retrieved free time slots'], icon: Clock },
    get_scheduling_links: { texts: ['Fetching booking links ...', 'Retrieved scheduling links'], icon: Clock },
    create_scheduling_link: { texts: ['Creating scheduling link ...', 'Created scheduling link'], icon: Clock },
    create_report: {
      texts: ['Report drafted, please review ...', 'Report ready for review'],
      icon: ChartColumn,
      isReport: true,
      card: newReportCard
    },
    edit_report: {
      texts: ['Updating report ...', 'Report update ready for review'],
      icon: ChartColumn,
      isReport: true,
      card: editReportCard
    },
    search_kiroa_documentation: { texts: ['Searching Kiroa help docs ...', 'Found documentation'], icon: BookOpen },
    search_page_routes: { texts: ['Finding application pages ...', 'Found page routes'], icon: ArrowUpRight },
    fetch_crm_schema: { texts: ['Loading CRM field definitions ...', 'Retrieved CRM schema'], icon: Database },
    validate_crm_request: { texts: ['Validating CRM operation ...', 'Validated CRM request'], icon: Database },
    search_frontend_routes: { texts: ['Finding application pages ...', 'Found routes'], icon: ArrowUpRight },
    search_product_documentation: { texts: ['Searching Kiroa help docs ...', 'Found documentation'], icon: BookOpen },
    search_custom_object_records: { texts: ['Searching custom object records ...', 'Found custom object records'], icon: Database },
    get_stage_exit_criteria: { texts: ['Fetching stage exit criteria ...', 'Retrieved exit criteria'], icon: TrendingUp },
    list_criteria_library: { texts: ['Fetching criteria library ...', 'Retrieved criteria library'], icon: TrendingUp },
    web_fetch: { texts: ['Reading web page ...', 'Read web page'], icon: Globe },
    read_skills: { texts: ['Loading skill ...', 'Skill loaded'], icon: NotebookPen },
    use_skill: { texts: ['Loading skill ...', 'Skill loaded'] },
    create_skill: { texts: ['Creating skill ...', 'Skill created'], icon: NotebookPen },
    update_skill: { texts: ['Updating skill ...', 'Skill updated'], icon: NotebookPen },
    build_flow: { texts: ['Building workflow ...', 'Built workflow'], icon: Workflow, isInline: true, card: flowCard },
    edit_flow: { texts: ['Editing workflow ...', 'Edited workflow'], isInline: true },
    debug_flow_trigger: { texts: ['Checking workflow trigger ...', 'Checked workflow trigger'] },
    dry_run_flow: { texts: ['Running dry run', 'Ran dry run'], isInline: true },
    list_flow_folders: { texts: ['Fetching workflow folders ...', 'Retrieved workflow folders'] },
    build_dashboard: { texts: ['Building dashboard ...', 'Built dashboard'], isInline: true, isReport: true },
    search_genui_components: { texts: ['Finding section components ...', 'Found section components'] },
    recall: { texts: ['Retrieving related context ...', 'Retrieved context'] },
    update_memory: { texts: ['Updating memory ...', 'Updated memory'] },
    execute_python_code: { texts: ['Running analysis ...', 'Ran analysis'], icon: Code },
    run_bash_command: { texts: ['Running analysis ...', 'Ran analysis'], icon: Terminal },
    present_files: { texts: ['Presenting artifacts ...', 'Presented artifacts'], isInline: true },
    get_people_prospecting_schema: { texts: ['Loading people filter options ...', 'Loaded filter options'], icon: Target },
    get_company_prospecting_schema: { texts: ['Loading company filter options ...', 'Loaded filter options'], icon: Target },
    generate_people_prospecting_filters: {
      texts: ['Generating people prospecting filters ...', 'Generated people prospecting filters'],
      icon: Target
    },
    generate_company_prospecting_filters: {
      texts: ['Generating company prospecting filters ...', 'Generated company prospecting filters'],
      icon: Target
    },
    search_people_prospects: { texts: ['Searching people prospects ...', 'Found people prospects'], icon: Target },
    search_company_prospects: { texts: ['Searching company prospects ...', 'Found company prospects'], icon: Target },
    create_contacts: { texts: ['Creating contact ...', 'Created contact'], icon: Users },
    update_contacts: { texts: ['Updating contacts ...', 'Updated contacts'], icon: Users },
    create_accounts: { texts: ['Creating accounts ...', 'Created accounts'], icon: Building2 },
    update_accounts: { texts: ['Updating accounts ...', 'Updated accounts'], icon: Building2 },
    create_opportunities: { texts: ['Creating opportunities ...', 'Created opportunities'], icon: TrendingUp },
    update_opportunities: { texts: ['Updating opportunities ...', 'Updated opportunities'], icon: TrendingUp },
    update_opportunity_stages: { texts: ['Updating opportunity stages ...', 'Updated opportunity stages'], icon: TrendingUp },
    create_notes: { texts: ['Creating notes ...', 'Created notes'], icon: StickyNote },
    create_meetings: { texts: ['Creating meetings ...', 'Created meetings'], icon: Calendar },
    update_meetings: { texts: ['Updating meetings ...', 'Updated meetings'], icon: Calendar },
    create_tasks: { texts: ['Creating tasks ...', 'Created tasks'], icon: SquareCheck },
    update_tasks: { texts: ['Updating tasks ...', 'Updated tasks'], icon: SquareCheck },
    create_contact_lists: { texts: ['Creating contact lists ...', 'Created contact lists'], icon: List },
    update_contact_lists: { texts: ['Updating contact lists ...', 'Updated contact lists'], icon: List },
    create_account_lists: { texts: ['Creating account lists ...', 'Created account lists'], icon: List },
    update_account_lists: { texts: ['Updating account lists ...', 'Updated account lists'], icon: List },
    create_support_ticket: { texts: ['Creating support ticket ...', 'Created support ticket'], icon: LifeBuoy },
    create_custom_object_records: { texts: ['Creating custom object records ...', 'Created custom object records'], icon: Database },
    update_custom_object_records: { texts: ['Updating custom object records ...', 'Updated custom object records'], icon: Database },
    create_custom_relationship_links: { texts: ['Linking records ...', 'Linked records'] },
    add_automated_email_step: { texts: ['Adding email step ...', 'Added email step'], icon: Send },
    add_manual_email_task_step: { texts: ['Adding manual email step ...', 'Added manual email step'], icon: Send },
    add_call_task_step: { texts: ['Adding call step ...', 'Added call step'], icon: Send },
    add_custom_task_step: { texts: ['Adding custom step ...', 'Added custom step'] },
    add_sms_task_step: { texts: ['Adding SMS step ...', 'Added SMS step'] },
    add_linkedin_message_task_step: { texts: ['Adding LinkedIn message step ...', 'Added LinkedIn message step'], icon: Send },
    add_linkedin_inmail_task_step: { texts: ['Adding LinkedIn InMail step ...', 'Added LinkedIn InMail step'], icon: Send },
    add_linkedin_connection_request_task_step: {
      texts: ['Adding LinkedIn connection request step ...', 'Added LinkedIn connection request step'],
      icon: Send
    },
    update_automated_email_step: { texts: ['Updating email step ...', 'Updated email step'], displayName: 'Update email step', icon: Send },
    update_linkedin_message_task_step: {
      texts: ['Updating LinkedIn message step ...', 'Updated LinkedIn message step'],
      displayName: 'Update LinkedIn message step',
      icon: Send
    },
    update_linkedin_inmail_task_step: {
      texts: ['Updating LinkedIn InMail step ...', 'Updated LinkedIn InMail step'],
      displayName: 'Update LinkedIn InMail step',
      icon: Send
    },
    update_linkedin_connection_request_task_step: {
      texts: ['Updating LinkedIn connection request step ...', 'Updated LinkedIn connection request step'],
      displayName: 'Update LinkedIn connection request step',
      icon: Send
    },
    update_call_task_step: { texts: ['Updating call step ...', 'Updated call step'], displayName: 'Update call task step', icon: Send },
    update_custom_task_step: { texts: ['Updating custom step ...', 'Updated custom step'] },
    remove_step: { texts: ['Removing sequence step ...', 'Removed sequence step'], displayName: 'Remove step', icon: Send },
    enroll_in_sequence: { texts: ['Enrolling in sequence ...', 'Enrolled in sequence'], icon: Send },
    move_sequence_step: { texts: ['Moving sequence step ...', 'Moved sequence step'], displayName: 'Move sequence step', icon: Send },
    create_pipeline: { texts: ['Creating pipeline ...', 'Created pipeline'], displayName: 'Create pipeline', icon: TrendingUp },
    update_pipeline: { texts: ['Updating pipeline ...', 'Updated pipeline'], displayName: 'Update pipeline', icon: TrendingUp },
    add_pipeline_stages: {
      texts: ['Adding pipeline stages ...', 'Added pipeline stages'],
      displayName: 'Add pipeline stages',
      icon: TrendingUp
    },
    update_pipeline_stages: {
      texts: ['Updating pipeline stages ...', 'Updated pipeline stages'],
      displayName: 'Update pipeline stages',
      icon: TrendingUp
    },
    remove_pipeline_stages: {
      texts: ['Removing pipeline stages ...', 'Removed pipeline stages'],
      displayName: 'Remove pipeline stages',
      icon: TrendingUp
    },
    add_stage_exit_criteria_items: {
      texts: ['Adding stage exit criteria ...', 'Added stage exit criteria'],
      displayName: 'Add stage exit criteria',
      icon: TrendingUp
    },
    update_stage_exit_criteria_items: {
      texts: ['Updating stage exit criteria ...', 'Updated stage exit criteria'],
      displayName: 'Update stage exit criteria',
      icon: TrendingUp
    },
    remove_stage_exit_criteria_items: {
      texts: ['Removing stage exit criteria ...', 'Removed stage exit criteria'],
      displayName: 'Remove stage exit criteria',
      icon: TrendingUp
    },
    import_crm_data: { texts: ['Importing CRM data ...', 'Imported CRM data'], icon: FileSpreadsheet },
    map_import_columns: { texts: ['Mapping import columns ...', 'Mapped import columns'], icon: FileSpreadsheet },
    apply_association_suggestion: { texts: ['Linking records ...', 'Linked records'] },
    create_flow_folders: { texts: ['Creating workflow folders ...', 'Created workflow folders'] },
    ask_user_input: { texts: ['Waiting for user input ...', 'User responded'], icon: MessageCircleQuestion, kind: 'external' },
    select_top_items: { texts: ['Selecting prospects ...', 'Prospects selected'], icon: Users, kind: 'external' },
    plan_mode: { texts: ['Waiting for plan review ...', 'Plan reviewed'], kind: 'external' },
    plan_dashboard: { texts: ['Planning dashboard ...', 'Dashboard plan ready'], kind: 'external', isReport: true },
    create_widget: { texts: ['Creating widget ...', 'Created widget'], isInline: true },
    get_widget: { texts: ['Reading widget ...', 'Read widget'] },
    read_widget_evidence: { texts: ['Reading widget evidence ...', 'Read widget evidence'] },
    open_widget_preview: { texts: ['Opening private widget preview ...', 'Opened private widget preview'] },
    read_genui_widget_files: { texts: ['Reading widget ...', 'Read widget'] },
    write_genui_widget_file: { texts: ['Drafting widget change ...', 'Drafted widget change'] },
    patch_genui_widget_file: { texts: ['Drafting widget change ...', 'Drafted widget change'] },
    validate_genui_widget_changes: { texts: ['Validating widget changes ...', 'Validated widget changes'] },
    preview_widget_edit: { texts: ['Previewing widget change ...', 'Widget change ready to review'], isInline: true },
    get_widget_layout: { texts: ['Fetching widget layout ...', 'Retrieved widget layout'] },
    arrange_widgets: { texts: ['Arranging widgets ...', 'Arranged widgets'] },
    search_widget_library: { texts: ['Searching widget library ...', 'Found widget library'] },
    share_widget: { texts: ['Sharing widget ...', 'Shared widget'] },
    delete_widget: { texts: ['Deleting widget ...', 'Deleted widget'] },
    compose_email: { texts: ['Composing email ...', 'Composed email'], icon: Mail, kind: 'client', card: emailCard },
    navigate_to_page: { texts: ['Preparing navigation ...', 'Navigation ready'], icon: ArrowUpRight, kind: 'client', card: navigationCard },
    open_report: { texts: ['Opening report ...', 'Report ready'], icon: ChartColumn, kind: 'client', card: openReportCard },
    open_dashboard: { texts: ['Opening dashboard ...', 'Dashboard ready'], icon: ChartColumn, kind: 'client', card: openDashboardCard },
    create_canvas: { texts: ['Creating canvas ...', 'Created canvas'], icon: FileText, kind: 'client', card: canvasCard },
    present_output_files: { texts: ['Presenting files ...', 'Presented files'], icon: FileText, kind: 'client', card: filesCard },
    apply_people_prospecting_filters: {
      texts: ['Applying people filters ...', 'Filters applied'],
      icon: Target,
      kind: 'client',
      card: peopleFiltersCard
    },
    apply_company_prospecting_filters: {
      texts: ['Applying company filters ...', 'Filters applied'],
      icon: Target,
      kind: 'client',
      card: companyFiltersCard
    },
    apply_prospecting_filters: { texts: ['Applying filters ...', 'Filters applied'], icon: Target, kind: 'client' },
    apply_custom_view: { texts: ['Applying custom view ...', 'View applied'], kind: 'client' },
    save_custom_view: { texts: ['Saving view ...', 'View saved'], isInline: true },
    prompt_mcp_reconnect: { texts: ['Checking connector status ...', 'Connector needs reconnection'], icon: Blocks, kind: 'client' },
    invoke_general_subagent: { texts: ['Working ...', 'Subagent completed'] },
    get_object_descriptors: { texts: ['Fetching available objects ...', 'Fetched available objects'], icon: Database },
    create_todos: { texts: ['Planning steps ...', 'Planned steps'] },
    update_todo: { texts: ['Updating plan ...', 'Updated plan'] },
    list_flow_runs: { texts: flowRunsTexts },
    search_knowledge_base: { texts: knowledgeBaseTexts, icon: Lightbulb },
    edit_file: { texts: fileTexts(['Editing', 'Edited']) },
    read_file: { texts: fileTexts(['Reading', 'Read']) },
    write_file: { texts: fileTexts(['Writing', 'Wrote']) },
    trigger_integrity_actions: { texts: integrityTexts, displayName: 'Apply integrity actions', icon: GitMerge },
    set_flow_folders: { texts: flowFoldersTexts },
    edit_widget: { texts: widgetEditTexts, isInline: true },
    refresh_widget: { texts: widgetRefreshTexts },
    schedule_widget: { texts: widgetScheduleTexts },
    install_widget: { texts: widgetInstallTexts, isInline: true },
    remove_widget: { texts: widgetRemovalTexts, isInline: true },
    get_field_descriptors: { texts: fieldsTexts, icon: List },
    search_records: { texts: recordsTexts, icon: Search }
  })
)

/**
 * Gives an icon for any name, so callers need no check of their own: 'web_fetch' yields `Globe`,
 * while 'recall', listed without an icon, and a name not listed at all both yield `Wrench`. The
 * same name gives the same component reference each time, so React does not remount the icon when
 * a row renders again.
 */
export function getToolIcon(toolName: string): LucideIcon {
  // `?.` covers a name without an entry and `??` an entry without an icon, so both gaps end in the
  // same default. The look-up is exact and case-sensitive and expects the bare tool name: a whole
  // part type such as 'tool-web_fetch' would match nothing and get the wrench.
  return CHAT_TOOLS.get(toolName)?.icon ?? Wrench
}
