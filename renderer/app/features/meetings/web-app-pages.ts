/*
 * Opens a meeting, a contact or a CRM record in the web app by its path; an entity type other than
 * 'account' leads to the opportunities.
 */
import { openInWebApp } from '../../base/navigation/web-address.ts'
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
