/** An address that carries a user name or a password is never opened. */
export function hasCredentials(url: string): boolean {
  if (!URL.canParse(url)) return false
  const { username, password } = new URL(url)
  return username !== '' || password !== ''
}

/** Until the lists are there, no address is allowed. */
export function isBrowserUrlAllowed(_url: string): boolean {
  return false
}

export function isExternalUrlAllowed(_url: string): boolean {
  return false
}
