/*
 * Answers the app's questions about fields, deal stages and select lists from constants, without
 * reading any records. The ids that the meeting schema mentions are the ones to ask for here.
 */
import * as z from 'zod'
import { notFound } from '../http/problem.ts'
import type { Handlers } from '../operations/handlers.ts'
import { STAGE_LIST_ID, stages } from '../team/customers.ts'
import { selectLists } from '../team/select-lists.ts'
import { meetingViewSchema } from './meeting-view-schema.ts'

/** What the records are made of, and the values that their fields can take. */
export const metadataServices: Handlers = {
  MetadataService: {
    getNormalizedOrganizationObjectViewSchema: {
      body: z.strictObject({ object_kind: z.literal('STANDARD'), object_name: z.literal('meeting') }),
      // The same object for each request, built when its module was loaded.
      answer: () => meetingViewSchema
    }
  },
  PipelineStageService: {
    listPipelineStageSelectListSummaries: {
      answer: () => ({ list_data: [{ id: STAGE_LIST_ID, display_name: 'New business', status: 'ACTIVE' }] })
    },
    getPipelineStageSelectListById: {
      answer: ({ path }) => {
        // There is one stage list, so another id is an error and not an empty list.
        if (path.pipeline_stage_select_list_id !== STAGE_LIST_ID) throw notFound('No stage list found')
        return { values: stages }
      }
    }
  },
  SelectListsService: {
    getSelectList: {
      answer: ({ path }) => {
        // `selectLists` is keyed by name, hence the search through its values.
        const list = Object.values(selectLists).find(({ id }) => id === path.select_list_id)
        if (!list) throw notFound('No select list found')
        return list
      }
    }
  }
}
