/** Names a type of records that the backend keeps: one of its own, or one that an organisation has defined. */
export type ObjectIdentifier =
  { object_kind: 'STANDARD'; object_name: string } | { object_kind: 'CUSTOM'; object_id: string; organization_id: string }

export function standardObject(object_name: string): ObjectIdentifier {
  return { object_kind: 'STANDARD', object_name }
}

export function objectIdentifiersEqual(one: ObjectIdentifier, other: ObjectIdentifier): boolean {
  if (one.object_kind === 'STANDARD') return other.object_kind === 'STANDARD' && one.object_name === other.object_name
  return other.object_kind === 'CUSTOM' && one.object_id === other.object_id && one.organization_id === other.organization_id
}
