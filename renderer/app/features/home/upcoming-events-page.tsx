/** @unbuilt Only holds the place of the home page. */

import { translate } from '#packages/i18n/index.ts'

/** The home page with today's, upcoming and past meetings. */
export function UpcomingEventsPage() {
  return (
    <p className="grid size-full place-items-center px-6 text-center text-secondary">
      {translate('desktop:home.toCome', 'Your meetings will be listed here soon. Until then, search finds them.')}
    </p>
  )
}
