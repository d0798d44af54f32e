/*
 * Holds one function per tool, or per group of similar tools, that turns a call's input into its
 * running and finished texts. Fields are read with the tolerant readers, since the input may be
 * incomplete, and each function has general words for what is missing. `doing` sets the common
 * form: dots after the running text, none after the finished one.
 */
import { formatIntegrityActionsSummary, KnowledgeBaseEntity } from '#packages/chat-core/model/index.ts'
import { fieldsOf, readGenUIBoolean, readGenUIList, readGenUIString, readGenUIStringList } from './tool-input.ts'

/** What a tool's row reads while the call runs, and afterwards. */
export type ToolTexts = readonly [runningText: string, finishedText: string]

/**
 * The key type is `unknown` so that raw entries of the input can be looked up without a cast; an
 * entry that is not listed becomes "things".
 */
const KNOWLEDGE_BASE_ENTITY_LABELS = new Map<unknown, string>([
  [KnowledgeBaseEntity.ChatMessage, 'chat messages'],
  [KnowledgeBaseEntity.OrganizationProfile, 'organization profile'],
  [KnowledgeBaseEntity.Note, 'notes']
])

const SET_FLOW_FOLDERS_VERBS = { unfile: ['Removing', 'Removed'], move: ['Moving', 'Moved'], mixed: ['Updating', 'Updated'] } as const

const WIDGET_SCHEDULE_TEXT = new Map([
  ['SET', doing(['Scheduling', 'Scheduled'], 'widget refresh')],
  ['PAUSE', doing(['Pausing', 'Paused'], 'widget refresh schedule')],
  ['RESUME', doing(['Resuming', 'Resumed'], 'widget refresh schedule')],
  ['DELETE', doing(['Removing', 'Removed'], 'widget refresh schedule')]
])

export function flowRunsTexts(input: unknown): ToolTexts {
  // Tests for truthiness, not for a boolean, so a value such as 1 also selects the explaining
  // texts.
  return fieldsOf(input).enrich_with_details
    ? doing(['Explaining', 'Explained'], 'workflow run')
    : doing(['Listing', 'Listed'], 'workflow runs')
}

export function knowledgeBaseTexts(input: unknown): ToolTexts {
  const labels = readGenUIList(input, 'entities').map((entity) => KNOWLEDGE_BASE_ENTITY_LABELS.get(entity) ?? 'things')
  // Two known entities read like "notes and chat messages". An empty list formats to an empty
  // string, which `||` replaces with "things"; `??` would let it through.
  return doing(['Searching', 'Found'], new Intl.ListFormat('en').format(labels) || 'things')
}

/**
 * Takes the verbs first and returns the function of the input, so reading, writing and editing can
 * share it: with ['Reading', 'Read'] and "docs/plan.md" the texts are "Reading plan.md ..." and
 * "Read plan.md".
 */
export function fileTexts(verbs: ToolTexts) {
  return (input: unknown): ToolTexts => doing(verbs, readGenUIString(input, 'file_path')?.split('/').findLast(Boolean) ?? 'file')
}

export function integrityTexts(input: unknown): ToolTexts {
  return [`${formatIntegrityActionsSummary('Applying', input)} ...`, formatIntegrityActionsSummary('Applied', input)]
}

export function flowFoldersTexts(input: unknown): ToolTexts {
  const items = readGenUIList(input, 'flows_data')
  if (items.length === 0) return doing(SET_FLOW_FOLDERS_VERBS.mixed, 'workflow folders')
  const unfiled = items.filter((item) => (fieldsOf(item).folder_id ?? null) === null)
  // One item is named without a number; two or more are counted, as in "Moving 2 workflows to
  // folders ...".
  const [workflows, folders] = items.length === 1 ? ['workflow', 'folder'] : [`${items.length} workflows`, 'folders']
  if (unfiled.length === items.length) return doing(SET_FLOW_FOLDERS_VERBS.unfile, `${workflows} from ${folders}`)
  if (unfiled.length === 0) return doing(SET_FLOW_FOLDERS_VERBS.move, `${workflows} to ${folders}`)
  return doing(SET_FLOW_FOLDERS_VERBS.mixed, `folders for ${workflows}`)
}

export function widgetEditTexts(input: unknown): ToolTexts {
  return readGenUIBoolean(input, 'dry_run') ? doing(['Planning', 'Planned'], 'widget edit') : doing(['Editing', 'Edited'], 'widget')
}

export function widgetRefreshTexts(input: unknown): ToolTexts {
  const count = readGenUIList(input, 'targets').length
  return count > 1 ? ['Refreshing widgets ...', `Started refreshing ${count} widgets`] : ['Refreshing widget ...', 'Started widget refresh']
}

export function widgetScheduleTexts(input: unknown): ToolTexts {
  return WIDGET_SCHEDULE_TEXT.get(readGenUIString(input, 'action')?.toUpperCase() ?? '') ?? WIDGET_SCHEDULE_TEXT.get('SET')!
}

export function widgetInstallTexts(input: unknown): ToolTexts {
  // `for_everyone` outranks `for_user_ids`: when both are given, the text says "widget for
  // everyone".
  return doing(['Adding', 'Added'], readGenUIBoolean(input, 'for_everyone') ? 'widget for everyone' : widgetFor(input))
}

export function widgetRemovalTexts(input: unknown): ToolTexts {
  return doing(['Removing', 'Removed'], widgetFor(input))
}

export function fieldsTexts(input: unknown): ToolTexts {
  // Returning an empty array drops a request that has no object name yet, so the list grows as the
  // input streams in.
  const names = readGenUIList(input, 'requests').flatMap((request) => readGenUIString(request, 'object_name') ?? [])
  return doing(['Fetching', 'Fetched'], names.length > 0 ? `available fields for ${names.join(', ')}` : 'available fields')
}

export function recordsTexts(input: unknown): ToolTexts {
  return doing(['Searching', 'Found'], readGenUIString(input, 'object_name') ?? 'records')
}

function doing([running, finished]: ToolTexts, what: string): ToolTexts {
  return [`${running} ${what} ...`, `${finished} ${what}`]
}

function widgetFor(input: unknown): string {
  // Entries that are not strings are filtered out first, so a list of numbers reads as a plain
  // "widget".
  return readGenUIStringList(input, 'for_user_ids').length > 0 ? 'widget for teammates' : 'widget'
}
