import { translate } from '#packages/i18n/index.ts'

/** What to call a meeting. An empty title stays empty. */
export function titleOrFallback(title: string | null | undefined): string {
  return title ?? translate('desktop:meetings.untitled', 'Untitled meeting')
}
