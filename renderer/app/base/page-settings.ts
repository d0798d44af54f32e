import { PAGE_SETTINGS_META, type PageSettings } from '#shared/settings/page-settings.ts'

const settings = document.querySelector<HTMLMetaElement>(`meta[name="${PAGE_SETTINGS_META}"]`)

/** What this page has to know of the build. In unit tests nobody has written it, and every outside service is off. */
export const pageSettings: PageSettings = settings
  ? (JSON.parse(settings.content) as PageSettings)
  : { appVersion: '0.0.0', mode: 'test', webappUrl: '', realtimeHost: '' }
