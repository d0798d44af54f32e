import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import type { CrmEntityType } from '../../base/records/use-crm-search.ts'

export function openMeetingInBrowser(meetingId: string): void {
  openInWebApp(`/meetings/${meetingId}`)
}

export function openContactInBrowser(contactId: string): void {
  openInWebApp(`/contacts/${contactId}`)
}

export function openRelatedRecordInBrowser(entityType: CrmEntityType, recordId: string): void {
  openInWebApp(`/${entityType === 'account' ? 'accounts' : 'opportunities'}/${recordId}`)
}

function openInWebApp(path: string): void {
  detach(window.desktopBridge.openExternal(WEBAPP_URL + path), 'open the web app')
}
