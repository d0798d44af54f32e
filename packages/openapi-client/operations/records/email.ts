/**
 * Describes email templates, which must have an id and a name, and mailboxes, where only the id is
 * certain.
 */
export interface EmailTemplate {
  id: string
  name: string
  subject?: string | null
  body_html?: string | null
}

/** A mailbox that the organisation sends from. */
export interface EmailAccount {
  id: string
  email?: string | null
  primary_email?: string | null
  display_name?: string | null
  first_name?: string | null
  last_name?: string | null
  status?: string | null
  archived_at?: string | null
}
