/*
 * Asks for the usage of one resource in the current billing cycle and reduces the answer to the
 * first entry that blocks it. While there is no data, the search runs over an empty list and finds
 * no issue.
 */
import { apiClient } from '#packages/openapi-client/index.ts'
import type { UsageDetail, UsageDetails } from '#packages/openapi-client/operations/index.ts'

/** Whether the organisation's plan, or what it has used of it, forbids a resource. A question without an answer forbids nothing. */
export function useResourceUsageBlockingIssues(resourceName: string) {
  // With both times at zero, an answer is stale at once and is dropped when nobody uses it any
  // more, so a changed plan shows at the next mount.
  const { data, isLoading } = apiClient.QuotaService.useGetUsageDetailsV2({
    requestOptions: { body: { current_billing_cycle: true, resource_names: [resourceName] } },
    queryOptions: { gcTime: 0, staleTime: 0 }
  })
  const primaryBlockingIssue = findBlockingIssues(data, resourceName)
  return { primaryBlockingIssue, hasBlockingIssues: primaryBlockingIssue !== undefined, isLoading }
}

function findBlockingIssues(usage: UsageDetails | undefined, resourceName: string): UsageDetail | undefined {
  // The records are lists under several keys, and the keys don't matter here: `{ x: [a], y: [b, c]
  // }` becomes `[a, b, c]`.
  const details = Object.values(usage?.usage_records ?? {}).flat()
  return details.find((detail) => detail.resource_name === resourceName && isBlocking(detail))
}

/**
 * A denial counts only if it comes with a next step. `denied_by_usage` with `['upgrade']` blocks,
 * but with an empty or absent list it doesn't.
 */
function isBlocking({ access, next_step_actions }: UsageDetail): boolean {
  return Boolean(next_step_actions?.length) && (access === 'denied_by_plan' || access === 'denied_by_usage')
}
