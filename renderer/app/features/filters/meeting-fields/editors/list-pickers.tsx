/*
 * Offers the values of select lists, pipelines and stages as pickers. Each picker gives
 * AsyncCombobox a cache key and a loader, and the loader turns backend records into options whose
 * value is the id and whose label is the display name, or else the id. Requests throw on error, so
 * a failed one rejects the loader instead of passing for an empty list.
 */
import { translate } from '#packages/i18n/index.ts'
import { PipelineStageService, SelectListsService } from '#packages/openapi-client/index.ts'
import type { FieldDescriptor, StageListSummary } from '#packages/openapi-client/operations/index.ts'
import type { FieldOption } from '../../model/filter-field.ts'
import { AsyncCombobox, SELECT_VALUES, type PickerProps } from './async-combobox.tsx'
import { joinOptions } from './object-options.ts'

/** A stage field may name lists of several kinds. The first of these that it has counts. */
const APPLICATION_CODES = [
  'pipeline_stage',
  'contact_stage',
  'account_stage',
  'pipeline_closed_won_reasons',
  'pipeline_closed_lost_reasons',
  'pipeline_type'
]

export function SelectListFilterRenderer({ selectListId: id, ...props }: PickerProps & { selectListId: string }) {
  return (
    <AsyncCombobox
      {...props}
      queryKey={['conversation-filter-select-list', id]}
      queryFn={() => loadSelectListOptions(id)}
      placeholder={SELECT_VALUES}
    />
  )
}

export function OpportunityPipelineFilterRenderer(props: PickerProps) {
  const placeholder = translate('desktop:filters.selectPipelines', 'Select pipelines')
  return <AsyncCombobox {...props} queryKey={['conversation-filter-pipelines']} queryFn={loadPipelineOptions} placeholder={placeholder} />
}

export function StageListFilterRenderer({
  descriptor: { select_list_ids: lists },
  ...props
}: PickerProps & { descriptor: FieldDescriptor }) {
  // An empty list counts as missing: with pipeline_stage [] and contact_stage ['c'], code is
  // 'contact_stage' and ids is ['c'].
  const code = APPLICATION_CODES.find((candidate) => lists?.[candidate]?.length)
  const ids = code && lists?.[code]
  if (!ids) return null
  // Both branches give one array of options per list. A value found in two lists stays once, under
  // its first label.
  const load = async () =>
    joinOptions(await (code === 'pipeline_stage' ? loadPipelineStages(ids) : Promise.all(ids.map(loadSelectListOptions))))
  const placeholder = translate('desktop:filters.selectStages', 'Select stages')
  // The key holds the kind and the ids, so fields that name other lists do not share cached
  // options.
  return <AsyncCombobox {...props} queryKey={['conversation-filter-stage-lists', code, ids]} queryFn={load} placeholder={placeholder} />
}

/**
 * A missing status counts as in use here, while loadSelectListOptions demands exactly 'ACTIVE'.
 */
const isInUse = ({ status }: { status?: string | null }) => status !== 'INACTIVE' && status !== 'DELETED'

async function loadSelectListOptions(select_list_id: string): Promise<FieldOption[]> {
  const { data } = await SelectListsService.getSelectListApiV1SelectListsSelectListIdGet({ path: { select_list_id }, throwOnError: true })
  return data.select_list_values
    .filter(({ status }) => status === 'ACTIVE')
    .map(({ id, display_value }) => ({ value: id, label: display_value ?? id }))
}

async function loadPipelines(): Promise<StageListSummary[]> {
  const { data } = await PipelineStageService.listPipelineStageSelectListSummariesApiV1PipelineStageSelectListsListSummaryPost({
    throwOnError: true
  })
  return data.list_data
}

export async function loadPipelineOptions(): Promise<FieldOption[]> {
  return (await loadPipelines()).filter(isInUse).map(({ id, display_name }) => ({ value: id, label: display_name ?? id }))
}

/** Pipelines may name their stages alike, so among several each stage says whose it is. */
async function loadPipelineStages(listIds: string[]): Promise<FieldOption[][]> {
  // One request names the pipelines of all the lists. The summaries are not filtered by status, so
  // a pipeline out of use can still name its stages.
  const pipelines = await loadPipelines()
  const loadStages = async (listId: string) => {
    const { data } = await PipelineStageService.getPipelineStageSelectListByIdApiV1PipelineStageSelectListsPipelineStageSelectListIdGet({
      path: { pipeline_stage_select_list_id: listId },
      throwOnError: true
    })
    const pipeline = pipelines.find(({ id }) => id === listId)?.display_name ?? translate('desktop:filters.pipeline', 'Pipeline')
    // The number of lists decides, not a clash of names: one list gives 'Demo', two give 'New
    // business: Demo' even where no other stage is called Demo.
    const prefix = listIds.length > 1 ? `${pipeline}: ` : ''
    return data.values.filter(isInUse).map(({ id, display_value }) => ({ value: id, label: prefix + (display_value ?? id) }))
  }
  return await Promise.all(listIds.map(loadStages))
}
