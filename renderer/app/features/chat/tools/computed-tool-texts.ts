/*
 * Maps a tool's name to a function that turns the call's input into a pair of texts, one for the
 * running call and one for the finished call. The entries read the input through the tolerant
 * readers, so a half-streamed or malformed input falls back to general words. Most wording then
 * goes through `doing`, which joins a verb pair to an object.
 */
import { formatIntegrityActionsSummary, KnowledgeBaseEntity } from '#packages/chat-core/model/index.ts'
import type { ToolTexts } from './fixed-tool-texts.ts'
import { fieldsOf, readGenUIBoolean, readGenUIList, readGenUIString, readGenUIStringList } from './tool-input.ts'

const KNOWLEDGE_BASE_ENTITY_LABELS = new Map<unknown, string>([
  [KnowledgeBaseEntity.ChatMessage, 'chat messages'],
  [KnowledgeBaseEntity.OrganizationProfile, 'organization profile'],
  [KnowledgeBaseEntity.Note, 'notes']
])

/**
 * `as const` keeps each pair a two-element tuple. Without it the pairs widen to `string[]`, which
 * `doing` does not accept.
 */
const SET_FLOW_FOLDERS_VERBS = { unfile: ['Removing', 'Removed'], move: ['Moving', 'Moved'], mixed: ['Updating', 'Updated'] } as const

/**
 * Built while the module loads, which works because `doing` is a hoisted function declaration. As
 * a `const` arrow further down it would not be initialised yet.
 */
const WIDGET_SCHEDULE_TEXT = new Map([
  ['SET', doing(['Scheduling', 'Scheduled'], 'widget refresh')],
  ['PAUSE', doing(['Pausing', 'Paused'], 'widget refresh schedule')],
  ['RESUME', doing(['Resuming', 'Resumed'], 'widget refresh schedule')],
  ['DELETE', doing(['Removing', 'Removed'], 'widget refresh schedule')]
])

/** The tools whose texts tell something of what they were asked. */
export const COMPUTED_TOOL_TEXTS: Record<string, (input: unknown) => ToolTexts> = {
  list_flow_runs: (input) =>
    fieldsOf(input).enrich_with_details
      ? doing(['Explaining', 'Explained'], 'workflow run')
      : doing(['Listing', 'Listed'], 'workflow runs'),
  search_knowledge_base: (input) => doing(['Searching', 'Found'], getKnowledgeBaseEntityLabel(input)),
  edit_file: (input) => doing(['Editing', 'Edited'], getWriteFileName(input)),
  read_file: (input) => doing(['Reading', 'Read'], getWriteFileName(input)),
  write_file: (input) => doing(['Writing', 'Wrote'], getWriteFileName(input)),
  // Bypasses `doing`: the shared formatter takes the verb and returns the whole phrase, so just
  // the running text gets the dots added here.
  trigger_integrity_actions: (input) => [
    `${formatIntegrityActionsSummary('Applying', input)} ...`,
    formatIntegrityActionsSummary('Applied', input)
  ],
  set_flow_folders: formatSetFlowFoldersSummary,
  edit_widget: (input) =>
    readGenUIBoolean(input, 'dry_run') ? doing(['Planning', 'Planned'], 'widget edit') : doing(['Editing', 'Edited'], 'widget'),
  // Three targets give "Started refreshing 3 widgets"; one, none or a missing list gives the
  // singular texts.
  refresh_widget(input) {
    const count = readGenUIList(input, 'targets').length
    return count > 1
      ? ['Refreshing widgets ...', `Started refreshing ${count} widgets`]
      : ['Refreshing widget ...', 'Started widget refresh']
  },
  // The action is trimmed and upper-cased, so " pause " finds PAUSE. A missing or unknown action
  // takes the SET texts, and the `!` holds as long as the map keeps that key.
  schedule_widget: (input) =>
    WIDGET_SCHEDULE_TEXT.get(readGenUIString(input, 'action')?.toUpperCase() ?? '') ?? WIDGET_SCHEDULE_TEXT.get('SET')!,
  install_widget: (input) => doing(['Adding', 'Added'], readGenUIBoolean(input, 'for_everyone') ? 'widget for everyone' : widgetFor(input)),
  remove_widget: (input) => doing(['Removing', 'Removed'], widgetFor(input)),
  get_field_descriptors(input) {
    const names = getFieldDescriptorObjectNames(input)
    return doing(['Fetching', 'Fetched'], names ? `available fields for ${names}` : 'available fields')
  },
  search_records: (input) => doing(['Searching', 'Found'], readGenUIString(input, 'object_name') ?? 'records')
}

function doing([running, finished]: ToolTexts, what: string): ToolTexts {
  return [`${running} ${what} ...`, `${finished} ${what}`]
}

function getKnowledgeBaseEntityLabel(input: unknown): string {
  const labels = readGenUIList(input, 'entities').map((entity) => KNOWLEDGE_BASE_ENTITY_LABELS.get(entity) ?? 'things')
  return new Intl.ListFormat('en').format(labels) || 'things'
}

function getWriteFileName(input: unknown): string {
  // `findLast(Boolean)` skips empty segments: "src/app/main.ts" gives "main.ts", "src/app/" gives
  // "app", and "/" gives "file".
  return readGenUIString(input, 'file_path')?.split('/').findLast(Boolean) ?? 'file'
}

function formatSetFlowFoldersSummary(input: unknown): ToolTexts {
  const items = readGenUIList(input, 'flows_data')
  // Must come before the comparisons below: with no items 0 equals 0, and the text would speak of
  // removing 0 workflows.
  if (items.length === 0) return doing(SET_FLOW_FOLDERS_VERBS.mixed, 'workflow folders')
  // A missing `folder_id` counts like null. With three items of which one has no folder, neither
  // test below matches, and the text is "Updating folders for 3 workflows ...".
  const unfiled = items.filter((item) => (fieldsOf(item).folder_id ?? null) === null)
  const [workflows, folders] = items.length === 1 ? ['workflow', 'folder'] : [`${items.length} workflows`, 'folders']
  if (unfiled.length === items.length) return doing(SET_FLOW_FOLDERS_VERBS.unfile, `${workflows} from ${folders}`)
  if (unfiled.length === 0) return doing(SET_FLOW_FOLDERS_VERBS.move, `${workflows} to ${folders}`)
  return doing(SET_FLOW_FOLDERS_VERBS.mixed, `folders for ${workflows}`)
}

function widgetFor(input: unknown): string {
  return readGenUIStringList(input, 'for_user_ids').length > 0 ? 'widget for teammates' : 'widget'
}

function getFieldDescriptorObjectNames(input: unknown): string {
  return readGenUIList(input, 'requests')
    .flatMap((request) => readGenUIString(request, 'object_name') ?? [])
    .join(', ')
}
