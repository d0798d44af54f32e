/** The signed-in user and organisation, as the backend knows them. The backend's record may hold more. */
export interface DesktopSession {
  user: SessionUser
  organization_id: string
}

export interface SessionUser {
  id: string
  first_name?: string | null
  last_name?: string | null
  display_name?: string | null
  email?: string | null
  avatar_url?: string | null
  user_organization?: { roles?: string[] | null } | null
}

/** The user's name; empty when only an e-mail address is known. */
export function displayNameOf({ display_name, first_name, last_name }: SessionUser): string {
  return display_name?.trim() || `${first_name ?? ''} ${last_name ?? ''}`.trim()
}
