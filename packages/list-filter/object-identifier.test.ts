/*
 * Checks that two identifiers count as equal only when they agree in kind and in the name or ids
 * that belong to that kind.
 */
import { expect, it } from 'vitest'
import { objectIdentifiersEqual, standardObject, type ObjectIdentifier } from './object-identifier.ts'

it('compares what names a type of records', () => {
  const meeting = standardObject('meeting')
  const custom: ObjectIdentifier = { object_kind: 'CUSTOM', object_id: 'o1', organization_id: 'org1' }
  expect(objectIdentifiersEqual(meeting, standardObject('meeting'))).toBe(true)
  expect(objectIdentifiersEqual(custom, { ...custom })).toBe(true)
  for (const other of [standardObject('account'), custom]) expect(objectIdentifiersEqual(meeting, other)).toBe(false)
  // One differing id is enough: the same object id in another organisation names another type.
  for (const other of [meeting, { ...custom, object_id: 'o2' }, { ...custom, organization_id: 'org2' }])
    expect(objectIdentifiersEqual(custom, other)).toBe(false)
})
