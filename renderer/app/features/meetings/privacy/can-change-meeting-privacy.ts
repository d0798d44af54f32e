interface Asker {
  currentUserId: string | undefined
  organizerUserId?: string | null
  isMeetingEditable?: boolean | null
}

/** The organizer may, and whoever the backend lets edit the meeting. */
export function canChangeMeetingPrivacy({ currentUserId, organizerUserId, isMeetingEditable }: Asker): boolean {
  return (Boolean(organizerUserId) && organizerUserId === currentUserId) || isMeetingEditable === true
}
