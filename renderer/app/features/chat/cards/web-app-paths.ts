import { readGenUIList, readGenUIString } from '../tools/tool-input.ts'

export function buildOpenReportUrl(args: unknown): string | undefined {
  const id = pathSegment(readGenUIString(args, 'report_id'))
  const query = listsAsQuery({ agent_filters: readGenUIList(args, 'report_filters'), agent_sorts: readGenUIList(args, 'sort_overrides') })
  return id && `/reporting/reports/${id}/view${query}`
}

export function buildOpenDashboardUrl(args: unknown): string | undefined {
  const id = pathSegment(readGenUIString(args, 'dashboard_id'))
  return id && `/reporting/dashboards/${id}${listsAsQuery({ agent_filters: readGenUIList(args, 'dashboard_filters') })}`
}

/** An id that a tool names, as one step of a path. None where it could lead to another page. */
export function pathSegment(id: string | null | undefined): string | undefined {
  // A lone half of a surrogate pair cannot be encoded.
  return id && !/^\.\.?$|\p{Surrogate}/u.test(id) ? encodeURIComponent(id) : undefined
}

function listsAsQuery(lists: Record<string, unknown[]>): string {
  const query = new URLSearchParams(Object.entries(lists).flatMap(([key, list]) => (list.length > 0 ? [[key, JSON.stringify(list)]] : [])))
  return query.size > 0 ? `?${query.toString()}` : ''
}
