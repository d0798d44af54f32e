/*
 * Pins down which endings readSyncPolicyError accepts: exactly three digits, with an optional code
 * of word characters. A hyphen in the code or a fourth digit gives null.
 */
import { expect, it } from 'vitest'
import { readSyncPolicyError } from './stale-revision-retry.ts'

it.each([
  ['(409)', { status: 409, code: null }],
  ['(412, policy_stale)', { status: 412, code: 'policy_stale' }],
  ['(409, policy-stale)', null],
  ['(4090)', null],
  ['(40)', null]
])('reads an error that ends in %s as %o', (ending, read) => {
  expect(readSyncPolicyError(new Error(`Error: iMessage sync policy API request failed: enable_chat ${ending}`))).toEqual(read)
})
