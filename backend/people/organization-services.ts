/*
 * Answers for the organization, its trackers and its quota: the first two work on the shared
 * records, while the quota is computed from the request alone.
 */
import * as z from 'zod'
import type { BackendParts } from '../backend-parts.ts'
import { notFound, Problem } from '../http/problem.ts'
import type { ServiceHandlers } from '../operations/handlers.ts'

/**
 * Trimming comes before the length check, so a word of blanks is refused.
 */
const CustomWord = z.strictObject({
  word: z.string().trim().min(1),
  description: z.string().nullish(),
  created_user_id: z.string().nullish()
})

export function organizationService({ records }: BackendParts): ServiceHandlers<'OrganizationService'> {
  const organizations = records.of('organization')
  const find = (id: string) => {
    const organization = organizations.get(id)
    if (!organization) throw notFound('No organization found')
    return organization
  }
  return {
    getOrganization: { answer: ({ path }) => find(path.organization_id) },
    patchOrganization: {
      body: z.strictObject({ custom_words: z.array(CustomWord) }),
      answer({ user, path, body }) {
        // The role is checked before the lookup, so a person without an admin role gets 403 even
        // for an id that does not exist.
        if (!user.roles.some((role) => role === 'ADMIN' || role === 'SUPER_ADMIN'))
          throw new Problem(403, 'Only admins can change the organization')
        // Going through find first turns an unknown id into a 404 before anything is changed.
        return organizations.change(find(path.organization_id).id, { organization_profile: body })
      }
    }
  }
}

export function trackerService({ records }: BackendParts): ServiceHandlers<'TrackerService'> {
  return { listTrackers: { body: z.strictObject({}), answer: () => ({ list_data: records.of('tracker').all() }) } }
}

/** Here the plan allows everything. */
export function quotaService(): ServiceHandlers<'QuotaService'> {
  return {
    getUsageDetailsV2: {
      body: z.strictObject({ current_billing_cycle: z.boolean(), resource_names: z.array(z.string()) }),
      // Names ['a', 'b'] give two entries in that order, both allowed; the billing cycle must be
      // sent but does not affect the answer.
      answer: ({ body }) => ({
        usage_records: { plan: body.resource_names.map((resource_name) => ({ resource_name, access: 'allowed', next_step_actions: [] })) }
      })
    }
  }
}
