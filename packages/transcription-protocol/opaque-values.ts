/** Ids of streams and recordings and the names of providers. They are passed on as they are; only their characters are checked. */
export const IDENTITY_VALUE_PATTERN = /^[A-Za-z0-9._:-]{1,128}$/

const ERROR_CODE_PATTERN = /^[A-Za-z0-9._:-]{1,64}$/

export function isWellFormedIdentityValue(value: unknown): value is string {
  return typeof value === 'string' && IDENTITY_VALUE_PATTERN.test(value)
}

/** True for codes that the protocol does not list too: a newer gateway may know more of them. */
export function isWellFormedErrorCode(value: unknown): value is string {
  return typeof value === 'string' && ERROR_CODE_PATTERN.test(value)
}
