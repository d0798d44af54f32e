import type { CustomWord, Organization } from '#packages/openapi-client/operations/index.ts'
import { OrganizationService } from './services.ts'

type Change = (words: CustomWord[]) => CustomWord[]

let lastChange: Promise<unknown> = Promise.resolve()

/**
 * Changes the words that speech recognition should know, and gives the list as saved. The backend takes only whole lists, so
 * the change is made to the present one: a list read earlier would undo what colleagues, or the change before, have done since.
 */
export function changeCustomWords(organization_id: string, change: Change): Promise<CustomWord[]> {
  const saving = lastChange.then(() => changePresent(organization_id, change))
  lastChange = saving.catch(() => undefined)
  return saving
}

async function changePresent(organization_id: string, change: Change): Promise<CustomWord[]> {
  const request = { path: { organization_id }, throwOnError: true } as const
  const present = await OrganizationService.getOrganizationApiV1OrganizationOrganizationIdGet(request)
  const body = { custom_words: change(wordsOf(present.data)) }
  const saved = await OrganizationService.patchOrganizationApiV1OrganizationOrganizationIdPatch({ ...request, body })
  return saved.data ? wordsOf(saved.data) : body.custom_words
}

function wordsOf({ organization_profile }: Organization): CustomWord[] {
  return organization_profile?.custom_words ?? []
}
