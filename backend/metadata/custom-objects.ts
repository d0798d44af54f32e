import { organization } from '../team/people.ts'
import { stableId } from '../team/stable-id.ts'

/** The one type of records that the organization has defined itself: what it sells. */
export const PRODUCT_OBJECT = { object_kind: 'CUSTOM', object_id: stableId('product object'), organization_id: organization.id } as const
