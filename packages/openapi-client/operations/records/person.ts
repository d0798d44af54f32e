export interface User {
  id: string
  display_name?: string | null
  first_name?: string | null
  last_name?: string | null
  email?: string | null
  /** Stands in for a missing `email`. */
  primary_email?: string | null
  avatar_url?: string | null
}

/** A person on the customer's side. */
export interface Contact {
  id: string
  display_name?: string | null
  first_name?: string | null
  last_name?: string | null
  primary_email?: string | null
}
