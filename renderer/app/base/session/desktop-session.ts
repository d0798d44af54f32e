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
