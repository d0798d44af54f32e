import { useQuery } from '@tanstack/react-query'
import { standardObject } from '#packages/list-filter/index.ts'
import { loadObjectOptions } from '../../filters/meeting-fields/editors/object-options.ts'

/** What the assistant can name in a change. */
const OBJECTS = ['user', 'pipeline', 'account', 'contact'].map(standardObject)

/** The name that the backend has for a record. The one in a request may be somebody else's. */
export function useKnownName(id: string): string | undefined {
  const { data } = useQuery({
    queryKey: ['known-name', id],
    queryFn: async () => {
      const found = await Promise.all(OBJECTS.map((object) => loadObjectOptions(object, '', [id]).catch(() => [])))
      return found.flat().find(({ value }) => value === id)?.label ?? null
    }
  })
  return data ?? undefined
}
