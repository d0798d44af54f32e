/*
 * Builds the fixed records of the company and its five users, which seed-team.ts stores. A user's
 * key does double duty: stableId turns it into the id, and it is also the part of the mail address
 * before the @. Other code finds people by hashing the same key, so changing one breaks those
 * links.
 */
import type { OrganizationRecord, UserRecord } from '../storage/object-records.ts'
import { stableId } from './stable-id.ts'

const MAIL_DOMAIN = 'fernhollow.example'

/** The company whose sales team uses the app. It sells a shift planner to firms that work around the clock. */
export const organization: OrganizationRecord = {
  id: stableId('organization'),
  display_name: 'Fernhollow',
  organization_profile: {
    custom_words: [
      { word: 'Fernhollow', description: 'Our company', created_user_id: stableId('mara') },
      { word: 'ShiftBoard Live', description: 'The planner’s view for the shop floor', created_user_id: stableId('mara') }
    ]
  }
}

export const users: UserRecord[] = [
  user('mara', 'Mara', 'Lindqvist', 'Head of Sales', ['ADMIN']),
  user('tomas', 'Tomás', 'Reyes', 'Account Executive'),
  user('priya', 'Priya', 'Nair', 'Account Executive'),
  user('jonas', 'Jonas', 'Weber', 'Solutions Engineer'),
  user('amara', 'Amara', 'Okafor', 'Customer Success Manager')
]

/**
 * The key is plain lower case while the names may carry accents: 'tomas' gives the display name
 * 'Tomás Reyes'. Without roles a user is a plain MEMBER.
 */
function user(key: string, first_name: string, last_name: string, job_title: string, roles: string[] = ['MEMBER']): UserRecord {
  return {
    id: stableId(key),
    first_name,
    last_name,
    display_name: `${first_name} ${last_name}`,
    email: `${key}@${MAIL_DOMAIN}`,
    avatar_url: null,
    job_title,
    roles,
    organization_association_status: 'ACTIVE'
  }
}
