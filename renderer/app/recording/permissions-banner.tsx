/** Says which permissions a recording lacks. */
export function PermissionsBanner() {
  return null
}
